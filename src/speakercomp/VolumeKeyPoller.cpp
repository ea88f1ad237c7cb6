#include "speakercomp/VolumeKeyPoller.h"

#include "newframeworklib/params/NfParameter.h"

namespace speakercomp {
namespace {

constexpr int kRepeatDelayPolls = 20;
constexpr int kSearchIntervalPolls = 1000;  // for keyboards that were plugged in

}  // namespace

void CVolumeKeyPoller::Begin(std::function<platform::VolumeKeyState()> readKeys) {
    readKeys_ = std::move(readKeys);
    pollsUntilSearch_ = 0;
    ResetButton(up_, kRepeatDelayPolls);
    ResetButton(down_, kRepeatDelayPolls);
    ResetButton(mute_, kNoRepeat);
}

platform::VolumeKeyState CVolumeKeyPoller::ReadKeyboards() {
    if (pollsUntilSearch_-- == 0) {
        pollsUntilSearch_ = kSearchIntervalPolls;
        keyboards_.FindKeyboards();
    }
    return keyboards_.Read();
}

void CVolumeKeyPoller::Poll(CNfParameter& volume) {
    const platform::VolumeKeyState keys = readKeys_ ? readKeys_() : ReadKeyboards();
    const bool isUp = CheckButton(up_, keys.up), isDown = CheckButton(down_, keys.down);
    if (CheckButton(mute_, keys.mute)) volume.SetValue(nullptr, 0);
    if (isUp || isDown) volume.SetValue(nullptr, volume.GetValue() + (isUp ? 1 : -1));
}

}  // namespace speakercomp
