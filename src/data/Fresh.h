#pragma once
#include "base/Value.h"

// Tables and texts stay until the program ends. Tests begin without any, as programs do.
namespace Definitions {
Value all();     // the tables as they are now; addAll() takes them back
void dispose();  // none are left
}  // namespace Definitions
namespace ErrorUtil {
void dispose();
}
