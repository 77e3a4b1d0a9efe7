#include "app/WebMain.h"

#include "app/GetParams.h"
#include "base/Config.h"
#include "base/Log.h"
#include "channel/ExternalAPI.h"
#include "channel/TDUtil.h"
#include "data/ErrorUtil.h"
#include "engine/BasicEngine3D.h"
#include "format/Json.h"
#include "game/DoraruUtil.h"
#include "game/GlobalVar.h"
#include "game/MessageAlert.h"
#include "game/NewSoundControl.h"
#include "game/Playing.h"
#include "game/ScenceLoading.h"
#include "game/UrlManager.h"
#include "game/UserData.h"
#include "net/ConnectionManager.h"
#include "net/LocalValueUtil.h"
#include "net/MobileConfig.h"
#include "net/SceneLine.h"
#include "net/ServerConfig.h"
#include "platform/NRTUtils.h"
#include "platform/OS.h"
#include "ui/App.h"
#include "ui/UILayout.h"
#include "update/VerLoader.h"
#include "world/MapControl.h"

namespace {

constexpr std::pair<const char*, const char*> packs[] = {{"assets/ui_android.dat", "_ui"},
                                                         {"assets/icon/tool/ui_android.dat", "_tool"}};
constexpr int firstAttempt = 500, nextAttempt = 3000;  // milliseconds until the client signs in by itself

Ref<Counted> start(const GameStart& with) { return make<WebMain>(with); }
[[maybe_unused]] const bool known = (GameModule::start = start, true);

Value together(std::initializer_list<Value> objects) {  // the later ones win
  Value all = Value::object();
  for (const Value& from : objects)
    for (auto [name, value] : from.items()) all.set(name, value);
  return all;
}

// "assets/config/parameters.txt" may bring launch parameters with the app; those of the start stand above it.
Value launchParameters(const Value& given) {
  auto file = NRTUtils::readString(NRTUtils::appStoOrDirResolvePath("assets/config/parameters.txt"));
  Result<Value> shipped = file ? readJson(*file) : Value();
  return together({shipped ? *shipped : Value(), given});
}

// Why a server ended the connection for good; "" when it is worth another try.
std::string reason(int code) {
  switch (code) {
    case 0:
    case -9901:  // no answer in time
    case -1555:  // the same, as the client found
    case -9903:  // too many requests
      return "";
    case -9902: return "游戏连接断开\n[其他人登录此账号]\n";
    case -1007: return "游戏连接断开\n[此IP已封]\n";
    case -1012: return "游戏连接断开\n[此账号已封]\n";
    case -1011: return "游戏连接断开[此设备已封]\n";
    case -1008: return "游戏连接断开\n本游戏禁止使用加速,多次使用将会长期封号";
    case -1111: return "游戏连接断开\n[防沉迷下线时间不足]\n";
    case -1112: return "游戏连接断开\n[防沉迷在线满5小时]\n";
    case ZRnet::maintenance: return "游戏正在维护中请稍候";
    default: return ErrorUtil::get(code);
  }
}

void told(const Value& device) {
  LocalValueUtil::setValue(LocalValueUtil::deviceID, device["duid"]);
  PlatformUtil::curVer = device["ver"].s();
  const Value& channel = device["apk_channel"];
  if (OS::isIphone())
    PlatformUtil::content = channel.s();
  else if (auto json = readJson(channel.s()))
    PlatformUtil::content = (*json)["rb_content"].s();
}

}  // namespace

WebMain::WebMain(const GameStart& with)
    : engine_(with.engine), parameters_(launchParameters(with.parameters)), serverList_(with.serverList) {
  GlobalVar::engine = &engine_;
  ScenceLoading::screen = with.loading;
  Config::platformType = OS::isIphone() ? 1 : 2;
  Engine3D::io.maxLoading = 4;
  App::sound = on<&NewSoundControl::playAudio>(&NewSoundControl::getInstance());
  const Value& config = MobileConfig::config();
  if (int key = config["obscure"].i())
    VerLoader::obscure =
        std::make_unique<Obscure>(key, config.has("obscure2") ? config["obscure2"].i() : key);
  GetParams(parameters_);
  ExternalAPI::call(ExternalAPI::deviceInfo, Value::object(), on<told>());
  TDUtil::onStart();
  static Playing playing;
  RunningGame::set(&playing);
  ScenceLoading::showProgress2(0, "正在连接服务器");
  loadPack(0);
}

// Start

void WebMain::loadPack(size_t index) {
  if (index == std::size(packs)) return loadLayouts();
  auto loaded = [this, index](Result<Bytes>& file) {
    if (file) PackMgr::addPack(*file, packs[index].second);
    loadPack(index + 1);
  };
  VerLoader::load(packs[index].first, on(this, loaded));
}

void WebMain::loadLayouts() {
  auto loaded = [this](Result<Bytes>& file) {
    if (!file)
      return App::addChild(
          make<Malert>("资源下载失败,请检查网络并重试", "重试", on<&WebMain::loadLayouts>(this)));
    View::addPack(*file);
    // The login's background first: the screen would be empty for a moment.
    auto picture = make<UIImage>();
    auto shown = on(this, [this, picture] { login(); });
    picture->loadSkin(UrlManager::getLoginImg("beijing"), shown, shown);
  };
  VerLoader::load("assets/ui_xml.dat", on(this, loaded));
}

void WebMain::login() {
  listen();
  App::stage.pushMeagss(App::ACTIVE, on<&WebMain::activated>(this));
  if (parameters_["userid"].b()) {  // nobody asks; without an address the newest server will do
    if (!parameters_["server"].b()) GetParams(together({serverList_[serverList_.size() - 1], parameters_}));
    return signIn();
  }
  login_ = make<MLogin>(serverList_);
  login_->complete = on(this, [this](const Value& server) {
    GetParams(server);
    GlobalVar::severObj = server;
    login_->removeSelf();
    signIn();
  });
  App::addChild(login_, true);
  ScenceLoading::close();
}

// Of this object; the bus forgets everything at each return to the login.
void WebMain::listen() {
  pushMeagss(EventControl::restGame, on<&WebMain::disposeGame>(this));
  pushMeagss(EventControl::removeserveralert, on<&WebMain::removeserveralert>(this));
}

// Signing in

void WebMain::signIn() {
  ScenceLoading::Show();
  net_ = make<ZRnet>();
  ConnectionManager::setManager(net_);
  net_->events.pushMeagss(ConnectEvent::CONNECTTED, on(net_.get(), [net = net_.get()] { net->login(); }));
  net_->events.pushMeagss(ConnectEvent::CONNECTION_ERROR, on<&WebMain::connectError>(this));
  for (auto& step : {ConnectEvent::CONNECTTED, ZRnet::RET_ROLE_LIST, ZRnet::LINE_LIST})
    net_->events.pushMeagss(step, on<&WebMain::advanced>(this));
  net_->events.pushMeagss(ZRnet::RET_ROLE_LIST, on<&WebMain::roleList>(this));
  net_->events.pushMeagss(ZRnet::ROLE_SELECTED, on<&WebMain::enterGame>(this));
  net_->events.pushMeagss(ZRnet::LINE_LIST, on<&WebMain::lineList>(this));
  net_->events.pushMeagss(ZRnet::LINE_SELECTED, on<&WebMain::lineSelected>(this));
  net_->connect(ServerConfig::server, ServerConfig::port);
  data_ = make<MutiLoader>(on<&WebMain::progress>(this), on<&WebMain::dataComplete>(this));
}

void WebMain::progress(int percent) {
  ScenceLoading::showProgress2(percent, "正在启动,请稍候... " + std::to_string(percent) + "%");
}

void WebMain::dataComplete() {
  ScenceLoading::showProgress2(100, "正在启动游戏");
  role_ = make<Role>(net_);
  if (isLogined_) showRoles();
}

void WebMain::roleList() {
  removeserveralert();
  isLogined_ = true;
  if (isEnterGame_)
    net_->selectRole(-1);
  else if (role_)
    showRoles();
}

void WebMain::showRoles() {
  ServerConfig::serverRest = ServerConfig::serverErr = false;
  if (role_->parent()) return;
  App::addChild(role_, true);
  ScenceLoading::close();
}

void WebMain::enterGame() {
  ServerConfig::serverErr = false;
  if (isEnterGame_) return;
  UserData& own = UserData::getInstance();
  own.line = net_->getSelectedLine();
  if (!AnUtil::parsePlayerData(*own.data, net_->getSelectedRole())) return refused("进入游戏失败,请重新登录");
  isEnterGame_ = true;
  ScenceLoading::Show();
  role_->removeSelf();
  role_ = nullptr;
  game_ = make<MainSprite>();
  game_->start();
  DoraruUtil::setRoleData(own.data->nickname(), own.data->lvl);
  TDUtil::onLogin(own.userId);
  TDUtil::setAccount(own.data->lvl, own.data->nickname(), std::to_string(ServerConfig::isp));
}

// A lost server

void WebMain::connectError(int code) {
  Log::log("connection lost", code);
  ConnectionManager::chat().close();
  net_->closeAll();
  if (std::string text = reason(code); !text.empty()) return refused(text);
  wait();
  if (code == -9901 || code == -9903) ServerConfig::serverErr = true;
  App::timer.doOnce(code == -9903 ? nextAttempt : firstAttempt, on<&WebMain::autoLogin>(this));
}

// Only the return to the login is left.
void WebMain::refused(const std::string& text) {
  removeserveralert();
  alert_ = make<Malert>(text, "确定", on([] { SendEvent(EventControl::restGame); }));
  App::addChild(alert_);
}

void WebMain::wait() {
  if (!waiting_) {
    waiting_ = make<Clip>("png.denglu.clip_dengdai", 6, 2);
    waiting_->setOffsetX(0.5);
    waiting_->setOffsetY(0.5);
    waiting_->setAutoPlay(true);
  }
  App::addChild(waiting_);
  UILayout::layout(waiting_, 0.5, 0.5);
}

void WebMain::removeserveralert() {
  if (alert_) alert_->removeSelf();
  if (waiting_) waiting_->removeSelf();
}

// As long as the server is away, each attempt takes the place of the one before.
void WebMain::autoLogin() {
  if (!ServerConfig::serverErr) return;
  enterLine();
  App::timer.doOnce(nextAttempt, on<&WebMain::autoLogin>(this));
}

// Over a slow line a sign-in takes longer than that: each step that it makes gives it the whole time again.
void WebMain::advanced() {
  if (ServerConfig::serverErr) App::timer.doOnce(nextAttempt, on<&WebMain::autoLogin>(this));
}

void WebMain::enterLine() {
  lineRefused_ = false;
  ServerConfig::serverRest = true;
  net_->clearSelectRole();
  net_->closeAll();
  net_->connect(ServerConfig::server, ServerConfig::port);
}

void WebMain::lineList() {
  if (isEnterGame_) net_->enterLine(SceneLine::getInstance().lastEnterLine);
}

void WebMain::lineSelected(int code) {
  if (!isEnterGame_) return;
  if (code && std::exchange(lineRefused_, true)) return connectError(code);
  if (code) return net_->enterLine(SceneLine::getInstance().getEnterLine());
  ServerConfig::serverErr = false;
  SendEvent(EventControl::connectchat);  // the character follows, see PlayerControl
}

void WebMain::activated(bool active) {
  NewSoundControl::getInstance().setOpen(active);
  if (active) {
    TDUtil::onActive();
    if (!net_) return;
    if (ServerConfig::serverErr)
      enterLine();
    else
      net_->gate().check();
  } else {
    TDUtil::onDeactivate();
  }
}

// The return to the login. It may be asked for from inside anything that it takes down: everything is
// detached and closed here, and its memory goes at the top of the next frame.
void WebMain::disposeGame() {
  bool gaveUp = waiting_ && waiting_->parent();  // nobody chose it: no server answers any more
  removeserveralert();
  isLogined_ = isEnterGame_ = false;
  ConnectionManager::dispose();
  EventControl::bus.dispose();
  engine_.dispose();
  NewSoundControl::getInstance().closeAll();
  net_ = nullptr;
  data_ = nullptr;
  role_ = nullptr;
  game_ = nullptr;
  alert_ = nullptr;
  App::dispose();
  UserData::getInstance().dispose();
  GlobalVar::dispose();
  ServerConfig::serverErr = ServerConfig::serverRest = false;

  App::init(*engine_.newui2);
  listen();
  const char* text = "连接服务器失败,请检查网络并重试";
  if (!login_) return gaveUp ? refused(text) : signIn();
  App::addChild(login_, true);
  login_->init();
  if (gaveUp) MessageAlert::Instance().alertText(text);
}
