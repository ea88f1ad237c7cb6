#include "nfguipages/window/tree/WindowParameters.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVisList.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {
namespace {

constexpr const char* kGuiVersion = GUI_VERSION;  // of the top CMakeLists.txt

// A title is a format, so what comes from outside must not bring one.
CStringAbbr Escaped(CStringAbbr text) {
    text.SearchReplace("%", "%%");
    return text;
}

CStringAbbr Joined(const char* labels, const CStringAbbr& value, const char* separator) {
    return CStringAbbr::StringAbbrCat(MakeTitle(labels), &value, separator);
}

std::unique_ptr<CNfParameter> MakeText(const char* key, const CStringAbbr& text, const char* labels) {
    auto parameter = CNfParameter::Create(nullptr);
    parameter->key = key;
    parameter->controlType = nftext;
    parameter->title = Escaped(text);
    parameter->title.second = MakeTitle(labels);
    parameter->Finalize();
    return parameter;
}

CStringAbbr GetVersionText() {
    CStringAbbr text = MakeTitle("GUI Version: |GUI Ver: |GUI: |GV ");
    text.AppendToAll(kGuiVersion);
    return text;
}

CStringAbbr GetUserName(const std::vector<CStringAbbr>& users, int level) {
    if (level == 0) return MakeTitle("Administrator|Admin|Adm");
    return level > 0 && level <= std::ssize(users) ? users[level - 1] : MakeTitle("Unknown");
}

}  // namespace

std::unique_ptr<CNfParameter> MakeGuiVersionText() {
    return MakeText("gui_version", GetVersionText(), "GUI Version|GUI Ver");
}

std::unique_ptr<CNfParameter> MakeCurrentUserText(const CNfProductInfo& product, int accessLevel) {
    constexpr const char* kLabels = "Current User|Cur User|Cur Usr";
    return MakeText("current_user", Joined(kLabels, GetUserName(product.userNames, accessLevel), ": "), kLabels);
}

CWindowParameters::CWindowParameters(CWindowContext& context)
    : context_(context),
      guiVersion_(MakeGuiVersionText()),
      guiInfo_(MakeText("gui_info", {}, "Location")),
      currentUser_(MakeCurrentUserText(context.GetProduct(), context.params.accessLevel)),
      location_(context.GetTree().FindParameterByName(kLocationKey)),
      watch_([this](CNfParameter&, int) { UpdateLocationText(visListNumber_); }) {
    watch_.Watch(location_);
}

CWindowParameters::~CWindowParameters() = default;

CNfParameter* CWindowParameters::GetLocationText() {
    return location_ || context_.GetTree().GetVisListCount() > 1 ? guiInfo_.get() : nullptr;
}

std::string CWindowParameters::GetPlace() const {
    const bool isShown = location_ && !HasOption(location_->GetOptionText(), "no_display");
    return isShown ? location_->GetValueText() : "";
}

void CWindowParameters::UpdateLocationText(int visListNumber) {
    visListNumber_ = visListNumber;
    const CNfVisList* const list = context_.GetTree().GetVisList(visListNumber);
    CStringAbbr text = list ? list->GetTitle().SingleLineOnly() : CStringAbbr();

    if (const std::string place = GetPlace(); !place.empty()) {
        CStringAbbr location;
        for (const char* const label : {"Location: ", "Loc: ", ""}) location.Add(label + place);
        text = text.IsEmpty() ? location : CStringAbbr::StringAbbrCat(text, &location, "\n");
    }
    guiInfo_->SetTitle(nullptr, Escaped(text));
}

}  // namespace nfgui
