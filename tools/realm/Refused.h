#pragma once

// Requests that were refused so far. Who refuses one need not read all of it.
inline int refused = 0;
