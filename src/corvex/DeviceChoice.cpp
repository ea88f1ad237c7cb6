#include "corvex/DeviceChoice.h"

#include <tuple>

#include "corvex/CorvexChannels.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/asio/Asio.h"
#include "platform/sound/SimulatedSound.h"

namespace {

constexpr char kDeviceKey[] = "asio_device";
constexpr int kOff = -1;

struct Card {
    bool opens = false;
    int inputs = 2, outputs = 2;  // a guess, for one that is not plugged in yet
    bool carriesComposite = true;
};

Card Probe(const std::string& name) {
    CAsio driver;
    if (!driver.LoadDriver(name) || !driver.ASIOInit()) return {};
    const auto [inputs, outputs] = driver.ASIOGetChannels();
    return {true, inputs, outputs, driver.ASIOGetSampleRate() >= kLowestCompositeRateHz};
}

// A monitor's HDMI socket or a microphone often comes first, and is of no use.
std::string FindBestDevice(const std::vector<std::string>& drivers) {
    std::string best = platform::kSimulatedSoundName;
    std::tuple bestMerits(false, false, false);
    for (const std::string& name : drivers) {
        if (name == platform::kSimulatedSoundName) continue;
        const Card card = Probe(name);
        const std::tuple merits(card.opens && card.outputs > 0, card.inputs > 0, card.carriesComposite);
        if (!std::get<0>(merits) || merits <= bestMerits) continue;
        best = name;
        bestMerits = merits;
    }
    return best;
}

// The channel of the card for one of ours. A stereo pair that loses a channel to the composite goes whole.
int PlaceChannel(const CNfPbAudioCh& channel, const Card& card, int compositeChannel) {
    const int usual =
        channel.directionIndex < (channel.isInput ? card.inputs : card.outputs) ? channel.directionIndex : kOff;
    if (channel.isInput || compositeChannel == kOff) return usual;
    if (channel.key == kCompositeChannelKey) return compositeChannel;
    for (const CNfPbAudioCh* const sibling : channel.set->channels) {
        if (sibling->directionIndex == compositeChannel && sibling->key != kCompositeChannelKey) return kOff;
    }
    return usual;
}

}  // namespace

void CDeviceChoice::Apply(CVirtualPreset_file& options, const Wishes& wishes, const std::vector<std::string>& drivers) {
    section_ = options.FindOrAddSection("AudioList0")->FindOrAddSection("asio");
    const std::string chosen = CVirtualPreset_item::GetValueText(section_->FindItem(kDeviceKey));
    const std::string name = !wishes.device.empty() ? wishes.device
                             : !chosen.empty()      ? chosen
                                                    : FindBestDevice(drivers);
    const bool isNew = name != chosen;
    if (!isNew && !wishes.compositeOutput) return;

    isStandIn_ = isNew && name == platform::kSimulatedSoundName;
    hasFoundCard_ = !isStandIn_ || !wishes.device.empty();
    const Card card = Probe(name);
    if (isNew) {
        if (isStandIn_ && chosen.empty()) displaced_.emplace_back(kDeviceKey, std::nullopt);
        Write(kDeviceKey, name);
        // Set to the programme's rate, such a card would lose the stereo subcarrier and RDS.
        Write("asio_allow_set_device_sr", card.carriesComposite ? "0" : "1");
    }
    CNfPbAudioList list(0);
    AddCorvexChannels(list);
    for (int i = 0; i < list.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *list.GetChannel(i);
        if (!isNew && channel.isInput) continue;
        const int place = PlaceChannel(channel, card, wishes.compositeOutput.value_or(0) - 1);
        Write("asio_" + channel.key, std::to_string(place));
    }
}

// A stand-in's channels stay where the file had none: an operator who then picks a card finds them connected.
void CDeviceChoice::Write(const std::string& key, const std::string& value) {
    const CVirtualPreset_item* const before = section_->FindItem(key.c_str());
    if (isStandIn_ && before) displaced_.emplace_back(key, CVirtualPreset_item::GetValueText(before));
    CVirtualPreset_item::SetValue(section_->FindOrAddItem(key.c_str()), value);
}

void CDeviceChoice::RemoveStandIn() {
    for (const auto& [key, value] : std::exchange(displaced_, {})) {
        if (value) {
            CVirtualPreset_item::SetValue(section_->FindOrAddItem(key.c_str()), *value);
        } else {
            section_->RemoveItem(key.c_str());
        }
    }
}
