// Glimmerout [port=COM6] [invert] [affinity] [console]       mirrors the screen's top left corner until it is ended
// Glimmerout stop                                            ends the one that runs
// Glimmerout savedefaults[=VERSION] [png=FILE] [port=COM6]   stores the module's boot screen

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "desktop/Screen.h"
#include "glimmerout/BootState.h"
#include "glimmerout/CrystalFontz.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/system/MessageWindow.h"
#include "platform/system/Process.h"
#include "platform/system/ServiceLink.h"
#include "platform/text/Console.h"

namespace {

using namespace glimmerout;

constexpr char kTitle[] = "Glimmerout";
constexpr uint32_t kEndSession = 22, kSystemCommand = 274;
constexpr int32_t kCloseCommand = 0xF060;

int Fail(const std::string& text) {
    platform::WriteStandardError(text + "\n");
    return 1;
}

std::string GetPortName(const std::string& options) {
    const std::string name = GetOptionString(options, "port");
    return name.empty() ? CLcdLink::Setup().portName : name;
}

int StoreBootScreen(const std::string& options) {
    constexpr uint32_t kReadingTimeMs = 5000;
    const std::string path = GetOptionString(options, "png");
    const std::string png = path.empty() ? std::string(GetBootScreenPng()) : platform::ReadWholeFile(path).value_or("");
    const std::optional<Bytes> picture = ReadPicture(png, HasOption(options, "invert"));
    if (!picture) return Fail(path + " is no PNG picture.");

    CLcdLink link({.portName = GetPortName(options)});
    const bool isStored = SaveDefaults(link, *picture, static_cast<uint32_t>(GetOptionInt(options, "savedefaults", 0)));
    link.Close();
    if (HasOption(options, "console")) {
        DebugPrintf("Terminating... Waiting 5 seconds.");
        platform::SleepMs(kReadingTimeMs);
    }
    return isStored ? 0 : Fail("The LCD module at " + GetPortName(options) + " has not taken the boot screen.");
}

// Its window is not on the screen, where it would only cover the front panel.
int Mirror(const std::string& options) {
    constexpr uint32_t kServeMs = 250;
    static std::atomic<bool> isEnding{false};
    static platform::CEvent wake;
    platform::WatchStopRequests(isEnding, wake);
    platform::CMessageWindow window;
    const auto onMessage = [](const platform::WindowMessage& message) {
        const bool isClose = message.message == kSystemCommand && message.wParam == kCloseCommand;
        if (isClose || message.message == kEndSession) isEnding = true;
        return 0;
    };
    if (!window.Create(kTitle, onMessage)) return Fail("Glimmerout cannot make its message window.");

    auto capture = [screen = std::make_shared<platform::CScreenCapture>(),
                    invert = HasOption(options, "invert")]() -> std::optional<Bytes> {
        const std::optional<platform::Image> corner = screen->CaptureCorner({kLcdWidth, kLcdHeight});
        return corner ? std::optional(ToGrey(corner->pixels, invert)) : std::nullopt;
    };
    const CCrystalFontz module({.portName = GetPortName(options),
                                .capture = std::move(capture),
                                .affinityMask = HasOption(options, "affinity") ? 1U : 0U});
    while (!isEnding) platform::ServeWindowMessages(kServeMs);
    return 0;
}

}  // namespace

int main() {
    const std::string options = StripFirstOption(JoinCommandLine(platform::CurrentArguments()));
    if (HasOption(options, "console")) CreateDebugConsole(kTitle, 100, 100);
    const platform::WindowHandle running = platform::FindWindowByTitle(kTitle);
    if (HasOption(options, "stop")) {
        if (running != 0) platform::PostWindowMessage(running, {kSystemCommand, kCloseCommand});
        return 0;
    }
    if (HasOption(options, "savedefaults")) {
        return running != 0 ? Fail("Glimmerout is running and holds the port.") : StoreBootScreen(options);
    }
    return running != 0 ? 0 : Mirror(options);
}
