#pragma once
#include "Guest.h"
struct RealmProbe {
  static void send(Guest& guest, int scene);
};
