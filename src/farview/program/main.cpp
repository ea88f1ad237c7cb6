#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "farview/RemoteAppMain.h"
#include "nfaudioout/simulated/SimulatedAudio.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfguipages/window/VoDivWindow.h"
#include "nfmenuguilib/window/NfMenuGuiWindow.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/TextCodec.h"

CORVEX_VERSION_NOTE("ProductVersion=" FARVIEW_VERSION "\0FileVersion=" FARVIEW_VERSION
                    "\0ProductName=Farview\0CompanyName=Quorvane\0FileDescription=Remote control");

namespace {

template <class Window>
std::unique_ptr<nfgui::CVoDivWindowBase> Open(const std::string& options, const nfgui::CVoDivWindowParams& params) {
    auto window = std::make_unique<Window>(options);
    return window->Create(params) != 0 ? std::move(window) : nullptr;
}

// The one place that knows which kinds of window can show a connection.
std::unique_ptr<nfgui::CVoDivWindowBase> OpenWindow(const std::string& options,
                                                    const nfgui::CVoDivWindowParams& params) {
    if (HasOption(options, "menu")) return Open<nfgui::CNfMenuGuiWindow>(options, params);
    return Open<nfgui::CVoDivWindow>(options, params);
}

// Every user of the computer can read a program's arguments, and so does its crash report.
void BlotOutSecret(char* argument) {
    const std::optional<size_t> start = farview::FindSecret(argument);
    const size_t length = std::strlen(argument);
    if (start) std::fill(argument + std::min(*start, length), argument + length, '*');
}

}  // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> given = platform::CurrentArguments();
    farview::Arguments arguments = farview::ReadArguments({given.begin() + !given.empty(), given.end()});
    std::for_each(argv + 1, argv + argc, BlotOutSecret);
    if (const char* const password = std::getenv("FARVIEW_PASSWORD"); password && arguments.password.empty()) {
        arguments.password = platform::TextFromUtf8(password);
    }

    if (platform::FileExists(kSimulatedAudioFile)) InstallSimulatedAudio();  // in the working folder

    int exitCode = -1;
    RunGuarded([&] { exitCode = farview::RemoteAppMain(arguments, OpenWindow); });
    return exitCode;
}
