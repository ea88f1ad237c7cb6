#include "aoip/sxrp/SxGPIO.h"

#include <algorithm>
#include <utility>

namespace aoip {

bool CSxGPIObit::Set(bool value, int durationMs, platform::TickMs now) {
    isPulsing_ = durationMs > 0;
    isFresh_ = true;
    dueTick_ = now + durationMs;
    restoreValue_ = !value;
    const bool isFirst = !std::exchange(contact_.isTold, true);
    return std::exchange(contact_.level, value) != value || isFirst;
}

void CSxGPIObit::SetHasDevice(bool hasDevice) {
    contact_.hasDevice = hasDevice;
    if (!contact_.isTold) contact_.level = hasDevice;
}

bool CSxGPIObit::Expire(platform::TickMs now) {
    if (std::exchange(isFresh_, false) || !isPulsing_ || static_cast<int32_t>(now - dueTick_) < 0) return false;
    contact_.level = restoreValue_;
    isPulsing_ = false;
    return true;
}

void CSxGPIO::Init(int networkToEnginePorts, int engineToNetworkPorts, CSxGPIO_Callback* callback) {
    const std::lock_guard lock(mutex_);
    bits_[false].resize(networkToEnginePorts * kPinsPerPort);
    bits_[true].resize(engineToNetworkPorts * kPinsPerPort);
    callback_ = callback;
    timer_.SetName("CSxGPIO::timer");
    isRunning_ = true;
    SetPace(false);
}

void CSxGPIO::Stop() {
    {
        const std::lock_guard lock(mutex_);
        isRunning_ = false;
    }
    timer_.Stop();
}

// With the lock held. There is seldom anything to do, and then it is urgent.
void CSxGPIO::SetPace(bool isBusy) {
    constexpr int kBusyMs = 10, kRestMs = 1000;
    const int intervalMs = isBusy ? kBusyMs : kRestMs;
    if (isRunning_ && timer_.GetInterval() != intervalMs) timer_.Start(this, intervalMs);
}

bool CSxGPIO::GetBit(int index, bool engineToNetwork) const {
    return index >= 0 && (GetPortBits(index / kPinsPerPort, engineToNetwork) >> index % kPinsPerPort & 1) != 0;
}

uint8_t CSxGPIO::GetPortBits(int port, bool engineToNetwork) const {
    if (port < 0 || port >= CountPorts(engineToNetwork)) return 0;
    const std::lock_guard lock(mutex_);
    uint8_t mask = 0;
    for (int pin = 0; pin < kPinsPerPort; ++pin)
        mask |= bits_[engineToNetwork][port * kPinsPerPort + pin].Get().level << pin;
    return mask;
}

bool CSxGPIO::SetBit(int index, bool engineToNetwork, bool value, int durationMs) {
    const std::lock_guard lock(mutex_);
    std::vector<CSxGPIObit>& bits = bits_[engineToNetwork];
    if (index < 0 || index >= std::ssize(bits)) return false;
    const bool isNews = bits[index].Set(value, durationMs, platform::TickCount());
    hasChanged_ |= isNews;
    SetPace(true);
    return isNews;
}

SxContact CSxGPIO::GetContact(int index) const {
    const std::lock_guard lock(mutex_);
    return index >= 0 && index < std::ssize(bits_[false]) ? bits_[false][index].Get() : SxContact{};
}

void CSxGPIO::SetHasDevice(int port, bool hasDevice) {
    const std::lock_guard lock(mutex_);
    for (int i = port * kPinsPerPort; i < std::min<int>((port + 1) * kPinsPerPort, std::ssize(bits_[false])); ++i)
        bits_[false][i].SetHasDevice(hasDevice);
}

int CSxGPIO::CountPorts(bool engineToNetwork) const {
    const std::lock_guard lock(mutex_);
    return static_cast<int>(bits_[engineToNetwork].size()) / kPinsPerPort;
}

void CSxGPIO::OnTimer(CUtilityTimer* /*timer*/) {
    {
        const std::lock_guard lock(mutex_);
        for (CSxGPIObit& bit : bits_[false]) hasChanged_ |= bit.Expire(platform::TickCount());
        SetPace(std::ranges::any_of(bits_[false], &CSxGPIObit::IsPulsing));
        if (!std::exchange(hasChanged_, false)) return;
    }
    if (callback_) callback_->OnSxGpioChanged(*this);
}

}  // namespace aoip
