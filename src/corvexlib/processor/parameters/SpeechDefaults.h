#pragma once

class CNfParameterList;

// Gives the speech targets their first values, which depend on the number of bands and on the limiters' thresholds.
// Does nothing to settings that have had them.
void InitialiseSpeechTargets(const CNfParameterList& parameters);
