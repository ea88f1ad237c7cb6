#pragma once

#include <vector>

#include "flashferry/link/Network.h"

namespace flashferry {

// Where the device is to be looked for and how, as the profile and the operator have it.
struct Target {
    Profile profile;
    std::vector<int> ports;
    int selectedPort = 0;  // 0: any
    int lastPort = 0;      // that worked
    bool sendsWakeup = false, sendsReset = false;

    // Of a network.
    Nodes nodes;
    int node = -1;
    bool usesPassThru = false;
};

// One port, and all that it takes until the device behind it listens. Its end leaves the network as it was.
class CConnection {
public:
    enum class Purpose { Device, Scan };

    CConnection(const Target& target, CProgress& progress) : target_(target), line_(progress) {}
    ~CConnection();

    [[nodiscard]] bool OpenPort(int number, Purpose purpose);  // once
    std::optional<DeviceId> ReadDeviceId();                    // in its boot loader, from which it comes back

    CDevice& GetDevice();
    CNetwork& GetNetwork() { return network_; }

private:
    bool GoThroughNode();
    bool TakeToken();
    bool Reach(CDevice& device, int retries, bool needsBootLoader);
    void ScanWithResets(CDevice& device, bool needsBootLoader);

    const Target& target_;
    std::string portName_;
    const char* closingLogLine_ = "Com port closed.";
    CLine line_;
    CDirectDevice direct_{line_, target_.profile};
    CNetwork network_{line_, target_.node};
    bool hasToken_ = false, isPassingThrough_ = false;
    bool isThereByBreak_ = false;  // our break has sent the device into its boot loader
};

// True as soon as one of so many tries succeeds. None is made after the operator has cancelled.
template <class Try>
bool TryUpTo(int tries, const CProgress& progress, Try attempt) {
    for (int i = 0; i < tries && !progress.IsCancelled(); ++i) {
        if (attempt()) return true;
    }
    return false;
}

}  // namespace flashferry
