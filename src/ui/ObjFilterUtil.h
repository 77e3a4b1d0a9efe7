#pragma once

class Node3D;

// Draws the eye to a button that has something to give.
namespace ObjFilterUtil {
void showEffect(Node3D* button, bool on);  // whatever is no button stays as it is
}
