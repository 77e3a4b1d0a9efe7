#pragma once
#include "base/EventControl.h"

namespace EventControl {
inline constexpr Event<> r_serverlist{"r_serverlist"};  // the servers, or what is known of them, have changed
}

// What the web service tells about the game servers: which there are, and which of them are closed for
// maintenance. It lives for the whole run of the app.
namespace DoraruUtil {

inline Value gameServerData;  // the list, as the service gave it

// By which the service knows the server that is played on; "" when it is not on the list.
std::string serverID();

void init();           // tells of the list at once, and again when the maintenance is known
void ReqServerData();  // fetches the list anew; when that fails the former one stays
void onGetMsList(Handler<> answered = {}, Handler<int> failed = {});  // when nobody answers

// What is known since the last answer.
inline bool marksKnown = false;        // false while it is being asked for
const Value& maintenance(int server);  // {endtime, desc}, none when the server is open
inline bool isTestAccount = false;     // may enter all the same
inline int islastLoginSID = 0;         // where the account played last
inline int64_t minServerOkTime = -1;   // the first maintenance to end, in seconds since 1970; -1: none

// Reports the own character to the channel: when it was made, when it enters, when it has grown.
void setRoleData(const std::string& name, int level, bool isCreat = false);
// Reports to the service that a character was made.
void sendCreateRole(const std::string& name);
void sendReturnMoney(const std::string& name);  // gold comes back to whoever played before, in some channels

// The channel's own extension that the app was built with: `extension` in the configuration, "" without one.
// What is special about it stands there under `extensions`. `returnsGold`: the service gives gold to whoever
// played before. `callback` is the page there that hears of its payments; `product` what it calls all that is
// sold; `order` how it wants the number of an order: {0} is the usual one, {1} any below 10000, {2} the
// channel, {3} the server.
std::string extensionID();
// Tries a recharge that reaches no shop: the page around the game and the statistics are told of it.
void pay(int yuan);

// Reports what the player says to the channel, if it wants to know: its native side sets the handler.
struct Chat {
  std::string channel, text;
  std::string guildId, guildName;
  std::string targetId;  // the partner of a whisper; "0": nobody, or not known
};
inline Handler<const Chat&> onChat;

}  // namespace DoraruUtil
