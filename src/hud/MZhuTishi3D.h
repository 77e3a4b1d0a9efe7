#pragma once

// How high what waits for the player reaches, above the lower edge of the screen.
double noticesTop();
