#pragma once
#include <string>
#include <vector>

#include "base/Bytes.h"
#include "data/TableKey.h"

// The texts of the client by key. Keys are mostly numbers; a refused reply carries one as its error code.
//   fill(ErrorUtil::get(20040), {std::to_string(day)})
namespace ErrorUtil {

// Reads a language pack: lines of "key=text", where \n, \r and \t stand for what they are in code. Texts
// that are there already stay, or are replaced.
void init(ByteView pack);

std::string get(const TableKey& key);                           // the key itself when there is no text
const std::vector<std::string>& getArray(const TableKey& key);  // the text, cut at each ","

}  // namespace ErrorUtil
