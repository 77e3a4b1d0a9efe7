#include "ui/stage/LangManager.h"

#include "base/Text.h"
#include "base/Type.h"

static const Type& type =
    Type::add<LangManager>("LangManager")
        .scripts()
        .field<&LangManager::data>("data")
        .member("getLang", {{}, {}, [](Counted* lang, const Value* given, size_t count) {
                              const Values all(given, given + count);
                              return Value(dynamic_cast<LangManager*>(lang)->getLang(
                                  count ? all[0].s() : "", {all.begin() + !!count, all.end()}));
                            }});

std::string LangManager::getLang(const std::string& code, const Values& arguments) const {
  const Value& text = data[code];
  std::vector<std::string> words;
  for (const Value& argument : arguments) words.push_back(argument.s());
  return fill(text.b() ? text.s() : code, words);
}
