#pragma once
#include <string>
#include <string_view>

// The names of the event bus are also constants of EventControl, for scripts: ENTERGAME is "entergame".
std::string textOfEvent(std::string_view constant);
