#include "aoip/sxrp/LevelCommands.h"

#include <algorithm>

#include "aoip/channels/base/SxChBase.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr int kSilence = -1440;

int LevelOf(CSxChBase& channel, size_t index) {
    return static_cast<int>(channel.GetPeakDb(static_cast<int>(index)) * 10);
}

}  // namespace

CSxRP_CmdMTR::CSxRP_CmdMTR(SxRPClient& client, int number, CSxChBase& channel, LevelFamily family)
    : CSxRP_CmdBase(client, number), channel_(channel), family_(family), peaks_(channel.GetChannelCount(), kSilence) {}

void CSxRP_CmdMTR::Clear() {
    std::ranges::fill(peaks_, kSilence);
    hasSample_ = false;
}

void CSxRP_CmdMTR::Sample() {
    if (!printTick_) return;
    for (size_t i = 0; i < peaks_.size(); ++i) peaks_[i] = std::max(peaks_[i], LevelOf(channel_, i));
    hasSample_ = true;
}

std::string CSxRP_CmdMTR::Print() {
    constexpr TickMs kStaleMs = 3000;
    if (printTick_ && client_.now - *printTick_ > kStaleMs) Clear();
    printTick_ = client_.now;
    if (!hasSample_) Sample();
    std::string line = FormatString("MTR %s %i %s", family_.word, number_, family_.isPort ? "PEEK" : "PEAK");
    for (const int peak : peaks_) AppendFormat(line, ":%i", peak);
    Clear();
    return line + '\n';
}

std::string CSxRP_CmdLVL_Channel::Describe(const CSxRP_CmdLVL_Alarm& alarm) const {
    return FormatString("%s %s%s\n", prefix.c_str(), alarm.IsRaised() ? "" : "NO-", alarm.word);
}

CSxRP_CmdLVL::CSxRP_CmdLVL(SxRPClient& client, int number, CSxChBase& channel, LevelFamily family)
    : CSxRP_CmdBase(client, number), channel_(channel), name_(FormatString("LVL %s %i", family.word, number)) {
    for (int i = 0; i < channel.GetChannelCount(); ++i)
        channels_.push_back({name_ + "." + (!family.isPort ? std::to_string(i + 1) : i == 0 ? "L" : "R")});
}

// Sends the state, and leaves the settings of the line to SetValue.
bool CSxRP_CmdLVL::HandleWhole(const Tokens& /*tokens*/) {
    Subscribe();
    client_.Send("BEGIN\n" + name_ + "\n");
    for (size_t i = 0; i < channels_.size(); ++i) {
        CSxRP_CmdLVL_Channel& watched = channels_[i];
        for (CSxRP_CmdLVL_Alarm* const alarm : {&watched.low, &watched.clip}) {
            alarm->Update(LevelOf(channel_, i), client_.now);
            client_.Send(watched.Describe(*alarm));
        }
    }
    client_.Send("END\n");
    return false;
}

bool CSxRP_CmdLVL::SetValue(const Attribute& attribute) {
    const int value = ReadInteger(attribute.value);
    for (CSxRP_CmdLVL_Channel& watched : channels_) {
        for (CSxRP_CmdLVL_Alarm* const alarm : {&watched.clip, &watched.low}) {
            const std::string word = alarm->word;
            if (attribute.key == word + ".LEVEL") alarm->threshold = value;
            if (attribute.key == word + ".TIME") alarm->hold.holdMs = value;
        }
    }
    return true;
}

void CSxRP_CmdLVL::Poll() {
    for (size_t i = 0; i < channels_.size(); ++i) {
        CSxRP_CmdLVL_Channel& watched = channels_[i];
        for (CSxRP_CmdLVL_Alarm* const alarm : {&watched.clip, &watched.low}) {
            if (alarm->Update(LevelOf(channel_, i), client_.now)) client_.Send(watched.Describe(*alarm));
        }
    }
}

}  // namespace aoip
