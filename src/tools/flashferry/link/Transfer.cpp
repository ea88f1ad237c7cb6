#include "flashferry/link/Transfer.h"

#include <algorithm>
#include <functional>

#include "nfcommonlib/text/StringHelpers.h"

namespace flashferry {
namespace {

constexpr int kChecks = 16;

// The upload itself, to a device that has answered.
class TCommThread {
public:
    TCommThread(CDevice& device, const Profile& profile, CProgress& progress)
        : device_(device), profile_(profile), progress_(progress) {}

    Result Execute(const HexImage& image) {
        device_.isInBootLoader = false;
        if (const Result result = CheckIdentity(); result != Result::Done) return result;
        progress_.SetStatus("Uploading data to device...");
        for (int index = 0; const auto& [address, page] : image.pages) {
            if (const Result result = WritePage(index++, address, page.bytes); result != Result::Done) return result;
            progress_.Update([fill = page.fill](CProgress::State& state) {
                ++state.blocks;
                state.bytes += fill;
            });
        }
        // A node of a network cannot be reset, and its log line says so once.
        const int resets = profile_.multiMaster ? 1 : 11;
        const bool hasRestarted = Try(resets, &CDevice::ResetDevice);
        return Finish(Result::Done, hasRestarted ? "Upload complete."
                                                 : "Upload complete.  You may need to cycle the power to the device.");
    }

private:
    static constexpr char kNotConnected[] = "Device not connected, upload aborted!";

    bool Try(int tries, bool (CDevice::*operation)()) {
        return TryUpTo(tries, progress_, std::bind_front(operation, &device_));
    }

    Result Finish(Result result, const std::string& status) {
        if (progress_.IsCancelled()) return Result::Cancelled;
        progress_.SetStatus(status);
        return result;
    }

    Result CheckIdentity() {
        constexpr int kIdTries = 15;
        if (!Try(kChecks, &CDevice::CheckDevice)) return Finish(Result::NoDevice, kNotConnected);
        if (!profile_.requiresId) return Result::Done;
        device_.EnterBootstrap();
        std::optional<DeviceId> id;
        TryUpTo(kIdTries, progress_, [&] { return (id = device_.GetDeviceId()).has_value(); });
        if (!id) return Finish(Result::NoId, "Error reading device ID!  Upload aborted.");
        if (id == profile_.id) return Result::Done;
        return Finish(Result::WrongId, "Device ID is incorrect!  Wrong device connected!  Upload aborted.");
    }

    Result WritePage(int index, uint16_t address, std::span<const uint8_t> page) {
        constexpr int kMostWrites = 4;
        int code = 0;
        for (int writes = 0; writes < kMostWrites; ++writes) {
            if (!AwaitDevice()) return Finish(Result::DeviceLost, "Error: Device no longer connected, upload aborted!");
            device_.EnterBootstrap();
            if (!Try(kChecks, &CDevice::CheckDeviceBootstrap)) return Finish(Result::NoBootLoader, kNotConnected);
            code = device_.WriteBlock(address, page);
            if (code == 0) return Result::Done;
            progress_.SetStatus(FormatString("Writing block failed (%i), retrying...", code));
        }
        return Finish(Result::BlockFailed,
                      FormatString("Fatal error: Writing block %i failed! (error: %i)  Upload aborted.", index, code));
    }

    // For some minutes: its cable may be put back. It may then have restarted, and answer under its usual address.
    bool AwaitDevice() {
        constexpr int kMostPasses = 1001, kPassesAsBootLoader = 4;
        int passes = 0;
        return TryUpTo(kMostPasses, progress_, [&] {
            if (passes++ == kPassesAsBootLoader) device_.isInBootLoader = false;
            return device_.CheckDeviceBootstrap() || device_.CheckDevice();
        });
    }

    CDevice& device_;
    const Profile& profile_;
    CProgress& progress_;
};

// The selected port alone; else all, beginning with the one that worked last.
std::vector<int> OrderPorts(const Target& target) {
    if (target.selectedPort > 0) return {target.selectedPort};
    std::vector<int> ports = target.ports;
    std::rotate(ports.begin(), std::ranges::find(ports, target.lastPort), ports.end());
    return ports;
}

Result Connect(Target& target, CConnection::Purpose purpose, CProgress& progress,
               const std::function<Result(CConnection&)>& work) {
    for (const int port : OrderPorts(target)) {
        if (progress.IsCancelled()) return Result::Cancelled;
        CConnection connection(target, progress);
        if (!connection.OpenPort(port, purpose)) continue;
        target.lastPort = port;
        progress.SetStatus(FormatString("COM%i", port) + (target.profile.multiMaster
                                                              ? " Opened.  Network connection established..."
                                                              : " Opened... Establishing connection to device..."));
        progress.LogLine("Communications thread has started.");
        const Result result = work(connection);
        progress.LogLine("Communications thread has stopped.");
        return result;
    }
    progress.SetStatus("Device not connected or com port not functioning properly!");
    return Result::Cancelled;
}

}  // namespace

// The nodes of a network cannot be asked before one is chosen, so their profile must say what they are.
std::optional<DeviceType> DetectDevice(Target& target, CProgress& progress) {
    const Profile& profile = target.profile;
    if (profile.forcesDeviceType) return IdentifyDevice(profile.id, profile);
    if (profile.multiMaster) return {};
    for (const int port : OrderPorts(target)) {
        CConnection connection(target, progress);
        if (progress.IsCancelled() || !connection.OpenPort(port, CConnection::Purpose::Device)) continue;
        const std::optional<DeviceId> id = connection.ReadDeviceId();
        if (!id) continue;
        target.lastPort = port;
        return IdentifyDevice(*id, profile);
    }
    return {};
}

// Without a node the firmware would go to all of them.
Result Upload(Target& target, const HexImage& image, CProgress& progress) {
    if (!image.error.empty() || (target.profile.multiMaster && target.node < 0)) {
        progress.SetStatus(image.error.empty() ? "No node is selected." : image.error);
        return Result::Cancelled;
    }
    progress.Update([&](CProgress::State& state) {
        state.totalBlocks = static_cast<int>(image.pages.size());
        state.totalBytes = image.programBytes;
    });
    return Connect(target, CConnection::Purpose::Device, progress, [&](CConnection& connection) {
        return TCommThread(connection.GetDevice(), target.profile, progress).Execute(image);
    });
}

Result ScanNetwork(Target& target, CProgress& progress) {
    return Connect(target, CConnection::Purpose::Scan, progress, [&](CConnection& connection) {
        progress.SetStatus("Scanning nodes on network...");
        target.nodes = connection.GetNetwork().ScanNetwork();
        if (!target.nodes.contains(target.node)) target.node = target.nodes.empty() ? -1 : target.nodes.begin()->first;
        progress.SetStatus(FormatString("Nodes found: %zu", target.nodes.size()));
        return progress.IsCancelled() ? Result::Cancelled : Result::Done;
    });
}

}  // namespace flashferry
