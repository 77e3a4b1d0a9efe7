#include "people/Rankings.h"

#include "data/text/ErrorUtil.h"
#include "data/text/ServerName.h"
#include "people/askSurely.h"

namespace {
PaihangVo readPlace(SimpleMsg& m, int type) {
  PaihangVo one{.type = type, .index = m.readInt(), .id = m.readInt64()};
  one.told = m.readStr();
  one.name = shownName(one.told);
  m.readInts(one.faction, one.value);
  return one;
}
}  // namespace

std::string Rankings::name(int type) {
  constexpr int names = 10186;
  const std::vector<std::string>& all = ErrorUtil::getArray(names);
  return size_t(type) < all.size() ? all[size_t(type)] : "";
}

void Rankings::list(int type, int faction, int first, int last, Handler<const Page&> told) {
  SimpleCmd cmd(101401);
  cmd.write(type).write(faction).write(first).write(last);
  askSurely(cmd, on([=](SimpleMsg& m) {
              constexpr size_t leastRecord = 8 + 2 + 8 * 4;
              m.readInt();  // how many are on the list
              Page page;
              for (int left = m.readCount(leastRecord); left > 0; --left) {
                page.push_back(readPlace(m, type));
                PaihangVo& one = page.back();
                m.readInts(one.hlvl, one.nhlvl, one.blvl, one.nblvl, one.vip);
              }
              told(page);
            }));
}

void Rankings::own(int type, int faction, Handler<const PaihangVo&> told) {
  SimpleCmd cmd(101402);
  cmd.write(type).write(faction);
  askSurely(cmd, on([=](SimpleMsg& m) {
              PaihangVo me = readPlace(m, type);
              m.readInts(me.vip);
              told(me);
            }))
      .quiet();
}
