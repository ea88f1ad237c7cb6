#pragma once

#include "desktop/Keys.h"

struct SDL_Keysym;

namespace platform {

KeyRecord KeyOf(const SDL_Keysym& symbol);
unsigned ModifiersOf(const SDL_Keysym& symbol);

}  // namespace platform
