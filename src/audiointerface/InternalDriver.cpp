#include "audiointerface/InternalDriver.h"

#include <algorithm>
#include <map>

#include "nfcommonlib/text/StringHelpers.h"

namespace audiointerface {
namespace {

constexpr int kMinRateHz = 8000, kMaxRateHz = 1'536'000;
constexpr int kMaxBufferFrames = 1 << 18, kMaxFifoFrames = 1 << 23;

// "Speakers", "Speakers (2)", "Speakers (3)".
void NumberRepeatedTitles(std::vector<platform::SoundStreamDevice>& devices) {
    std::map<std::string, int> counts;
    for (platform::SoundStreamDevice& device : devices) {
        if (const int count = ++counts[ToLowerString(device.title)]; count > 1) {
            device.title += FormatString(" (%i)", count);
        }
    }
}

}  // namespace

std::string FindSettingsFault(const CAudioInterfaceDeviceSettings& settings) {
    const auto isWithin = [](int value, int least, int most) { return value >= least && value <= most; };
    if (!isWithin(settings.sampleRate, kMinRateHz, kMaxRateHz)) return "Invalid sample rate!";
    if (!isWithin(settings.channels, 1, CAI_InternalDriver::kMaxChannels) ||
        !isWithin(settings.deviceChannels, 0, CAI_InternalDriver::kMaxChannels)) {
        return "Invalid channel count!";
    }
    if (!isWithin(settings.bufferCount, 2, CAI_InternalDriver::kMaxBuffers)) return "Invalid buffer count!";
    if (!isWithin(settings.bufferFrames, 1, kMaxBufferFrames) || !isWithin(settings.fifoFrames, 0, kMaxFifoFrames)) {
        return "Invalid buffer size!";
    }
    return isWithin(settings.bitsPerSample, 9, 32) ? "" : "Invalid sample size!";
}

OpenResult CAI_InternalDriver::Open(const CAudioInterfaceDeviceSettings& settings) {
    const std::string direction = isInput_ ? "Input" : "Output";
    if (IsOpen()) return Fail(kOpenFailed, direction + " Object Already Opened");
    settings_ = settings;
    if (IsNoDeviceName(settings.device)) return Fail(kNoDeviceSelected, "No " + direction + " Device Selected");
    statusText_ = FindSettingsFault(settings);
    if (!statusText_.empty()) return kOpenFailed;
    const std::optional<Device> device = FindDevice(settings.device);
    if (!device) return Fail(kOpenFailed, DescribeAbsence(settings.device));

    format_ = BuildWaveFormat(settings.channels, settings.bitsPerSample, settings.sampleRate, IsDirect());
    platform::SoundStreamFormat format{
        .isInput = isInput_,
        .access = IsDirect() ? platform::SoundAccess::Direct : platform::SoundAccess::Shared,
        .rateHz = settings.sampleRate,
        .channels = settings.channels,
        .sampleBytes = format_.containerBits / 8,
        .bufferFrames = settings.bufferFrames,
        .bufferCount = settings.bufferCount};
    if (!AdjustFormat(format)) return Fail(kOpenFailed, DescribeRefusal(*device));
    std::unique_ptr<platform::CSoundStream> stream = platform::CSoundStream::Create(device->id);
    if (!stream->Start(format, *this)) {
        return Fail(kOpenFailed, DescribeRefusal(*device) + " (" + stream->GetErrorText() + ")");
    }
    stream_ = std::move(stream);
    OnOpened(*stream_);
    return kOpened;
}

OpenResult CAI_InternalDriver::Fail(OpenResult result, std::string text) {
    statusText_ = std::move(text);
    return result;
}

std::string CAI_InternalDriver::DescribeAbsence(const std::string& name) const {
    if (IsDefaultDeviceName(name)) {
        return FormatString("Default %s device not allowed - must select explicitly.", GetDirection());
    }
    return FormatString("Couldn't find %s device \"%.40s\"", GetDirection(), name.c_str());
}

std::string CAI_InternalDriver::DescribeRefusal(const Device& /*device*/) const {
    return FormatString("ERROR - Couldn't open %i hz, %i ch, %i bits", format_.sampleRate, format_.channels,
                        format_.containerBits);
}

void CAI_InternalDriver::SignalStop() {
    if (stream_) stream_->RequestStop();
}

int CAI_InternalDriver::GetLatencyFrames() const {
    return IsOpen() ? GetLatencyBuffers() * settings_.bufferFrames + settings_.fifoFrames : 0;
}

void CAI_InternalDriver::OnStreamBuffer(std::span<uint8_t> buffer) {
    callback_.InternalCallback_DataNotification(*this, buffer);
}

// --- Devices ---

int CAI_InternalDriver::GetDeviceCount() {
    devices_ = platform::ListSoundStreamDevices(
        isInput_, IsDirect() ? platform::SoundAccess::Direct : platform::SoundAccess::Shared);
    NumberRepeatedTitles(devices_);
    return static_cast<int>(devices_.size()) + OffersDefault();
}

void CAI_InternalDriver::GetDeviceInfo(CAudioDeviceEntry& entry, int index) const {
    if (OffersDefault() && index-- == 0) {
        entry = {kDefaultDeviceName, kDefaultDeviceDriver};
    } else if (index < 0 || index >= std::ssize(devices_)) {
        entry = {"invalid", "invalid"};
    } else {
        entry = {devices_[index].title, MakeDriverId(devices_[index]), index};
    }
}

std::optional<CAI_InternalDriver::Device> CAI_InternalDriver::FindListed(const std::string& driverOrName) {
    GetDeviceCount();
    const auto found = std::ranges::find_if(devices_, [&](const Device& device) {
        return EqualNoCase(MakeDriverId(device), driverOrName) || EqualNoCase(device.title, driverOrName);
    });
    return found != devices_.end() ? std::optional(*found) : std::nullopt;
}

}  // namespace audiointerface
