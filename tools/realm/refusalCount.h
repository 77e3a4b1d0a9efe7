#pragma once

// How many requests were refused so far. A rule that refuses a request need not read all of its fields.
inline int refusalCount = 0;
