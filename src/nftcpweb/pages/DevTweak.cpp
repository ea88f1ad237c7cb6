#include "nftcpweb/pages/DevTweak.h"

#include <cstdlib>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "platform/system/Installation.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr char kSection[] = "devtweak";

std::string GetOwnPath() {
    const std::string path = GetModulePathWithSuffix("_devtweak", ".ini");
    return platform::IsInstalled() ? GetFileNamePart(path) : path;
}

}  // namespace

CDevTweak& CDevTweak::GetInstance() {
    static CDevTweak instance(GetOwnPath());
    return instance;
}

std::string CDevTweak::GetText(const std::string& name, const std::string& defaultText) {
    const std::scoped_lock lock(lock_);
    const auto [value, isNew] = values_.try_emplace(name);
    if (isNew) value->second = ReadProfileText(path_, kSection, name).value_or(defaultText);
    return value->second;
}

int CDevTweak::GetInt(const std::string& name, int defaultValue) {
    return std::atoi(GetText(name, std::to_string(defaultValue)).c_str());
}

float CDevTweak::GetReal(const std::string& name, float defaultValue) {
    return std::strtof(GetText(name, std::to_string(defaultValue)).c_str(), nullptr);
}

int CDevTweak::GetCount() {
    const std::scoped_lock lock(lock_);
    return static_cast<int>(values_.size());
}

bool CDevTweak::Set(const std::string& name, const std::string& text) {
    {
        const std::scoped_lock lock(lock_);
        if (!values_.contains(name)) return false;
        values_[name] = text;
    }
    WriteProfileString(path_, kSection, name, text.c_str());
    DebugPrintf("DevTweak %s updated to %s\n", name.c_str(), text.c_str());
    return true;
}

bool CDevTweak::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (!EqualNoCase(request.path, "/devtweak")) return false;
    std::string& page = request.body;
    const std::string query = request.query.value_or(""), address = request.hostPrefix + "/devtweak";
    request.front->AppendPageHeader(page, "DevTweak");
    page += HtmlText(request.front->GetProductName()) + "<br>";
    if (const size_t equals = query.find('='); equals != query.npos && request.MayChange()) {
        const std::string name = platform::TextFromOutside(UrlDecode(query.substr(0, equals)));
        std::string text = platform::TextFromOutside(UrlDecode(query.substr(equals + 1)));
        CutAtLineEnd(text);
        if (!Set(name, text)) page += "<p>" + HtmlText(name) + " NOT FOUND</p>";
    }
    page += "<p>" + HtmlLinkTo(address, "Reload") + "</p>";
    const std::scoped_lock lock(lock_);
    for (const auto& [name, text] : values_) {
        page +=
            "<p>" + HtmlLinkTo(address + "?" + UrlEncode(name) + "=" + UrlEncode(text), name + ": " + text) + "</p>";
    }
    request.front->AppendPageFooter(page);
    return true;
}
