#pragma once
#include "base/Bytes.h"
#include "base/Handler.h"
#include "base/Result.h"

// Loads what every later screen reads: texts, forbidden words, rule tables, effects, one file after the
// other. Without texts and tables there is no game, and the player is asked to try again; the others may
// follow while he plays.
//   loader_ = make<MutiLoader>(on<&WebMain::progress>(this), on<&WebMain::dataComplete>(this));
class MutiLoader : public Counted {
 public:
  MutiLoader(Handler<int> progress, Handler<> complete);  // percent of all; the data has reached its readers

 private:
  void next();
  void load(size_t which);
  void loaded(size_t which, Result<Bytes>& bytes);
  void read(size_t which, Result<Bytes>& bytes);
  void received(int64_t loaded, int64_t total);

  struct File {
    std::string name;
    bool (*reader)(ByteView);  // false: it is something else
    bool needed;
  };
  const std::vector<File> files_;
  size_t index_ = 0;  // of the one that is awaited
  Handler<int> progress_;
  Handler<> complete_;
};
