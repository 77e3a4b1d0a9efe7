#pragma once
#include "data/record/UsData.h"

// What somebody amounts to, as a record for the layout `juese_you`.
//   shuxing->setDataSource(attributesOf(*player));
Value attributesOf(const UsData& player);
