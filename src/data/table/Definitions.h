#pragma once
#include <map>
#include <string>

#include "base/Bytes.h"
#include "data/table/TableKey.h"
#include "data/table/TableRows.h"

// The rule tables of the game. One pack brings them all at the start of the game; they stay as they are until
// the program ends.
//
//   const ItemRow& item = Definitions::getItem(cid);               // tables that many features read
//   int max = Definitions::getShield(level)["max_blood"].i();      // the others, listed in Tables.h
//   for (const Value& entry : Definitions::getJson("shenlu")) ...  // a table that one feature reads
//
// What is missing reads as nothing, down to the last field.
namespace Definitions {

// The start-up files by path, on their way from the loader to their readers.
inline std::map<std::string, Bytes, std::less<>> assets;

// Reads a table pack, deflated or not. A broken one is logged and changes nothing.
bool onResCompleteHandlerOBJ(ByteView pack);
// Adds records to a table; one of the same id is replaced. Without a name, `records` are whole tables.
void addAll(const Value& records, std::string_view table = {});

const std::string& v();  // when the pack was built, for people; "" when it does not say

const Value& getJson(std::string_view table);  // records by id; none when there is no such table
const Value& getDef(std::string_view path);    // "state.5.cancel"; none also where it holds 0, "" or false

const ItemRow& getItem(const TableKey& cid);
const PropRow& getProp(const TableKey& cid);
const SkillRow& getSkill(const TableKey& id);
const RobotRow& getRobot(const TableKey& cid);
const SceneRow& getScene(const TableKey& id);
const StateRow& getState(const TableKey& id);

const Value& getTask(int id);               // a quest's record; its id says in which table it is
std::string getPetdesc(bool died = false);  // what the companion says
std::string getLanguage(const TableKey& id);
std::string getTitle(const TableKey& id);                // a title's name
const Value& getsystemopen(const TableKey& feature);     // what each tab needs to open: a list, or none
const Value& getSystemVisible(const TableKey& feature);  // what each tab needs to be seen

}  // namespace Definitions
