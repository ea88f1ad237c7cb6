#include "nfgpio/tasks/TaskPage.h"

#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/tasks/NfTaskMgr.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"
#include "platform/system/Secrets.h"
#include "platform/text/TextCodec.h"

namespace nfgpio {
namespace {

constexpr char kTitle[] = "Task Scripts";
constexpr char kExample[] = "[Task]\n; Lines like this one are comments.\nstep1=log It has run\n";
constexpr char kLanguage[] =
    "<p>Steps are numbered from 1 without a gap, at most 200. A faulty one ends the script.</p><pre>"
    "set NAME VALUE        sets a parameter: set /CVX/rds/rds_ps NEWS\n"
    "trigger NAME [TEXT]   presses a button\n"
    "preset CONTEXT NAME   loads a preset: preset proc Talk\n"
    "wait MS               at most 60000; other scripts wait meanwhile\n"
    "task NAME             runs another script, at most 4 deep\n"
    "log TEXT              writes a line into the log \"Event\"</pre>\n";
constexpr uint32_t kShortRunMs = 200;

std::string MakeToken() {
    uint8_t bytes[16];
    platform::RandomBytes(bytes);
    return BytesToHex(bytes, false);
}

std::string HiddenField(const char* name, const std::string& value) {
    return FormatString("<input type=\"hidden\" name=\"%s\" value=\"%s\">", name, HtmlText(value).c_str());
}

std::string Button(const char* action, const char* attributes = "") {
    return FormatString("<input type=\"submit\" name=\"action\" value=\"%s\"%s> ", action, attributes);
}

}  // namespace

CTaskPage::CTaskPage(CNfTaskMgr& tasks, std::string path)
    : tasks_(tasks), path_(std::move(path)), token_(MakeToken()) {}

bool CTaskPage::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = kTitle;
    path = path_;
    return true;
}

bool CTaskPage::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (!EqualNoCase(request.path, path_)) return false;
    Form form;
    std::string message;
    if (request.method == "POST") {
        form = ReadForm(request);
        if (form.token != token_ || !request.MayChange()) {
            request.status = 403;
            request.body = "This form is out of date or too large. Open the page again.";
            return true;
        }
        message = Obey(form);
    }
    std::string& page = request.body;
    request.extraHeaders = kNoForeignFrame;
    request.front->AppendPageHeader(page, kTitle);
    page += FormatString("<p>%s - %s</p>\n", kTitle, HtmlLinkTo(path_, "Reload").c_str());
    if (!message.empty()) page += "<p><b>" + HtmlText(message) + "</b></p>\n";
    AppendList(*request.front, page);
    AppendEditor(form, page);
    request.front->AppendPageFooter(page);
    return true;
}

CTaskPage::Form CTaskPage::ReadForm(CNfHttpRequest& request) const {
    constexpr int kLongestEscape = 9, kOtherFieldsBytes = 1024;  // a character may travel as three bytes of UTF-8
    CNfHttp::FormPairs pairs;
    CNfHttp::ReadUrlEncodedForm(request, kLongestEscape * tasks_.GetStore().GetMaxBytes() + kOtherFieldsBytes, pairs);
    Form form;
    for (const auto& [name, value] : pairs) {
        if (name == "token") form.token = value;
        if (name == "action") form.action = value;
        if (name == "name") form.name = TrimmedCopy(value);
        if (name == "script") form.script = value;
    }
    return form;
}

std::string CTaskPage::Obey(Form& form) {
    CTaskStore& store = tasks_.GetStore();
    std::string message;
    if (form.action == "Store") {
        message = Store(form);
    } else if (form.action == "Edit") {
        form.script = store.Read(form.name).value_or("");
    } else if (form.action == "Run") {
        message = Run(std::exchange(form.name, ""));
    } else if (form.action == "Delete") {
        message = store.Delete(std::exchange(form.name, "")) ? "Deleted" : "Error: not deleted";
    }
    tasks_.RefreshList();
    return message;
}

// Queued, since a script may wait for minutes. Most are done before the list shows their outcome.
std::string CTaskPage::Run(const std::string& name) {
    std::string result;
    if (!tasks_.DoTaskByName(name.c_str(), result, true)) return "Error: " + result;
    platform::SleepMs(kShortRunMs);
    return result;
}

std::string CTaskPage::Store(const Form& form) {
    CTaskStore& store = tasks_.GetStore();
    if (!CTaskStore::IsValidName(form.name)) return "Error: a name has up to 64 letters, digits, blanks, _ and -";
    const std::string utf8 = platform::Utf8FromText(form.script);
    if (std::ssize(utf8) > store.GetMaxBytes()) return "Error: the script is too long";
    return store.Write(form.name, utf8) ? "Stored" : "Error: the file cannot be written";
}

std::string CTaskPage::BeginForm() const {
    return "<form method=\"post\" accept-charset=\"utf-8\" action=\"" + HtmlText(path_) + "\">" +
           HiddenField("token", token_);
}

void CTaskPage::AppendList(const CNfHttp& front, std::string& page) const {
    const std::vector<std::string> names = tasks_.GetStore().GetNames();
    if (names.empty()) {
        page += "<p>There are no scripts yet.</p>\n";
        return;
    }
    front.AppendTableStart(page);
    page += MarkupRow({"<b>Name</b>", "", "<b>Last run</b>"});
    for (const std::string& name : names) {
        const std::string buttons = BeginForm() + HiddenField("name", name) + Button("Run") + Button("Edit") +
                                    Button("Delete", " onclick=\"return confirm('Delete this script?')\"") + "</form>";
        page += MarkupRow({HtmlText(name), buttons, HtmlText(tasks_.GetLastRun(name))});
    }
    page += "</table>\n";
}

void CTaskPage::AppendEditor(const Form& form, std::string& page) const {
    page += "<hr>" + BeginForm();
    page += "<p>Name <input name=\"name\" size=\"40\" maxlength=\"64\" value=\"" + HtmlText(form.name) + "\"> ";
    page += Button("Store") + "</p><textarea name=\"script\" rows=\"16\" cols=\"90\">\n";
    page += HtmlText(form.script.empty() ? kExample : form.script) + "</textarea></form>\n" + kLanguage;
}

}  // namespace nfgpio
