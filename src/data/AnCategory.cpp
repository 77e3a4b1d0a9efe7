#include "data/AnCategory.h"

#include "data/Definitions.h"

std::string AnCategory::getjid(const TableKey& cid) {
  const std::string& jid = Definitions::getItem(cid).jid;
  return jid.empty() ? std::string(cid) : jid;
}

std::string AnCategory::getUserEQ(const TableKey& cid, int sex) {
  return std::string(cid) + (sex == 1 ? "" : "_2");
}

std::string AnCategory::getUserEQ_b(const TableKey& cid, int sex, bool jid) {
  return (jid ? getjid(cid) : std::string(cid)) + (sex == 2 ? "_2" : "");
}
