#pragma once
#include "realm/Realm.h"

// The pages of the web service about who brings whom, for the holder of an account; none: it is another page.
Value referral(Realm& realm, const std::string& page, const std::string& account,
               const WebServer::Query& about);
