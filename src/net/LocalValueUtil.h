#pragma once
#include <string>

#include "base/EventControl.h"
#include "base/Value.h"

namespace EventControl {
inline constexpr Event<> phoneBound{"phoneBound"};  // to the account, or no longer: see isBinded
}

// Small values that stay on the device: what it was signed in with, marks that a hint was shown. The token is
// a secret and goes to the device's protected store.
namespace LocalValueUtil {

inline constexpr const char* deviceID = "mydeviceID";
// 0 device, 1 phone number, -1 the channel signed the player out; none: nobody signed in. The native side or
// a script may have made him a guest, whose account is `qaccount`.
inline constexpr const char* loginType = "loginType";
inline constexpr int guest = 2;
inline constexpr const char* token = "token";
inline constexpr const char* serversid = "serversid";
inline constexpr const char *account = "account", *qaccount = "qaccount";
inline constexpr const char* isBinded = "isBinded";  // of the account: see own()
inline constexpr const char* deleCD = "deleCD";      // of the account: characters marked for deletion

Value getValue(const std::string& key);
void setValue(const std::string& key, const Value& value);  // written before it returns

// The key of a value that belongs to one account.
std::string own(const std::string& key);
void clean();  // forgets the sign-in

}  // namespace LocalValueUtil
