#include "aoip/daemons/gpior/GpioDevices.h"

#include <algorithm>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

void Subscribe(CTextLink& link, int port) {
    link.Send(FormatString("ADD GPI %d\n", port));
}

}  // namespace

void CGpioDevices::OnNewSource(const GpioSource& before, const GpioSource& now) {
    const auto find = [this](Endpoint address) { return std::ranges::find(devices_, address, &Device::address); };
    if (const auto left = find(before.device);
        left != devices_.end() && ports_.ListFollowedPorts(before.device).empty()) {
        Report(*left, "closed");
        devices_.erase(left);
    }
    if (now.kind != GpioSource::kDevice) return;
    const auto known = find(now.device);
    Device& device = known != devices_.end() ? *known : devices_.emplace_back(now.device, wake_);
    if (!device.link.IsOpen()) return Connect(device);
    if (device.link.IsConnected()) Subscribe(device.link, now.devicePort);
}

void CGpioDevices::Run() {
    const bool isAnyLost = std::ranges::any_of(devices_, [](const Device& device) { return !device.link.IsOpen(); });
    const bool retries = isAnyLost && retries_.Take();
    for (Device& device : devices_) {
        if (device.link.IsOpen()) {
            Serve(device);
        } else if (retries) {
            Connect(device);
        }
    }
}

void CGpioDevices::Connect(Device& device) {
    device.lines.Clear();
    device.link.Connect(device.address);
    Report(device, device.link.IsOpen() ? "connect pending" : FormatString("connect error %d", device.link.GetError()));
}

void CGpioDevices::Serve(Device& device) {
    if (device.link.FinishConnecting()) {
        Report(device, "connected");
        for (const int port : ports_.ListFollowedPorts(device.address)) Subscribe(device.link, port);
    }
    device.lines.Append(device.link.Receive());
    while (const std::optional<std::string> line = device.lines.TakeLine()) ports_.OnDeviceLine(device.address, *line);
    if (device.lines.IsOverlong()) device.link.Close();
    if (!device.link.IsOpen()) Report(device, device.lines.IsOverlong() ? "failed (message too long)" : "dropped");
}

void CGpioDevices::Report(const Device& device, const std::string& what) {
    console_.Print("%p gpio-sxr %s:%d %s\n", static_cast<const void*>(&device),
                   FormatIpAddress(device.address.ip).c_str(), device.address.port, what.c_str());
}

}  // namespace aoip
