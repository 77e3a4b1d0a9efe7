#pragma once

// The user agreement, to be read. The tick on the login view is what accepts it.
void showAgreement();
