#pragma once
#include "base/Value.h"
#include "platform/Http.h"

// The pages of the game's web service. They answer in JSON; `ret` 0 means success, and `msg` is the text for
// a failure.
//   RequestUtil::reqInfo("send", {{"phone", phone}}, on<&Phone::sent>(this), on<&Phone::offline>(this));
namespace RequestUtil {

using Parameters = std::vector<std::pair<std::string, Value>>;

// "phonetool/" + page + ".aspx". One of the two handlers is called, once; an answer that is no JSON is a
// failure, which hears its status, 0 when nobody answered.
Ref<HttpCall> reqInfo(const std::string& page, const Parameters& parameters, Handler<const Value&> done,
                      Handler<int> failed = {});
std::string words(const Value& reply, const std::string& otherwise);  // its `msg`, which not every one has
inline constexpr const char* offline = "网络连接失败，请检查网络后重试";

// Tells the service of something, in the plain encoding of the web. Nobody waits for an answer. The page has
// its folder in front.
void report(const std::string& page, const Parameters& parameters);

std::string buildQuery(const Parameters& parameters);
std::string escape(std::string_view text);  // for addresses of the service
// For addresses of anybody else: UTF-8, as browsers do. Letters, digits and `kept` stay.
std::string encodeComponent(std::string_view text, std::string_view kept = "-_.!~*'()");

}  // namespace RequestUtil
