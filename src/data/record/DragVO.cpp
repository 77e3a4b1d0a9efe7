#include "data/record/DragVO.h"

#include "data/table/Definitions.h"

PropsVO::PropsVO(const TableKey& id) : DragVO(id) {
  const ItemRow& item = Definitions::getItem(cid);
  if (!item) return;
  auto number = [&](std::string_view field) { return item.row[field].i(); };
  if (!item.jid.empty()) icon = item.jid;
  name = item.name, des = item.des;
  chanchutujing = item.row["way"].s();
  job = item.job, sex = item.sex, uselvl = item.lvl;
  color = item.color, price = item.price;
  part = item.part, type = item.type;
  batch = number("batch");
  itemProperty = item.property;
  needTips = number("tishi"), teshu = number("teshu");
  cool = Definitions::getProp(cid).cool;
  lastTime = number("last_time");
  sell_exp = number("sell_exp"), buy_exp = number("buy_exp");
  item_exp = number("item_exp"), item_copper = number("item_copper");
  xuefu = number("xuefu"), baoshi = number("baoshi"), hunzhu = number("hunzhu"), huyu = number("huyu");
}
