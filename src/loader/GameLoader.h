#pragma once
#include "loader/GameModule.h"
#include "loader/Mloading.h"
#include "loader/URLMonitor.h"
#include "update/Module.h"

// From the program's start to the game's: splash pictures, the app's own version, the list of servers, the
// versions of the files, the game module. Whatever goes wrong ends in a text and a way on.
class GameLoader : public Counted {
 public:
  GameLoader(BasicEngine3D& engine, Value parameters);

  void start();
  bool done() const { return game_; }  // the game has taken over

 private:
  void splash(int number);
  void background();
  void askDevice();
  void deviceTold();
  void checkVersion();
  void versionArrived(const Value& reply);
  void offer(const std::string& text, const std::string& address, bool forced, bool isNotice = false);
  void serverList();
  void serversArrived(const Value& answer);
  void resourceVersions();
  void module();
  void moduleArrived(Module::State state);
  void run();
  void failed(const std::string& text, Handler<> again);
  void show(const std::string& label, int percent);
  void goesOn();
  void stillQuiet();
  void progress(int64_t received, int64_t expected);

  BasicEngine3D& engine_;
  Value parameters_, servers_;
  Ref<Mloading> lod_;
  const Ref<URLMonitor> monitor_ = make<URLMonitor>();
  Ref<UIImage> splash_;
  Ref<Counted> game_;
};

// The servers in the service's answer. Whatever else it says has none, and those known before stay.
Value serversIn(const Value& answer);

// Whether the service offers a newer app than this one: its first two numbers count, read as one with a
// point, so 1.10 is older than 1.9. `forced`: two tenths or more behind.
struct VersionOffer {
  bool newer = false, forced = false;
};
VersionOffer compareVersions(std::string_view own, std::string_view offered);
