#include "audiointerface/AudioInterface.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

#include "audiointerface/DeviceKinds.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace audiointerface {
namespace {

// Looking for devices takes a while, so the process remembers the list of each kind and direction.
struct CAudioDeviceCache {
    std::mutex lock;
    std::map<std::pair<DeviceKind, bool>, std::vector<CAudioDeviceEntry>> lists;
};

CAudioDeviceCache deviceCache;

}  // namespace

CAudioInterface::CAudioInterface() = default;

CAudioInterface::~CAudioInterface() {
    Destroy();
}

void CAudioInterface::Create(bool isInput, int kind) {
    const CGrabSimpleMutex guard(&protectionMutex_, "Create");
    Destroy();
    driver_ = CreateInternalDriver(kind, isInput, *this);
    if (driver_) driver_->allowDefault = allowDefault;
    RefreshDeviceList(false);
}

void CAudioInterface::Destroy() {
    const CGrabSimpleMutex guard(&protectionMutex_, "Destroy");
    Close();
    driver_.reset();
    devices_.clear();
}

// --- Devices ---

void CAudioInterface::RefreshDeviceList(bool force) {
    const CGrabSimpleMutex guard(&protectionMutex_, "RefreshDeviceList");
    if (!driver_) return;
    const std::lock_guard cacheGuard(deviceCache.lock);
    const auto [cached, isNew] = deviceCache.lists.try_emplace({driver_->GetKind(), driver_->IsInput()});
    if (isNew || force) cached->second = EnumerateDevices();
    devices_ = cached->second;
}

std::vector<CAudioDeviceEntry> CAudioInterface::EnumerateDevices() {
    std::vector<CAudioDeviceEntry> entries(static_cast<size_t>(driver_->GetDeviceCount()));
    for (int i = 0; i < std::ssize(entries); ++i) driver_->GetDeviceInfo(entries[i], i);
    return entries;
}

std::vector<CAudioDeviceEntry> CAudioInterface::GetDevices() const {
    const CGrabSimpleMutex guard(&protectionMutex_, "GetDevices");
    return devices_;
}

// --- Opening and closing ---

OpenResult CAudioInterface::Open(const CAudioInterfaceDeviceSettings& settings) {
    const CGrabSimpleMutex guard(&protectionMutex_, "Open");
    if (std::string fault = FindSettingsFault(settings); !fault.empty()) return Refuse(std::move(fault));
    if (!driver_) return Refuse("Must create first.");
    if (driver_->IsOpen()) return Refuse("Already Running!");

    const WaveFormat format = BuildWaveFormat(settings.channels, settings.bitsPerSample, settings.sampleRate, false);
    if (settings.fifoFrames != 0) fifo_ = std::make_unique<CFifo>(format.blockAlign * settings.fifoFrames);
    if (!settings.rawMode) {
        channels_.emplace(settings.channels, settings.bufferFrames, format.GetSampleType(), settings.samples24);
    }
    const OpenResult result = driver_->Open(settings);
    statusText_ = result == kOpened ? "" : driver_->GetStatusText();
    if (result != kOpened) Close();
    return result;
}

OpenResult CAudioInterface::Refuse(std::string text) {
    statusText_ = std::move(text);
    return kOpenFailed;
}

void CAudioInterface::SignalStop() {
    const CGrabSimpleMutex guard(&protectionMutex_, "SignalStop");
    if (driver_) driver_->SignalStop();
}

void CAudioInterface::Close() {
    const CGrabSimpleMutex guard(&protectionMutex_, "Close");
    if (driver_) driver_->Close();
    fifo_.reset();
    channels_.reset();
}

bool CAudioInterface::IsOpen() const {
    const CGrabSimpleMutex guard(&protectionMutex_, "IsOpen");
    return driver_ && driver_->IsOpen();
}

bool CAudioInterface::IsRunning() const {
    const CGrabSimpleMutex guard(&protectionMutex_, "IsRunning");
    return IsOpen() && !driver_->HasFailed();
}

bool CAudioInterface::IsOpening() const {
    const CGrabSimpleMutex guard(&protectionMutex_, "IsOpening");
    return driver_ && driver_->IsOpening();
}

std::string CAudioInterface::GetStatusText() const {
    const CGrabSimpleMutex guard(&protectionMutex_, "GetStatusText");
    return statusText_;
}

// --- The device's thread ---

void CAudioInterface::InternalCallback_DataNotification(CAI_InternalDriver& driver, std::span<uint8_t> data) {
    CAudioInterface_Callback* const owner = owner_;
    if (fifo_) {
        PassFifo(driver.IsInput(), data);
        if (owner) owner->OnFifoData(*this);
    } else if (!owner) {
        std::ranges::fill(data, 0);
    } else if (!channels_) {
        driver.IsInput() ? owner->OnRawInput(*this, data) : owner->OnRawOutput(*this, data);
    } else if (driver.IsInput()) {
        channels_->ReadFrom(data);
        owner->OnInput(*this, channels_->Get(), channels_->GetFrames());
    } else {
        owner->OnOutput(*this, channels_->Get(), channels_->GetFrames());
        channels_->WriteTo(data);
    }
}

// Whole buffers or nothing.
void CAudioInterface::PassFifo(bool isInput, std::span<uint8_t> data) {
    const auto bytes = static_cast<int>(data.size());
    if (isInput && fifo_->GetFree() >= bytes) {
        fifo_->Put(data.data(), bytes);
    } else if (isInput) {
        DebugPrintf("fifo full\n");
    } else if (fifo_->GetUsed() >= bytes) {
        fifo_->Get(data.data(), bytes);
    } else {
        std::ranges::fill(data, 0);
    }
}

}  // namespace audiointerface
