#pragma once

#include <array>
#include <string_view>

// Names of the programme types by their code, in Europe and in North America.
const std::array<std::string_view, 32>& RdsPtyNames();
const std::array<std::string_view, 32>& RbdsPtyNames();
