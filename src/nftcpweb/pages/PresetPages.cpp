#include "nftcpweb/pages/PresetPages.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr char kPath[] = "/preset_manager";
constexpr int kLargestUploadBytes = 131072;

struct UploadResult {
    std::string text;  // not escaped
    bool isStored = false;
};

std::string FileNameOf(const CNfPresetManager& manager, const CNfPresetEntry& preset) {
    return preset.fileName + "." + manager.extension;
}

void Refuse(CNfHttpRequest& request, int status, const std::string& text) {
    request.status = status;
    request.body = text;
}

// Only what the manager lists: the name from outside never becomes a path.
bool SendPreset(CNfHttpRequest& request, CNfPresetManager& manager, const std::string& fileName) {
    const std::vector<CNfPresetEntry> presets = manager.GetEntries();
    const auto preset = std::ranges::find_if(
        presets, [&](const CNfPresetEntry& entry) { return EqualNoCase(FileNameOf(manager, entry), fileName); });
    if (preset == presets.end() || !manager.IsFileManager()) return false;
    if (preset->isProtected || preset->accessDenied) {
        Refuse(request, 403, "Can't download encrypted preset");
        return true;
    }
    const std::string ownName = FileNameOf(manager, *preset);
    const auto text =
        platform::ReadWholeFile(static_cast<CNfPresetFileManager&>(manager).GetFiles().GetFolder() + ownName);
    // The address of a stream may hold a login.
    if (text && text->find('@') != std::string::npos &&
        request.front->GetLogins(*request.connection) == WebLogins::Masked &&
        !request.front->AdmitToPasswords(*request.connection)) {
        request.answered = true;
        return true;
    }
    request.body = text.value_or("");
    request.contentType = "text/plain";
    request.extraHeaders = "Content-disposition: attachment; filename=\"" + MakeSafeFileName(ownName) + "\"\r\n";
    return text.has_value();
}

UploadResult Store(CNfPresetFileManager& manager, const std::string& fileName, std::string data) {
    const std::string start = "Error uploading " + fileName;
    if (!EqualNoCase(GetExtensionPart(fileName, 1), manager.extension)) {
        return {start + ": Not ." + ToUpperString(manager.extension) + " extension"};
    }
    TrimRight(data, "\r\n");
    CVirtualPreset_file file;
    file.ConstructEmpty();
    if (!file.LoadFromMemory(data.data(), static_cast<int>(data.size()))) return {start + ": Malformed file?"};
    const char* const section = manager.sectionName.c_str();
    if (!file.HasSection(section)) return {start + " - no " + section + " section"};
    const std::string name = CVirtualPreset_item::GetValueText(file.FindItem(section, "presetname"));
    if (name.empty()) return {start + " - presetname missing"};
    bool isNew = false;
    switch (manager.StoreUploadedPreset(file, name, false, isNew)) {
        case CNfPresetFileManager::Stored:
            return {manager.title.GetLongestText() + " preset " + name + " successfully uploaded (" +
                        (isNew ? "new)" : "updated)"),
                    true};
        case CNfPresetFileManager::AccessDenied:
            return {"Unable to decrypt preset " + name + ". " + kNfPresetDenied};
        case CNfPresetFileManager::IsFactory:
            return {"Can't overwrite factory preset " + name};
        default:
            return {"Unknown error uploading preset"};
    }
}

UploadResult Upload(CNfHttpRequest& request, CNfPresetManager& manager) {
    if (!manager.IsFileManager()) return {"Error uploading: " + manager.GetName() + " is not a file manager"};
    std::vector<CNfHttpFormItem> items;
    const CNfHttpFormResult form = CNfHttp::ReadRequestFormData(request, kLargestUploadBytes, items);
    if (!form.error.empty()) return {"Error uploading file: " + form.error};
    const auto item = std::ranges::find(items, "uploaded_file", &CNfHttpFormItem::fieldName);
    if (item == items.end()) return {"Error uploading: No file chunk"};
    if (item->fileName.empty()) return {"Error uploading: No file received"};
    return Store(static_cast<CNfPresetFileManager&>(manager), platform::TextFromOutside(item->fileName), item->data);
}

std::string BuildForm(const CNfHttpRequest& request, const CNfPresetManager& manager, const char* query) {
    return CNfHttp::BuildUploadForm(CPresetPages::GetPath(manager) + query, request.hostPrefix,
                                    "Upload Preset: ", "Upload Preset File");
}

std::string DeleteButton(const CNfPresetEntry& preset) {
    return "<form method=\"post\" action=\"?delete=" + UrlName(preset.name) +
           "\"><input type=\"submit\" value=\"Delete\"></form>";
}

void ShowUploadPage(CNfHttpRequest& request, const std::string& markup) {
    request.front->AppendPageHeader(request.body, "Preset Upload");
    request.body += markup;
    request.front->AppendPageFooter(request.body);
}

}  // namespace

std::string CPresetPages::GetPath(const CNfPresetManager& manager) {
    return kPath + ("/" + UrlEncode(manager.GetName()));
}

bool CPresetPages::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = "Preset Manager";
    path = kPath;
    return true;
}

bool CPresetPages::NfHttp_HandleRequest(CNfHttpRequest& request) {
    const std::optional<std::string> rest = PathBelow(request.path, kPath);
    if (!rest) return false;
    const std::vector<std::string> parts = SplitString(platform::TextFromOutside(*rest), '/');
    if (parts.empty()) {
        ShowIndex(request);
        return true;
    }
    CNfPresetManager* const manager = tree_.GetPresetManagers().FindByName(parts[0].c_str());
    if (!manager) {
        Refuse(request, 404, "Preset Manager \"" + parts[0] + "\" Does Not Exist");
    } else if (parts.size() > 1 && EqualNoCase(parts[1], "files")) {
        return parts.size() > 2 && SendPreset(request, *manager, parts[2]);
    } else {
        ServePresetManager(request, *manager);
    }
    return true;
}

void CPresetPages::ShowIndex(CNfHttpRequest& request) const {
    std::string& page = request.body;
    const CNfPresetManagerList& managers = tree_.GetPresetManagers();
    request.front->AppendPageHeader(page, "Preset Manager");
    page += managers.GetCount() > 0 ? "Preset Managers:<br><br>" : "This product doesn't use presets!";
    for (int i = 0; const CNfPresetManager* const manager = managers.GetItem(i); ++i) {
        if (manager->GetCores().empty()) continue;
        page += HtmlLinkTo(request.hostPrefix + GetPath(*manager), manager->title.GetLongestText()) + "<br>";
    }
    request.front->AppendPageFooter(page);
}

void CPresetPages::ServePresetManager(CNfHttpRequest& request, CNfPresetManager& manager) const {
    constexpr std::string_view kDelete = "delete=";
    const std::string query = platform::TextFromOutside(UrlDecode(request.query.value_or("")));
    const bool deletes = EqualNoCase(query.substr(0, kDelete.size()), kDelete);
    const bool isSimple = EqualNoCase(query, "simple_upload_preset");
    const bool uploads = EqualNoCase(request.method, "POST") && (isSimple || EqualNoCase(query, "upload_preset"));
    if ((deletes || uploads) && !request.MayChange()) {
        return Refuse(request, 403, "Changes are not accepted from pages of other sites");
    }
    if (!deletes && !uploads && request.connection->GetRequest().contentLength > 0) {
        return Refuse(request, 400, "Not changed: the address says what to do, as \"?delete=NAME\" does");
    }
    request.extraHeaders = kNoForeignFrame;
    if (EqualNoCase(query, "simple_upload_form")) {
        return ShowUploadPage(request,
                              BuildForm(request, manager, "?simple_upload_preset") +
                                  "This simple preset uploader will return HTTP error 400 if the upload fails.<BR>");
    }
    std::string notice;
    if (deletes) {
        const std::string name = query.substr(kDelete.size());
        if (!EqualNoCase(request.method, "POST")) {  // nothing brings it back
            request.answered = true;
            return request.front->AskForPost(*request.connection, GetPath(manager), "Preset: " + name, "Delete");
        }
        notice = "<b>Preset \"" + HtmlText(name) +
                 (manager.DeletePreset(name, false) ? "\" deleted</b><br>" : "\" not found, couldn't delete</b><br>");
    } else if (uploads) {
        const UploadResult result = Upload(request, manager);
        notice = HtmlText(result.text) + "<br>";
        if (isSimple)
            return result.isStored ? ShowUploadPage(request, notice) : Refuse(request, 400, result.text + "\n");
        if (!result.isStored) notice = "<font color=\"red\">" + notice + "</font>";
    }
    ShowManager(request, manager, notice);
}

void CPresetPages::ShowManager(CNfHttpRequest& request, const CNfPresetManager& manager,
                               const std::string& notice) const {
    std::string& page = request.body;
    const std::string &prefix = request.hostPrefix, address = prefix + GetPath(manager);
    request.front->AppendPageHeader(page, "Preset Manager");
    page += "<h3>Preset Manager: " + HtmlText(manager.title.GetLongestText()) + "</h3>Applies to:<br>";
    for (const CNfCoreDescriptor* const core : manager.GetCores()) {
        if (!core->presetName) continue;
        const std::string place =
            TitleOr(tree_.GetInstanceTitle(core->presetName->instance), "") + " - " + TitleOr(&core->title, "");
        page += HtmlLinkTo(prefix + "/parameter" + UrlPath(core->presetName->GetLookupName()), place) + "<br>";
    }
    page += "<br>" + notice;
    request.front->AppendTableStart(page);
    for (const CNfPresetEntry& preset : GetSortedPresets(&manager)) {
        const std::string file = address + "/files/" + UrlName(FileNameOf(manager, preset));
        page +=
            MarkupRow({HtmlText(preset.name), KindCell(preset), preset.isProtected ? "" : HtmlLinkTo(file, "Download"),
                       preset.isFactory ? "" : DeleteButton(preset)});
    }
    page += "</table><br>" + BuildForm(request, manager, "?upload_preset");
    page += HtmlLinkTo(address + "?simple_upload_form", "Simple Upload Form") + "<br><br>";
    page += HtmlLinkTo(prefix + kPath, "Preset Manager") + "<br>" + HtmlLinkTo(prefix + "/", "Main Menu") + "<br>";
    request.front->AppendPageFooter(page);
}
