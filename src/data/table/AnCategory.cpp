#include "data/table/AnCategory.h"

#include "data/table/Definitions.h"

std::string AnCategory::getjid(const TableKey& cid) {
  const Value& look = Definitions::getItem(cid).row["look"];
  return look.none() ? std::string(cid) : look.s();
}

std::string AnCategory::getUserEQ(const TableKey& cid, int sex) {
  return getjid(cid) + (sex == 1 ? "" : "_2");
}
std::string AnCategory::getUserEQ_b(const TableKey& cid, int sex) {
  return getjid(cid) + (sex == 2 ? "_2" : "");
}
