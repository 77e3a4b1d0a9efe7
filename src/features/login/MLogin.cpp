#include "features/login/MLogin.h"
