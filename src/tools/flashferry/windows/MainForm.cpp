#include "flashferry/windows/MainForm.h"

#include <algorithm>
#include <utility>

#include "desktop/Desktop.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/messages/GuiSession.h"
#include "platform/files/File.h"

namespace flashferry {
namespace {

using namespace nfgui;
using Kind = CForm::Kind;

constexpr CForm::Item kItems[] = {
    {0, Kind::Edit, "file", "Hex File:  ", 4},
    {0, Kind::Button, "browse", "Browse"},
    {1, Kind::Text, "status_label", "Status:"},
    {1, Kind::Text, "status", "No hex file loaded.", 4},
    {2, Kind::Text, "size_label", "File Size:", 2},
    {2, Kind::Text, "size", "No file loaded!", 3},
    {2, Kind::Text, "unit_label", "Unit Type:", 2},
    {2, Kind::Text, "unit", "Not checked yet.", 3},
    {3, Kind::Text, "lines_label", "Lines:", 2},
    {3, Kind::Text, "lines", "No file loaded!", 3},
    {3, Kind::Text, "chip_label", "Chip:", 2},
    {3, Kind::Text, "chip", "N/A", 3},
    {4, Kind::Text, "program_label", "Program Size:"},
    {4, Kind::Text, "program", "No file loaded!", 4},
    {5, Kind::Text, "profile_label", "Profile:"},
    {5, Kind::Choice, "profile", "", 2},
    {5, Kind::Button, "edit_ini", "Edit INI"},
    {5, Kind::Button, "new_ini", "New INI"},
    {5, Kind::Space, "profile_space", "", 2},
    {6, Kind::Text, "port_label", "Port:"},
    {6, Kind::Choice, "port", "Auto", 2},
    {6, Kind::Check, "pass_thru", "Use pass-thru", 2},
    {6, Kind::Space, "port_space", "", 2},
    {7, Kind::Text, "node_label", "Node:"},
    {7, Kind::Choice, "node", "None", 2},
    {7, Kind::Button, "scan", "Scan Network", 2},
    {8, Kind::Check, "wakeup", "Send wake-up"},
    {8, Kind::Check, "reset", "Send Reset"},
    {8, Kind::Check, "log", "Show Log"},
    {9, Kind::Button, "read", "Read Hex File"},
    {9, Kind::Button, "upload", "Program Chip"},
    {9, Kind::Button, "exit", "Exit"},
};

constexpr char kTitle[] = "Programmer v2.02", kDefaultProfileName[] = "Default INI", kError[] = "Error!";
constexpr char kSettingsKey[] = "SOFTWARE\\Kelverin\\Flashferry", kFilesKey[] = "SOFTWARE\\Kelverin\\Flashferry\\hex";
constexpr auto kUser = platform::RegistryRoot::CurrentUser;

std::string FolderOf(const std::string& path) {
    return path.substr(0, path.rfind('/') + 1);
}

}  // namespace

std::string Request::GetDefaultProfile() const {
    return programPath + ".ini";
}

std::string Request::GetProfileFolder() const {
    return FolderOf(programPath) + "INI/";
}

Target MakeTarget(const std::string& profilePath) {
    const Profile profile = LoadProfile(profilePath);
    return {.profile = profile,
            .ports = platform::ListSerialPorts(),
            .selectedPort = profile.port,
            .usesPassThru = profile.passThru};
}

TMainForm::TMainForm(Request request) : CForm(kItems), request_(std::move(request)) {}

Result TMainForm::Run() {
    if (!Open(kTitle, 760, nullptr)) return Result::Cancelled;
    SetEnabled("upload", false);
    profilePath_ = request_.profilePath;
    if (IsInteractive()) {
        ReadRegistry();
        ListProfiles();
    }
    LoadProfile(profilePath_.empty() ? request_.GetDefaultProfile() : profilePath_);
    if (!request_.hexPath.empty()) {
        SetText("file", request_.hexPath);
        return ProgramChip();
    }
    Desktop().RunUntil([this] { return !IsCreated(); });
    if (IsInteractive()) SaveRegistry();
    return Result::Done;
}

// --- Profiles and settings ---

void TMainForm::ReadRegistry() {
    CRegistryHandler::ReadDwordAt(kUser, kSettingsKey, "LastComport", target_.lastPort);
    CRegistryHandler::ReadStringAt(kUser, kSettingsKey, "LastDir", lastFolder_);
    CRegistryHandler::ReadStringAt(kUser, kSettingsKey, "LastIni", profilePath_);
}

void TMainForm::SaveRegistry() const {
    CRegistryHandler key;
    if (!key.OpenKey(nullptr, kSettingsKey)) return;
    key.WriteDword("LastComport", target_.lastPort);
    key.WriteString("LastDir", lastFolder_);
    key.WriteString("LastIni", profilePath_);
}

// The last one is chosen again if it is still there.
void TMainForm::ListProfiles() {
    const std::string last = GetFileNamePart(std::exchange(profilePath_, ""));
    if (!platform::FolderExists(request_.GetProfileFolder())) return;
    profiles_ = {request_.GetDefaultProfile()};
    std::vector<Choice> choices{{kDefaultProfileName, 0}};
    int selected = 0;
    for (const platform::FileInfo& file : platform::ListFolder(request_.GetProfileFolder())) {
        if (file.isFolder || FindNoCase(file.name, ".ini") < 0) continue;
        choices.push_back({file.name, static_cast<int>(profiles_.size())});
        profiles_.push_back(request_.GetProfileFolder() + file.name);
        if (EqualNoCase(file.name, last)) selected = choices.back().value;
    }
    profilePath_ = profiles_[selected];
    ShowChoices("profile", choices, selected);
}

std::string TMainForm::GetProfileName() {
    return profilePath_ == request_.GetDefaultProfile() ? kDefaultProfileName : GetFileNamePart(profilePath_);
}

void TMainForm::LoadProfile(const std::string& path) {
    profilePath_ = path;
    const Target before = std::exchange(target_, MakeTarget(path));
    const Profile& profile = target_.profile;
    target_.lastPort = before.lastPort;
    target_.sendsWakeup = before.sendsWakeup && profile.showsWakeup;
    target_.sendsReset = before.sendsReset && profile.showsReset;
    if (profile.multiMaster) {
        target_.nodes = before.nodes;
        target_.node = before.node;
    }
    const bool offersPorts = profile.multiMaster || profile.showsPorts;
    if (offersPorts && std::ranges::count(target_.ports, target_.lastPort) > 0) target_.selectedPort = target_.lastPort;
    ShowControls();

    std::string lastFile;
    CRegistryHandler::ReadStringAt(kUser, kFilesKey, GetProfileName(), lastFile);
    if (request_.hexPath.empty() && profile.loadsLastFile && platform::FileExists(lastFile)) {
        TakeFile(lastFile);
    } else if (IsCreated() && !Get("file").GetTextString().empty()) {
        ReadHexFile();
    }
}

// --- Controls ---

void TMainForm::ShowControls() {
    if (!IsCreated()) return;
    const Profile& profile = target_.profile;
    SetTitle(CStringAbbr() = TrimmedCopy(profile.caption + " " + kTitle));
    std::vector<Choice> ports, nodes;
    if (!profile.multiMaster) ports.push_back({"Auto", 0});
    for (const int port : target_.ports) ports.push_back({FormatString("COM%i", port), port});
    for (const auto& [number, node] : target_.nodes)
        nodes.push_back({std::to_string(number) + " - " + node.name, number});
    ShowChoices("port", ports, target_.selectedPort);
    ShowChoices("node", nodes, target_.node);
    SetEnabled("node", !nodes.empty());

    const bool offersProfiles = profile.showsProfiles && !profiles_.empty();
    const bool offersPorts = profile.multiMaster || profile.showsPorts;
    const std::pair<const char*, bool> shown[] = {{"file", request_.hexPath.empty()},
                                                  {"browse", request_.hexPath.empty()},
                                                  {"profile_label", offersProfiles},
                                                  {"profile", offersProfiles},
                                                  {"profile_space", offersProfiles && !profile.showsEditButtons},
                                                  {"edit_ini", profile.showsEditButtons},
                                                  {"new_ini", profile.showsEditButtons},
                                                  {"port_label", offersPorts},
                                                  {"port", offersPorts},
                                                  {"port_space", offersPorts && !profile.multiMaster},
                                                  {"node_label", profile.multiMaster},
                                                  {"node", profile.multiMaster},
                                                  {"scan", profile.multiMaster},
                                                  {"pass_thru", profile.multiMaster},
                                                  {"wakeup", profile.showsWakeup},
                                                  {"reset", profile.showsReset}};
    for (const auto& [name, isShown] : shown) SetHidden(name, !isShown);
    Rearrange();
    ShowChecks();
}

void TMainForm::ShowChoices(const char* name, const std::vector<Choice>& choices, int selected) {
    CDropList& list = *Get(name).GetDropList();
    CDropListItemList& entries = list.GetEntries();
    entries.DeleteAllItems();
    for (const Choice& choice : choices) {
        entries.AddItem({.text = CStringAbbr() = choice.text, .value = choice.value});
        if (choice.value == selected) entries.SelectIndex(entries.GetCount() - 1);
    }
    list.UpdateSelection(true);
}

void TMainForm::ShowChecks() {
    if (!IsCreated()) return;
    const std::pair<const char*, bool> checks[] = {{"wakeup", target_.sendsWakeup},
                                                   {"reset", target_.sendsReset},
                                                   {"pass_thru", target_.usesPassThru},
                                                   {"log", log_.IsCreated()}};
    for (const auto& [name, isOn] : checks) {
        Get(name).GetPushButton()->SetToggleState(isOn);
        Get(name).Redraw(true);
    }
}

// Nothing may change the target while a job reads it on its own thread.
bool TMainForm::OnItemNotify(const CPageLayoutItemNotify& from) {
    const std::string name = from.item.name;
    const NotifyKind kind = from.notify.kind;
    if (kind == CN_TEXTCHANGED) SetEnabled("upload", !imagePath_.empty() && from.item.GetTextString() == imagePath_);
    if (isBusy_) return false;
    if (kind == CN_SELECTED && from.item.GetDropList()) OnChoice(name);
    if (kind == CN_CLICKED && from.item.GetPushButton()) OnClick(name);
    if (kind == CN_EDITKEY) OnClick("read");
    return false;
}

void TMainForm::OnClick(const std::string& name) {
    if (name == "browse") return Browse();
    if (name == "read") return (void)ReadHexFile();
    if (name == "upload") return (void)ProgramChip();
    if (name == "scan") return ScanNetwork();
    if (name == "exit") return GetPhysicalWindow().PostDestroy();
    if (name == "log") log_.IsCreated() ? log_.Destroy() : log_.Show(GetPhysicalWindow());
    if (name == "pass_thru") target_.usesPassThru = !target_.usesPassThru;
    if (name == "wakeup" || name == "reset") {
        target_.sendsWakeup = name == "wakeup" && !target_.sendsWakeup;
        target_.sendsReset = name == "reset" && !target_.sendsReset;
    }
    ShowChecks();
}

void TMainForm::OnChoice(const std::string& name) {
    const int value = Get(name.c_str()).GetDropList()->GetCurrentValue(0);
    if (name == "port") target_.selectedPort = value;
    if (name == "node") target_.node = value;
    if (name == "profile") GetPhysicalWindow().PostTask([this, value] { LoadProfile(profiles_[value]); });
}

// --- Work ---

void TMainForm::Browse() {
    const std::string path = CFilePicker{.title = "Choose Hex File",
                                         .initialPath = lastFolder_,
                                         .filter = "Hex File (*.hex);*.hex",
                                         .owner = &GetPhysicalWindow()}
                                 .Pick();
    if (!path.empty()) TakeFile(path);
}

void TMainForm::TakeFile(const std::string& path) {
    lastFolder_ = FolderOf(path);
    SetText("file", path);
    ReadHexFile();
}

// The device comes first, since the file is cut into its pages.
bool TMainForm::ReadHexFile() {
    if (!IsCreated()) return false;
    const std::string path = Get("file").GetTextString();
    const std::optional<DeviceType> device = DetectDevice();
    image_ = device ? LoadHexFile(path, *device) : HexImage{.error = "Could not open COM port!"};
    const bool isLoaded = image_.error.empty();
    imagePath_ = isLoaded ? path : "";
    SetText("unit", device ? device->unitName : "No device connected!");
    SetText("chip",
            !device ? "N/A"
                    : TrimmedCopy((device->makerName == "Unknown" ? "" : device->makerName) + " " + device->chipName));
    SetText("status", isLoaded ? "Hex file loaded and ready." : image_.error);
    SetText("size", image_.fileBytes > 0 ? FormatByteCount(image_.fileBytes) : kError);
    SetText("lines", image_.fileBytes > 0 ? std::to_string(image_.lineCount) : kError);
    SetText("program", isLoaded ? FormatByteCount(image_.programBytes) : kError);
    SetEnabled("upload", isLoaded);
    return isLoaded;
}

std::optional<DeviceType> TMainForm::DetectDevice() {
    const CMouseBlock block(GetPhysicalWindow());
    std::optional<DeviceType> device;
    const auto job = [&](CProgress& progress) {
        device = flashferry::DetectDevice(target_, progress);
        return Result::Done;
    };
    SetText("status", "Looking for the device...");
    isBusy_ = true;
    RunJob(job, GetPhysicalWindow(), log_, [this](const CProgress::State&) { return IsCreated(); });
    isBusy_ = false;
    return device;
}

// The file is read again: it may have been built anew meanwhile.
Result TMainForm::ProgramChip() {
    log_.Clear();
    if (!ReadHexFile() || !IsCreated()) return Result::Cancelled;
    if (CRegistryHandler files; request_.hexPath.empty() && files.OpenKey(nullptr, kFilesKey)) {
        files.WriteString(GetProfileName(), imagePath_);
    }
    const auto job = [this](CProgress& progress) { return Upload(target_, image_, progress); };
    isBusy_ = true;
    const Result result =
        TStatusForm().Run("Programming Device...", job, GetPhysicalWindow(), log_, request_.hexPath.empty());
    isBusy_ = false;
    return result;
}

void TMainForm::ScanNetwork() {
    const auto job = [this](CProgress& progress) { return flashferry::ScanNetwork(target_, progress); };
    isBusy_ = true;
    TStatusForm().Run("Scanning Network...", job, GetPhysicalWindow(), log_, true);
    isBusy_ = false;
    ShowControls();
}

}  // namespace flashferry
