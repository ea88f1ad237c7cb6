#include "nfprocbase/audio/device/NfPbAudioASIOParameters.h"

#include <algorithm>
#include <limits>

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/asio/Asio.h"
#include "nfprocbase/audio/device/DeviceChannelItems.h"

namespace {

using Parameters = CNfPbAudioASIO_Parameters;

// Values of the device parameter that are no installed driver.
constexpr int kDisabled = -2;
constexpr int kNotInstalled = -1;
constexpr char kDisabledName[] = "Disabled";

enum Gray : unsigned { kGrayWithoutDevice = 1, kGrayInTest = 2, kGrayWithDriversRate = 4 };

struct Row {
    CNfParameter* Parameters::*member;
    const char* key;
    const char* title;
    int control = nfslider;
    int type = nfint;
    int max = 1;
    unsigned gray = 0;
    CNfFlagSet set{};
};

constexpr int kAny = std::numeric_limits<int32_t>::max();
constexpr Row kRows[] = {
    {&Parameters::device, "device", "ASIO Device|Device|Dev", nfmultistring, nfint, 1000, kGrayInTest,
     NfFlag::StoreByIdentifier},
    {&Parameters::threadPriority, "realtime_class_thread_priority",
     "RT class thread prio: %.0f|RT class TP: %.0f|RT TP: %.0f", nfslider, nfint, 31},
    {&Parameters::bufferSize, "status2", "Buffer Size: %.0f|Buf Size: %.0f", nftext, nfint, 1000000},
    {&Parameters::setsRate, "allow_set_device_sr",
     "Set Device Sample Rate|Set Device\nSample Rate|Set Device SR|Set SR", nftoggle, nfint, 1,
     kGrayWithoutDevice | kGrayInTest},
    {&Parameters::rate, "samplerate", "Sample Rate|SR", nfmultistring, nfint, kAny,
     kGrayWithDriversRate | kGrayInTest | kGrayWithoutDevice},
    {&Parameters::clockSource, "clock_source", "Clock Source|Clock Src|Clock|Clk|Clk:\n|Clk", nfmultistring, nfint,
     1000, kGrayInTest | kGrayWithoutDevice, NfFlag::StoreByIdentifier},
    {&Parameters::controlPanel, "control_panel",
     "ASIO Driver Control Panel|Driver Control Panel|Driver Ctrl Panel|Drv Ctrl Panel|Ctrl Panel|Ctrl", nfcommand,
     nfnodata, 0, kGrayInTest | kGrayWithoutDevice},
    {&Parameters::reloadDriver, "reload_driver", "Reload Driver|Reload Drv|Reload", nfcommand, nfnodata, 0,
     kGrayInTest | kGrayWithoutDevice},
    {&Parameters::test, "test", "Run Test|Run\nTest|Test", nftoggle, nfint, 1, kGrayWithoutDevice, NfFlag::BreakBefore},
    {&Parameters::status, "status", "Status|", nftext, nfstring},
    {&Parameters::error, "error", "", nfmultistring, nfint, 1},
};

void AddRates(CNfParameter& parameter, const CNfPbAudioSetup& setup) {
    for (const int hz : {44100, 48000, 88200, 96000, 176400, 192000}) {
        const bool isOffered = hz >= setup.lowestRate && hz <= setup.highestRate;
        if (isOffered && (setup.allows44100Family || hz % 44100 != 0)) {
            parameter.AddMultistringItem(MakeTitle(std::to_string(hz).c_str()), hz);
        }
    }
}

// A name that comes from outside, whatever characters it has.
CStringAbbr AsTitle(const std::string& name) {
    CStringAbbr title;
    title.Add(name);
    return title;
}

CStringAbbr TestToneTitle(const CStringAbbr& channel) {
    CStringAbbr title = channel;
    title.PrependToAll("Test Tone: ");
    title.Add("Tone: " + channel.GetShortest());
    title.Add("Tone:\n" + channel.GetShortest());
    return title;
}

}  // namespace

void CNfPbAudioASIO_Parameters::Build(const CNfPbAudioSetup& setup, const CNfPbAudioList& channels) {
    offersDisabled_ = setup.offersDisabled;
    all_.OpenSection(MakeTitle("Main"));
    for (const Row& row : kRows) {
        CNfParameter& parameter = all_.Add(row.key);
        this->*row.member = &parameter;
        parameter.title = MakeTitle(row.title);
        parameter.controlType = row.control;
        parameter.dataType = row.type;
        parameter.minValue = 0;
        parameter.maxValue = row.max;
        parameter.Set(row.set);
    }
    for (const Row& row : kRows) {
        CNfParameter& parameter = *(this->*row.member);
        if (row.gray & kGrayWithoutDevice) parameter.AddAutoGrayCondition(NfGray::Equal, device, kDisabled);
        if (row.gray & kGrayInTest) parameter.AddAutoGrayCondition(NfGray::Equal, test, 1);
        if (row.gray & kGrayWithDriversRate) parameter.AddAutoGrayCondition(NfGray::Equal, setsRate, 0);
    }

    test->confirmMode = kNfConfirmOn;
    test->confirmText = "Until it is switched off again, nothing but its tones goes to the transmitter.";

    device->minValue = kDisabled;
    device->SetQuiet(offersDisabled_ ? kDisabled : 0);
    const std::vector<std::string> drivers = CAsio::GetDriverNames();
    SetDrivers(drivers);
    all_.Keep(*device);
    SetDrivers(drivers);  // and the one that was chosen

    CStringAbbr defaultPriority = threadPriority->title.first;
    defaultPriority.SearchReplace("%.0f", "def");
    threadPriority->AddValueTitle(0, defaultPriority);
    threadPriority->Set(NfFlag::Visible, setup.offersThreadPriority);
    all_.Keep(*threadPriority);

    bufferSize->AddValueTitle(0, MakeTitle("Buffer Size: N/A|Buf Size: N/A"));
    setsRate->SetQuiet(1);
    setsRate->confirmMode = kNfConfirmOn;
    setsRate->confirmText = "At the rates that can be set here\nthe composite is mono, without RDS.";
    all_.Keep(*setsRate);

    rate->minValue = setup.lowestRate;
    rate->maxValue = setup.highestRate;
    AddRates(*rate, setup);
    rate->SetQuiet(std::clamp(48000, setup.lowestRate, setup.highestRate));
    if (setup.lowestRate == setup.highestRate) {
        rate->Set(NfFlag::Visible, false);
    } else {
        all_.Keep(*rate);
    }

    clockSource->Set(NfFlag::Visible, setup.offersClockSource);
    if (setup.offersClockSource) all_.Keep(*clockSource);

    status->SetQuiet(std::string("Idle"));
    error->AddMultistringItem(MakeTitle("OK"), 0);
    error->AddMultistringItem(MakeTitle("Couldn't open device"), 1);
    error->Set(NfFlag::Visible, false);

    selections_.resize(static_cast<size_t>(channels.GetChannelCount()));
    testTones_.resize(selections_.size());
    BuildTestTones(channels);
    BuildSelections(channels, false);
    BuildSelections(channels, true);
}

void CNfPbAudioASIO_Parameters::BuildTestTones(const CNfPbAudioList& channels) {
    all_.OpenSection(MakeTitle("Test Tones|Test\nTones|Test"));
    for (int i = 0; i < channels.GetDirChannelCount(false); ++i) {
        const CNfPbAudioCh& channel = *channels.GetDirChannel(false, i);
        if (channel.firstOfSet && !channel.deviceTitle.IsEmpty()) {
            const std::string key = "grptitle_tt_" + channel.deviceTitle.GetIdentifier();
            CNfParameter& label = all_.Add(key);
            label.InitAsLabel(std::string(label.key).c_str());
            label.title = channel.deviceTitle;
            label.Set(NfFlag::BreakBefore);
        }
        CNfParameter& tone = all_.Add("test_" + channel.key);
        tone.title = TestToneTitle(channel.title);
        tone.controlType = nftoggle;
        tone.Set(NfFlag::BreakBefore, channel.firstOfSet && channel.deviceTitle.IsEmpty());
        tone.AddAutoGrayCondition(NfGray::Equal, device, kDisabled);
        tone.AddAutoGrayCondition(NfGray::NotEqual, test, 1);
        testTones_[static_cast<size_t>(channel.listIndex)] = &tone;
    }
}

void CNfPbAudioASIO_Parameters::BuildSelections(const CNfPbAudioList& channels, bool isInput) {
    all_.OpenSection(isInput ? MakeTitle("Inputs|In") : MakeTitle("Outputs|Out"));
    for (int i = 0; i < channels.GetDirChannelCount(isInput); ++i) {
        const CNfPbAudioCh& channel = *channels.GetDirChannel(isInput, i);
        CNfParameter& selection = all_.Add(channel.key);
        selection.title = channel.title;
        selection.controlType = nfmultistring;
        selection.minValue = -1;
        selection.maxValue = 1000;
        selection.SetQuiet(-1);
        selection.AddAutoGrayCondition(NfGray::Equal, test, 1);
        selection.AddAutoGrayCondition(NfGray::Equal, device, kDisabled);
        all_.Keep(selection);
        const auto index = static_cast<size_t>(channel.listIndex);
        selections_[index] = &selection;
        directions_[isInput].push_back(&selection);
        if (testTones_[index]) testTones_[index]->AddAutoGrayCondition(NfGray::Equal, &selection, -1);
    }
    SetDeviceChannels(isInput, {});
}

// --- Choices ---------------------------------------------------------------------------------------------------------

bool CNfPbAudioASIO_Parameters::IsEnabled() const {
    return device->GetValue() != kDisabled;
}

std::string CNfPbAudioASIO_Parameters::GetDriverName() const {
    return IsEnabled() ? device->GetValueText() : std::string();
}

std::string CNfPbAudioASIO_Parameters::GetClockSourceName() const {
    return all_.IsStored(*clockSource) ? clockSource->GetValueText() : std::string();
}

int CNfPbAudioASIO_Parameters::FindTestTone(const CNfParameter* parameter) const {
    const auto found = std::find(testTones_.begin(), testTones_.end(), parameter);
    return parameter && found != testTones_.end() ? static_cast<int>(found - testTones_.begin()) : -1;
}

void CNfPbAudioASIO_Parameters::SetDrivers(const std::vector<std::string>& names) {
    const std::string chosen = device->GetValueText();
    std::vector<CNfParameterMultistringItem> items;
    if (offersDisabled_) items.emplace_back(MakeTitle(kDisabledName), kDisabled, kDisabledName);
    for (const std::string& name : names) {
        items.emplace_back(AsTitle(name), static_cast<int>(items.size()) - offersDisabled_, name.c_str());
    }
    const bool isInstalled = std::any_of(
        items.begin(), items.end(),
        [&chosen](const CNfParameterMultistringItem& item) { return EqualNoCase(item.Identifier, chosen); });
    // Else the choice would pass to the driver that has its number now.
    if (!isInstalled && !chosen.empty()) items.emplace_back(AsTitle(chosen), kNotInstalled, chosen.c_str());
    device->UpdateMultiStringListTo(&items, &owner_);
}

void CNfPbAudioASIO_Parameters::SetDeviceChannels(bool isInput, const std::vector<std::string>& names) {
    const auto items = std::make_shared<const std::vector<CNfParameterMultistringItem>>(MakeDeviceChannelItems(names));
    items_[isInput] = items;
    for (CNfParameter* const selection : directions_[isInput]) {
        selection->SetMultistringList(items);
        selection->RefreshAfterListChange(&owner_);
    }
}

void CNfPbAudioASIO_Parameters::SetClockSources(const std::vector<platform::SoundClockSource>& sources) {
    std::vector<CNfParameterMultistringItem> items;
    int current = 0;
    for (const platform::SoundClockSource& source : sources) {
        if (source.isCurrent) current = static_cast<int>(items.size());
        items.emplace_back(AsTitle(source.name), static_cast<int>(items.size()), source.name.c_str());
    }
    if (items.empty()) items.emplace_back(MakeTitle("Default"), 0, "Default");
    clockSource->UpdateMultiStringListTo(&items, &owner_);
    if (!all_.IsStored(*clockSource)) clockSource->SetValue(&owner_, current);
}
