#pragma once
#include <string>

// What the device keeps of what it has downloaded.
namespace Cache {

inline bool isOn = true;

// Nobody loads these files by name before they are there, as scripts: those of the folder that the server
// offers are fetched, and what it has withdrawn is removed.
void follow(const std::string& folder);

}  // namespace Cache
