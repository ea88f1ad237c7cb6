#pragma once

#include <vector>

class CNfBuilder;
class CNfPbAudioList;

// Lets whoever sets up the sound devices hear and see what comes in: an audio set for each set of input channels, which
// the devices feed, and instruments to look at them. They go into the builder's current lists.
void DeclareConfigAudio(CNfBuilder& config, const std::vector<CNfPbAudioList*>& lists);

// While no device feeds these sets, whoever watches one gets so many milliseconds of silence: the instruments then show
// that nothing comes in, instead of standing still on the last picture. For a timer of that interval.
void FeedIdleConfigAudio(const CNfBuilder& config, const std::vector<CNfPbAudioList*>& lists, int intervalMs);
