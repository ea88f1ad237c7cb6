#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "newframeworklib/choices/NfMultistring.h"

class CNfParameter;

// Choices of RDS parameters.

// RdsPtyNames or RbdsPtyNames as the choices of the parameter, with their short forms.
void FillPtyItems(CNfParameter& parameter, const std::array<std::string_view, 32>& names);

// RDS code of an alternative frequency: MHz in the FM band, kHz on long and medium wave. 0 for others.
int AfCodeFromFrequency(double frequency);

// "Off" and the FM frequencies, by their codes.
std::vector<CNfParameterMultistringItem> BuildAfItems();
