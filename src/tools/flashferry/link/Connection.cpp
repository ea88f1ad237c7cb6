#include "flashferry/link/Connection.h"

#include "nfcommonlib/text/StringHelpers.h"

namespace flashferry {

CConnection::~CConnection() {
    if (hasToken_) network_.PassToken(target_.nodes);
    if (isPassingThrough_) direct_.LeavePassThru();
    if (line_.port.IsOpen()) line_.progress.LogLine(closingLogLine_);
}

CDevice& CConnection::GetDevice() {
    return target_.profile.multiMaster ? static_cast<CDevice&>(network_) : direct_;
}

bool CConnection::OpenPort(int number, Purpose purpose) {
    const Profile& profile = target_.profile;
    const platform::SerialMode& mode = profile.mode;
    portName_ = FormatString("COM%i", number);
    line_.progress.LogLine(FormatString("Attempting connection on %i at %u,%c,%i,%i...", number, mode.baud, mode.parity,
                                        mode.dataBits, mode.stopBits));
    const bool isOpen = line_.port.Open(portName_, mode) == platform::SerialOpenResult::Opened;
    line_.progress.LogAppend(isOpen ? " Port opened." : " Unable to open port!");
    if (!isOpen || (target_.usesPassThru && !GoThroughNode()) || (profile.multiMaster && !TakeToken())) return false;
    if (purpose == Purpose::Scan || Reach(GetDevice(), profile.checkRetries, true)) return true;
    closingLogLine_ = "Port closed.";
    return false;
}

// The node may still be passing through from an earlier run, and then nobody may speak without the token.
bool CConnection::GoThroughNode() {
    constexpr int kRetries = 3;
    if (target_.profile.multiMaster && !network_.WaitForToken()) return false;
    direct_.LeavePassThru();
    if (!Reach(direct_, kRetries, false)) {
        closingLogLine_ = "(Multi-master) Too many failures... Com port closed.";
        return false;
    }
    line_.progress.SetStatus("Pass-thru device found!  Entering pass-thru mode...");
    isPassingThrough_ = direct_.EnterPassThru();
    if (!isPassingThrough_) closingLogLine_ = "(Multi-master) Unable to enter pass-thru mode... Com port closed.";
    return isPassingThrough_;
}

bool CConnection::TakeToken() {
    line_.progress.SetStatus("Waiting for token on network...");
    hasToken_ = network_.WaitForToken();
    return hasToken_;
}

bool CConnection::Reach(CDevice& device, int retries, bool needsBootLoader) {
    const Profile& profile = target_.profile;
    isThereByBreak_ = false;
    if (profile.forcesReset || (target_.sendsReset && !target_.sendsWakeup)) {
        ScanWithResets(device, needsBootLoader);
    } else if (target_.sendsWakeup || profile.forcesWakeup) {
        isThereByBreak_ = !(device.CheckDevice() && device.CheckInBootstrap());
        line_.SendBreak();
    }
    return device.CheckDevice() || TryUpTo(retries, line_.progress, [&] { return device.CheckDevice(); });
}

void CConnection::ScanWithResets(CDevice& device, bool needsBootLoader) {
    constexpr int kMostResets = 100;
    line_.progress.Update([&](CProgress::State& state) { state.resetScan = "Trying " + portName_ + "..."; });
    TryUpTo(kMostResets, line_.progress, [&] {
        if (device.CheckDevice() && (!needsBootLoader || device.CheckInBootstrap())) return true;
        line_.SendBreak();
        isThereByBreak_ = true;
        return line_.isLost;
    });
    line_.progress.Update([](CProgress::State& state) { state.resetScan.clear(); });
}

std::optional<DeviceId> CConnection::ReadDeviceId() {
    constexpr int kChecks = 10, kResets = 3;
    CDevice& device = GetDevice();
    // A device that had waited in its boot loader may have no whole application to go back to.
    const bool hadWaitedThere = device.CheckInBootstrap() && !isThereByBreak_;
    device.EnterBootstrap();
    std::optional<DeviceId> id;
    if (TryUpTo(kChecks, line_.progress, [&] { return device.CheckDevice(); })) id = device.GetDeviceId();
    for (int i = 0; i < kResets && !hadWaitedThere && !device.ResetDevice(); ++i) {
    }
    return id;
}

}  // namespace flashferry
