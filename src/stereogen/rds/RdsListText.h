#pragma once

#include <string_view>
#include <vector>

#include "stereogen/rds/RdsGroupSequence.h"
#include "stereogen/rds/groups/EonGroups.h"

// Reads the lists that operators type. Errors are negative: minus the position, from 1, of the character that is wrong.

int ParseGroupSequence(std::string_view text, RdsGroupSequence& sequence);     // replaces the main row
int ParseGroupSubstitutes(std::string_view text, RdsGroupSequence& sequence);  // replaces the substitutes

// "105.3, 98.1": numbers with one decimal at most, as tenths. The count, at most maxCount.
int ParseTenths(std::string_view text, int maxCount, std::vector<int>& tenths);

// AF code of a frequency, 1 to 204 for 87.6 to 107.9 MHz; 0 for others.
int AfCodeOfTenths(int tenthsOfMHz);

// The items that follow from numbers such as 4 105.3 104.8. 0 or one of the errors of StGen_SetEonAfList.
int BuildEonAfItems(const std::vector<int>& tenths, std::vector<EonAfItem>& items);
