#pragma once

// Memory that was freed goes back to the system, also after the largest pictures were decoded. To be called
// before anything else.
void configureAllocator();
