#pragma once
#include <string>

#include "base/Value.h"

// What the app was shipped with: "assets/config/config.txt" and "assets/config/loginType.txt". A downloaded
// copy in storage stands in front of the shipped one. Files may be shipped under other names, which a table
// in "assets/mix_data.json" gives.
namespace MobileConfig {

const Value& config();  // an empty object when there is none
const Value& loginType();
inline constexpr const char* applicationId = "chilan";  // by which the device knows the app
std::string appid();                                    // by which the web service knows it
std::string version();                                  // of the app
// Where the game's files come from. 1: the app folder, and what it lacks from the developers' server. 3: the
// live game. 4: the same, but its module is never downloaded. 2, 6: as 3, from the developers' server, 5: as
// 4, from there. 7: the same, and nothing is kept. That server is "build_server" in the configuration; 6
// takes the tables from "table_server".
int verType();
int realPid();         // the channel
std::string server();  // root of the web service, ends in "/"

// The name under which a file of the assets is really shipped.
std::string checkMixURL(const std::string& address);

void reload();                                       // reads everything anew; for tests, and after an update
void set(std::string_view key, const Value& value);  // launch parameters may replace entries

}  // namespace MobileConfig
