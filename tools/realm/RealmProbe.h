#pragma once
#include "realm/Guest.h"
struct RealmProbe {
  static void send(Guest& guest, int scene);
};
