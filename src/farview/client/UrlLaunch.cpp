#include "farview/client/UrlLaunch.h"

#include <optional>

#include "farview/base/Arguments.h"
#include "farview/base/EngineUrl.h"
#include "farview/base/StoredPassword.h"
#include "farview/base/Variant.h"
#include "farview/client/TcpTestMain.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "platform/files/FileRights.h"

namespace farview {
namespace {

using namespace nfgui;

void Refuse(const Program& program, const std::string& url) {
    constexpr size_t kMostShown = 200;
    std::string shown = "url=" + url;
    if (const auto secret = FindSecret(shown)) shown.replace(*secret, shown.rfind('@') - *secret, "****");
    const std::string caption = std::string(GetVariant().name) + " URL command line error";
    GlMessageBox("Invalid command line: " + TrimmedCopy(program.options + " " + shown.substr(0, kMostShown)),
                 caption.c_str(), kBoxError);
}

// It begins with the one that was typed for this engine last time. None when the operator gives up.
std::optional<std::string> AskForPassword(const Program& program, const EngineUrl& url) {
    const std::string file = program.GetUrlPasswordFile();
    const std::string engine = FormatString("%s:%i", url.host.c_str(), url.port ? url.port : GetVariant().defaultPort);
    std::string stored = ReadProfileString(file, engine, "pw", "");

    CGlMessageBoxParams box;
    box.caption = program.displayName;
    box.text = "Enter Password for " + engine + (url.title.empty() ? "" : "\n" + url.title);
    box.buttons = {{"OK", kResultOk}};
    box.edit = box.editPassword = true;
    box.editText = ReadStoredPassword(stored).value_or("");
    if (RunGlMessageBox(box) != kResultOk) return std::nullopt;

    const bool wasInTheClear = !stored.empty() && stored == box.editText;
    if (box.editResult == box.editText && !wasInTheClear) return box.editResult;
    if (!StorePassword(stored, box.editResult)) {
        GlMessageBox(DescribeMissingKey(), program.displayName.c_str(), kBoxError);
    } else if (platform::MakePrivateFile(file)) {
        WriteProfileString(file, engine, "pw", stored.c_str());
    }
    return box.editResult;
}

}  // namespace

int LaunchUrl(const Program& program, const std::string& url) {
    const std::optional<EngineUrl> engine = EngineUrl::Parse(url, GetVariant().name);
    if (!engine) {
        Refuse(program, url);
        return 1;
    }
    const bool isAsked = engine->password.empty() && !engine->IsThisComputer();
    const std::optional<std::string> password = isAsked ? AskForPassword(program, *engine) : engine->password;
    if (!password) return 0;
    Program linked = program;
    linked.options = engine->GetClientOptions();
    return RunClient(linked, *password);
}

}  // namespace farview
