#include "nfguipages/window/files/GuiFiles.h"

#include <algorithm>
#include <array>

#include "newframeworklib/holdings/NfFileTransfer.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfMenuTree.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/tree/CombinedTree.h"
#include "nftcp/client/NfTcpClient.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/files/KnownFolders.h"
#include "platform/system/DesktopEntries.h"
#include "platform/threads/Clock.h"

namespace nfgui {
namespace {

constexpr uint64_t kLargestFileKb = 256 << 10;  // where the request sets no limit

// One part of a path, which leads nowhere else and hides nothing.
std::string MakePathPart(std::string_view name) {
    std::string part = MakeSafeFileName(name);
    TrimLeft(part, ". ");
    return part.empty() ? "file" : part;
}

// No viewer runs anything that stands in one of these.
bool IsPlainDocument(const std::string& name) {
    constexpr std::array kExtensions = {"txt", "log", "csv", "png", "wav", "flac"};
    const std::string extension = GetExtensionPart(name, 1);
    return std::ranges::any_of(kExtensions, [&](const char* plain) { return EqualNoCase(extension, plain); });
}

std::string FindUnusedPath(const std::string& folder, const std::string& name) {
    std::string path = folder + name;
    for (int number = 2; platform::GetFileInfo(path); ++number) path = folder + std::to_string(number) + " " + name;
    return path;
}

// The tree's own word will not do: to a front panel every engine counts as local.
bool IsOnThisComputer(const CNfTcpClient& engine) {
    const std::string& host = engine.GetConnectInfo().host;
    return host == kNfTcpLocalHost || EqualNoCase(host, "localhost");
}

void OpenDocument(const std::string& path) {
    if (!platform::OpenDocument(path)) DebugPrintLine("Nothing opens %s", path.c_str());
}

std::string PickTransferFile(CFilePicker::Mode mode, const CNfFileTransferDescriptor& request, const std::string& name,
                             CPhysicalWindow* owner) {
    std::string filter;
    for (const std::string& pattern : request.filters) filter += (filter.empty() ? "" : "|") + pattern;
    return CFilePicker{.mode = mode,
                       .title = request.title.first.Get(0),
                       .defaultExtension = MakeSafeFileName(request.extension),  // joins the path unseen
                       .initialPath = name,
                       .filter = filter,
                       .owner = owner}
        .Pick();
}

}  // namespace

std::string CGuiFiles::GetPrivateFolder() const {
    const std::string& home = context_.params.homeFolder;
    const std::string folder = (home.empty() ? platform::UserDataFolder() : home) + "/received/";
    return platform::MakeFolders(folder) ? folder : "";
}

// The window may be closed during any dialog, so these two work on copies and leave their members alone afterwards.
bool CGuiFiles::OnFileToSend(const CNfFileTransferDescriptor& request, CNfFileTransferJob& job) {
    const Watched window(&context_.GetPhysicalWindow());
    const bool isBinary = request.binary != 0;
    const uint64_t limit = (request.kb > 0 ? request.kb : kLargestFileKb) * 1024;
    const std::string path = PickTransferFile(CFilePicker::Mode::Open, request, "", window);
    if (path.empty()) return false;

    std::optional<std::string> content = platform::ReadWholeFile(path, limit);
    if (!content) {
        const std::optional<platform::FileInfo> info = platform::GetFileInfo(path);
        const std::string reason = info && info->size > limit ? "File too large" : "Error reading file";
        GlMessageBox(reason + " \"" + path + "\"", "Unable to send file", kBoxOk | kBoxError, window);
        return false;
    }
    if (!isBinary) SearchReplace(*content, "\r\n", "\n");
    job.fileName = GetFileNamePart(path);
    job.data.assign(content->begin(), content->end());
    return true;
}

void CGuiFiles::OnFileReceived(const CNfFileTransferDescriptor& request, const CNfFileTransferJob& job) {
    const Watched window(&context_.GetPhysicalWindow());
    const std::string name = MakePathPart(GetFileNamePart(job.fileName));
    std::string content(job.data.begin(), job.data.end());
    if (!request.binary) content = AddCarriageReturns(content);

    const std::string openIn = job.action == "open" && IsPlainDocument(name) ? GetPrivateFolder() : "";
    const std::string question = "Open \"" + name + "\"?";
    if (!openIn.empty() && GlMessageBox(question, "File received", kBoxYesNo, window) != kResultYes) return;
    const std::string path = openIn.empty() ? PickTransferFile(CFilePicker::Mode::Save, request, name, window)
                                            : FindUnusedPath(openIn, name);
    if (path.empty()) return;

    if ((!openIn.empty() && !platform::MakePrivateFile(path)) || !platform::WriteWholeFile(path, content)) {
        GlMessageBox("Error writing file \"" + path + "\"", "Unable to save file", kBoxOk | kBoxError, window);
        return;
    }
    DebugPrintf("Written file (%zu bytes):\n%s\n", content.size(), path.c_str());
    if (!openIn.empty()) OpenDocument(path);
}

void CGuiFiles::KeepLocalPresetCopy(CNfCoreDescriptor& core, const std::string& presetName) const {
    const CVoDivWindowParams& params = context_.params;
    if (!core.HasPresets() || !core.manager || params.IsAnyFrontPanel() || params.localCopiesFolder.empty()) return;

    const platform::SystemTime now = platform::LocalTimeNow();
    const std::string folder = params.localCopiesFolder +
                               FormatString("/%04i-%02i-%02i - ", now.year, now.month, now.day) +
                               MakePathPart(context_.GetProduct().hostName) + "/" + MakePathPart(core.GetName()) + "/";
    const std::string path = folder + MakePathPart(presetName) + ".amx";
    std::string error;
    if (!platform::MakeFolders(folder) || !core.WritePresetFile(path.c_str(), error)) {
        DebugPrintLine("No local copy in %s: %s", path.c_str(), error.c_str());
    }
}

void CGuiFiles::ExportGuiSettings(std::string folder) const {
    CVirtualPreset_file& settings = *context_.params.settings;
    if (settings.GetPath().empty()) return;
    const Watched window(&context_.window);
    context_.GetPhysicalWindow().SaveWindowState();  // the owner may have been told not to save
    context_.TellOwner(VoDivWindowEvent::Type::SaveSettings);
    if (!IsOnThisComputer(*context_.params.client)) {
        folder = CFilePicker{.mode = CFilePicker::Mode::Folder,
                             .title = "Folder for the GUI settings",
                             .owner = &context_.GetPhysicalWindow()}
                     .Pick();
    }
    if (!window || !window->IsCreated() || folder.empty()) return;
    const std::string path = folder + "/" + settings.GetFileName();
    if (!platform::MakeFolders(folder) || !settings.SaveCopy(path.c_str()))
        DebugPrintLine("Cannot write %s", path.c_str());
}

void CGuiFiles::OpenMenuTree() const {
    const std::string folder = GetPrivateFolder();
    const platform::SystemTime now = platform::LocalTimeNow();
    const std::string path = folder + MakePathPart(context_.GetProduct().productName.Get(0)) +
                             FormatString(" menu tree %04i-%02i-%02i_%02i%02i%02i.csv", now.year, now.month, now.day,
                                          now.hour, now.minute, now.second);
    CCombinedTree tree(context_.GetTree(), context_.localTree);
    if (!folder.empty() && platform::WriteWholeFile(path, AddCarriageReturns(BuildMenuTreeCsv(tree)))) {
        OpenDocument(path);
    }
}

}  // namespace nfgui
