#include "farview/client/ClientOptions.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "farview/base/Variant.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/Monitors.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"

namespace farview {
namespace {

using namespace nfgui;

constexpr Size kFirstSize = {1280, 800};  // at 96 dpi
constexpr Size kPanelSize = {640, 480};
constexpr Size kLeastDisplay = {320, 200};

void PlaceOnPanel(std::string_view options, CVoDivWindowParams& params) {
    params.rect = {GetOptionInt(options, "PosX", 0), GetOptionInt(options, "PosY", 0),
                   GetOptionInt(options, "SizeX", kPanelSize.width), GetOptionInt(options, "SizeY", kPanelSize.height)};
    for (const char* name : {"PosX", "PosY", "SizeX", "SizeY"}) params.isRectGiven |= HasOption(options, name);
    params.frontPanelMonitor = GetOptionInt(options, "fp", 1) - 1;
}

}  // namespace

bool IsFrontPanel(std::string_view options) {
    return HasOption(options, "fp") || HasOption(options, "fp424");
}

CNfTcpConnectInfo ReadConnectInfo(std::string_view options, const std::string& password) {
    CNfTcpConnectInfo info;
    if (const std::string host = GetOptionString(options, "host"); !host.empty()) info.host = host;
    info.port = GetOptionInt(options, "port", GetVariant().defaultPort);
    info.listen = HasOption(options, "listen");
    info.password = password;
    info.compatibilityTest = HasOption(options, "compatibility_test_0x00000200");
    info.forcedBandwidth = GetOptionInt(options, "force_bw", 0);
    info.idlePriority = HasOption(options, "idle");
    info.frontPanel = IsFrontPanel(options) || HasOption(options, "fake_fp");
    info.statisticsVisible = !info.frontPanel;
    if (IsFrontPanel(options)) {
        info.audioCodecWish = kNfTcpNicam;
        info.roundTripClock = false;
        // Others have to measure, since a tunnel ends at this address too.
        if (info.host == kNfTcpLocalHost && info.forcedBandwidth == 0) info.forcedBandwidth = INT_MAX;
    }
    if (HasOption(options, "nicam")) info.audioCodecWish = kNfTcpNicam;
    if (HasOption(options, "vorbis")) info.audioCodecWish = kNfTcpVorbis;
    info.audioEnabled = !HasOption(options, "noaudio");
    return info;
}

std::optional<int> ReadRetrySeconds(std::string_view options) {
    if (!HasOption(options, "retry")) return 0;
    const int seconds = GetOptionInt(options, "retry", 0);
    return seconds > 0 ? std::optional(seconds) : std::nullopt;
}

std::optional<platform::DisplayMode> ReadDisplayMode(std::string_view options) {
    const std::vector<std::string> values = SplitCommaList(GetOptionString(options, "resolution"));
    const auto value = [&](size_t index, int otherwise) {
        return index < values.size() ? std::atoi(values[index].c_str()) : otherwise;
    };
    const platform::DisplayMode mode = {{value(0, 0), value(1, 0)}, value(2, 32), value(3, 60)};
    if (mode.size.width < kLeastDisplay.width || mode.size.height < kLeastDisplay.height) return std::nullopt;
    return mode;
}

CVoDivWindowParams ReadWindowParams(std::string_view options) {
    const auto has = [options](const char* name) { return HasOption(options, name); };
    CVoDivWindowParams params;
    params.title = GetVariant().name;
    params.frontPanel = IsFrontPanel(options);
    params.fakeFrontPanel = has("fake_fp");
    params.rect = GetCentredRect({CDPI::Scaled(kFirstSize.width), CDPI::Scaled(kFirstSize.height)});
    if (params.frontPanel) PlaceOnPanel(options, params);

    params.touchLayout = params.IsAnyFrontPanel() || has("touch") || has("touchsim") || has("preso");
    params.presentation = has("preso") && !params.fakeFrontPanel;
    params.touchSimulation = params.fakeFrontPanel || (has("touchsim") && !has("preso"));
    params.remoteDesktop = has("vm");

    params.askBeforeReconnect = ReadRetrySeconds(options) && !params.IsAnyFrontPanel() && !has("no_reconnect");
    params.startUnlocked = has("no_lock_on_startup");
    params.noTaskbarButton = has("no_taskbar_button");
    params.slowSplitMoves = has("idle");
    params.writeMenuTree = has("menutree");
    params.stress = has("stress");
    params.stressPeriodMs = GetOptionInt(options, "stress", params.stressPeriodMs);
    return params;
}

}  // namespace farview
