// Flashferry [FILE.hex] [PROFILE.ini]; data/flashferry/Flashferry.ini says more.

#include <algorithm>
#include <memory>

#include "desktop/sdl/SdlDesktop.h"
#include "flashferry/windows/MainForm.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/messages/GuiSession.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"

namespace {

using namespace flashferry;

constexpr int kBadArgument = 1, kNoProfile = 2;

int Say(int exitCode, const std::string& text) {
    platform::WriteStandardOutput(text + "\n");
    return exitCode;
}

// For scripts and remote shells.
int UploadWithoutWindows(const Request& request) {
    Target target = MakeTarget(request.profilePath);
    CProgress progress;
    const std::optional<DeviceType> device = DetectDevice(target, progress);
    const HexImage image = device ? LoadHexFile(request.hexPath, *device) : HexImage{.error = "No device connected!"};
    const Result result = Upload(target, image, progress);
    return Say(static_cast<int>(result), progress.Get().status);
}

int Run(const Request& request) {
    std::string error;
    const std::unique_ptr<platform::CDesktop> desktop = platform::OpenDesktop(error);
    if (!desktop)
        return request.hexPath.empty() ? Say(static_cast<int>(Result::Cancelled), error)
                                       : UploadWithoutWindows(request);
    const nfgui::CGuiSession session(*desktop);
    nfgui::ApplyGuiOptions("");
    return static_cast<int>(TMainForm(request).Run());
}

}  // namespace

int main() {
    Request request{.programPath = platform::ProgramPath()};
    const std::vector<std::string> arguments = platform::CurrentArguments();
    for (size_t i = 1; i < std::min<size_t>(arguments.size(), 3); ++i) {
        const std::string path = TrimmedCopy(arguments[i]), extension = ToLowerString(GetExtensionPart(path, 1));
        if (extension != "hex" && extension != "ini") return Say(kBadArgument, "Flashferry [FILE.hex] [PROFILE.ini]");
        (extension == "hex" ? request.hexPath : request.profilePath) = path;
    }
    if (arguments.size() == 1) return Run(request);

    std::string& profile = request.profilePath;
    if (profile.empty()) profile = request.GetDefaultProfile();
    if (!platform::FileExists(profile)) profile = request.GetProfileFolder() + profile;
    return platform::FileExists(profile) ? Run(request) : Say(kNoProfile, "The profile was not found.");
}
