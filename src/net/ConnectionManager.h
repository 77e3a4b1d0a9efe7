#pragma once
#include "net/ZRnet.h"

// Where features find their connections: the gate's, which also brings the messages of the scene, and the
// chat's.
namespace ConnectionManager {
void setManager(Ref<ZRnet> manager);
ZRnet* getManager();
MainConnection& gate();  // a detached one while nobody is signed in
Connection& chat();
void dispose();  // closes them all
}  // namespace ConnectionManager
