#include "nfguipages/services/help/VoDivOnlineHelp.h"

#include "newframeworklib/audio/NfAudioChannel.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/vis/NfVis.h"
#include "newframeworklib/vis/meters/NfMeterData.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguipages/pages/entry/VoDivPage_Adjust.h"
#include "nfguipages/pages/navigation/Selections.h"
#include "nfguipages/pages/navigation/VoDivPage_Menu.h"
#include "nfguipages/pages/navigation/VoDivPage_SubCategories.h"
#include "nfguipages/pages/presets/PresetPage.h"

namespace nfgui {
namespace {

constexpr int kHeadingLength = 45;

// Empty ones are left out.
std::string Paragraphs(std::initializer_list<std::string> paragraphs) {
    std::string text;
    for (const std::string& paragraph : paragraphs) {
        if (!paragraph.empty()) text += (text.empty() ? "" : "\r\n\r\n") + paragraph;
    }
    return text;
}

bool Answer(COnlineHelpContent& answer, const CStringAbbr& title, std::initializer_list<std::string> paragraphs) {
    answer = {.answered = true, .title = title, .text = Paragraphs(paragraphs)};
    return true;
}

std::string Heading(std::initializer_list<CStringAbbr> titles) {
    return JoinTitles(titles).GetByLength(kHeadingLength);
}

std::string FileNameForm(const CStringAbbr& title) {
    return MakeSafeFileNameLower(title.GetIdentifier());
}

std::string DashForm(const CStringAbbr& title) {
    return "_" + MakeSafeDashNameLower(title.GetIdentifier());
}

std::string DisplayHeading(const CVoDivDispObjectPlacement& place) {
    return FormatString("Display %i: %s", place.index + 1, place.vis->title.GetLongestText().c_str());
}

}  // namespace

bool CVoDivOnlineHelp::Look(const char* titles, const std::string& id, COnlineHelpContent& answer) const {
    return Answer(answer, MakeTitle(titles), {texts_.GetHelpText(id)});
}

// --- Items and pages ---

std::string CVoDivOnlineHelp::DescribeParameter(const CNfParameter& parameter) const {
    return Paragraphs(
        {texts_.GetParameterTitle(parameter).GetByLength(kHeadingLength), texts_.GetHelpTextForParameter(parameter)});
}

bool CVoDivOnlineHelp::GetItemHelp(const CVoDivItem& item, COnlineHelpContent& answer) {
    const CNfParameter* const parameter = item.GetParameter();
    if (!parameter) return false;
    if (const auto* const page = dynamic_cast<const CVoDivPage_Adjust*>(item.GetParams().page)) {
        return GetAdjustPageHelp(*page, "", answer);
    }
    // A mere label is explained by the help of its page.
    if (parameter->dataType == nfnodata && parameter->controlType == nftext && parameter->helpId.empty()) return false;
    CStringAbbr title;
    parameter->GetTitleWithoutValue(title);
    return Answer(answer, title, {DescribeParameter(*parameter)});
}

bool CVoDivOnlineHelp::GetAdjustPageHelp(const CVoDivPage_Adjust& page, const std::string& suffix,
                                         COnlineHelpContent& answer) const {
    const CNfParameter* const parameter = page.GetAdjustedParameter();
    if (!parameter) return false;
    const std::string kind = !suffix.empty()       ? suffix
                             : page.IsThreeSpeed() ? "nfslider_tri_level"
                                                   : parameter->GetControlTypeName();
    return Answer(answer, MakeTitle("Adjustment Page"),
                  {texts_.GetHelpText("adjustment_page_" + kind), DescribeParameter(*parameter)});
}

bool CVoDivOnlineHelp::GetSubcategoryHelp(const CVoDivPage_SubCategories& page, int index,
                                          COnlineHelpContent& answer) const {
    const CSelectorItem* const entry = page.GetTitles().GetItem(index);
    if (!entry) return false;
    const CNfParameter* const first = page.GetItem(0) ? page.GetItem(0)->GetParameter() : nullptr;
    return Answer(answer, MakeTitle("Subcategory"),
                  {first ? Heading({texts_.GetParameterLocation(*first)}) : "",
                   texts_.GetHelpText("subcat_" + FileNameForm(entry->text))});
}

bool CVoDivOnlineHelp::GetPageHelp(CVoDivPage& page, const CControlNotify& query, COnlineHelpContent& answer) {
    const auto index = static_cast<int>(query.secondValue);
    const CPageLayoutItem* const control = query.sender ? query.sender->layoutItem : nullptr;
    if (const auto* const adjust = dynamic_cast<const CVoDivPage_Adjust*>(&page)) {
        return GetAdjustPageHelp(*adjust, "", answer);
    }
    if (const auto* const parts = dynamic_cast<const CVoDivPage_SubCategories*>(&page)) {
        return GetSubcategoryHelp(*parts, index, answer);
    }
    if (const auto* const menu = dynamic_cast<const CVoDivPage_Menu*>(&page)) {
        const CVoDivMenu::Level level = menu->GetMenu().level;
        const Crumb crumb = level == CVoDivMenu::Level::Instances ? Crumb::Instance
                            : level == CVoDivMenu::Level::Cores   ? Crumb::Core
                                                                  : Crumb::Page;
        return index >= 0 && GetNavigationHelp(crumb, index, answer);
    }
    if (!control || !dynamic_cast<const CPresetPage*>(&page)) return false;
    const bool isSaving = page.GetKind() == PageKind::Save || control->name == "save_preset";
    return isSaving ? Look("Save Preset", "savepreset_" + control->name, answer)
                    : Look("Load Preset", "loadpreset_" + control->name, answer);
}

// --- Navigation ---

bool CVoDivOnlineHelp::GetPlaceHelp(const CStringAbbr& instance, const CStringAbbr* core, const CStringAbbr* page,
                                    COnlineHelpContent& answer) const {
    const CStringAbbr title = JoinTitles({instance, core ? *core : CStringAbbr(), page ? *page : CStringAbbr()});
    const std::string i = DashForm(instance), c = core ? DashForm(*core) : "", p = page ? DashForm(*page) : "";
    if (page) {
        return Answer(
            answer, title,
            {Heading({title}), texts_.GetFirstHelpText({"cathelp" + i + c + p, "cathelp" + c + p, "cathelp" + p})});
    }
    return Answer(answer, title,
                  {title.GetLongestText(), core ? texts_.GetFirstHelpText({"corehelp" + i + c, "corehelp" + c})
                                                : texts_.GetFirstHelpText({"instancehelp" + i})});
}

bool CVoDivOnlineHelp::GetInstanceHelp(const CStringAbbr& instance, COnlineHelpContent& answer) {
    return GetPlaceHelp(instance, nullptr, nullptr, answer);
}

bool CVoDivOnlineHelp::GetCoreHelp(const CStringAbbr& instance, CNfCoreDescriptor& core, COnlineHelpContent& answer) {
    return GetPlaceHelp(instance, &core.title.first, nullptr, answer);
}

bool CVoDivOnlineHelp::GetCategoryHelp(const CStringAbbr& instance, CNfCoreDescriptor& core, const CStringAbbr& page,
                                       COnlineHelpContent& answer) {
    return GetPlaceHelp(instance, &core.title.first, &page, answer);
}

bool CVoDivOnlineHelp::GetNavigationHelp(Crumb level, int index, COnlineHelpContent& answer) const {
    CVoDivNavigation& navigation = host_.GetNavigation();
    const int instance = SelectedIndexOf(&navigation.GetInstanceList());
    const CSelectorItemList* const cores = navigation.GetCoreList(instance);
    const auto titleIn = [&](const CSelectorItemList* list, Crumb own) -> const CStringAbbr* {
        if (!list || own > level) return nullptr;
        const CSelectorItem* const item =
            own == level && index != kSelected ? list->GetItem(index) : list->GetSelectedItem();
        return item ? &item->text : nullptr;
    };
    const CStringAbbr* const instanceTitle = titleIn(&navigation.GetInstanceList(), Crumb::Instance);
    const CSelectorItemList* const pages = navigation.GetPageList(instance, SelectedIndexOf(cores));
    return instanceTitle &&
           GetPlaceHelp(*instanceTitle, titleIn(cores, Crumb::Core), titleIn(pages, Crumb::Page), answer);
}

bool CVoDivOnlineHelp::GetCrumbHelp(Crumb crumb, COnlineHelpContent& answer) {
    switch (crumb) {
        case Crumb::Home:
            return Look("Navigation", "simplenav_home", answer);
        case Crumb::Back:
            return Look("Navigation", "simplenav_back", answer);
        case Crumb::Forward:
            return Look("Navigation", "simplenav_forward", answer);
        case Crumb::Adjust: {
            const auto* const page = dynamic_cast<const CVoDivPage_Adjust*>(host_.GetNavigation().GetOpenPage());
            return page && GetAdjustPageHelp(*page, "crumb", answer);
        }
        default:
            return GetNavigationHelp(crumb, kSelected, answer);
    }
}

// --- The window's own controls ---

bool CVoDivOnlineHelp::GetMemoryHelp(int /*memory*/, COnlineHelpContent& answer) {
    return Look("Display Memory|Display Mem|Disp Mem", "display_memory_help", answer);
}

bool CVoDivOnlineHelp::GetDragHandleHelp(bool isUpper, COnlineHelpContent& answer) {
    return isUpper ? Look("Upper Drag Handle", "upper_drag_handle", answer)
                   : Look("Lower Drag Handle", "lower_drag_handle", answer);
}

bool CVoDivOnlineHelp::GetMenuButtonHelp(COnlineHelpContent& answer) {
    const char* const id = params_.IsAnyFrontPanel() ? "menu_button_frontpanel_help"
                           : params_.touchLayout     ? "menu_button_touch_help"
                                                     : "menu_button_help";
    return Look("Menu Button", id, answer);
}

bool CVoDivOnlineHelp::GetPrioritySelectorHelp(const CVoDivItem* shown, COnlineHelpContent& answer) {
    const bool hasCurrent = shown && GetItemHelp(*shown, answer);
    return Answer(answer, MakeTitle("Shortcuts"),
                  {texts_.GetHelpText("priority_selector_help"), hasCurrent ? "Current: " + answer.text : ""});
}

// --- Displays ---

bool CVoDivOnlineHelp::GetDisplayHelp(const CVoDivDispObject& display, COnlineHelpContent& answer) {
    const CVoDivDispObjectPlacement& place = display.GetPlacement();
    if (!place.vis) return false;
    if (display.GetKind() == eNfVis_Meters) return GetMetersHelp(display, nullptr, answer);
    const CNfAudioSet* const set = display.GetAudioSet();
    return Answer(answer, place.vis->title,
                  {DisplayHeading(place), texts_.GetHelpText(place.vis->GetHelpId()),
                   set ? "Current Patch Point:\r\n" + texts_.GetHelpTextForAudioSet(set) : ""});
}

bool CVoDivOnlineHelp::GetMetersHelp(const CVoDivDispObject& display, const CNfMeterSource* meter,
                                     COnlineHelpContent& answer) {
    const CVoDivDispObjectPlacement& place = display.GetPlacement();
    if (!place.vis) return false;
    const std::string id = place.vis->GetHelpId();
    return Answer(answer, place.vis->title,
                  {DisplayHeading(place), meter ? texts_.GetHelpText(id + "_" + meter->GetHelpName()) : "",
                   texts_.GetHelpText(id)});
}

bool CVoDivOnlineHelp::GetDisplayPageHelp(DisplayPageList list, const CSelectorItem& entry,
                                          COnlineHelpContent& answer) {
    if (list == DisplayPageList::Display) return Look("Display Window", "display_help", answer);
    if (list == DisplayPageList::Category) {
        return Look("Instrument Category|Instrument Cat|Instr Cat", "vis_cat_" + FileNameForm(entry.text), answer);
    }
    return Look("Instrument Type|Instr Type", "vis_type_" + FileNameForm(entry.text), answer);
}

bool CVoDivOnlineHelp::GetCustomDisplayHelp(const AudioSourceEntry& entry, COnlineHelpContent& answer) {
    return GetAudioSetHelperHelp(entry, answer) &&
           Answer(answer, answer.title, {texts_.GetHelpText("vis_needs_audio"), answer.text});
}

bool CVoDivOnlineHelp::GetAudioSetHelperHelp(const AudioSourceEntry& entry, COnlineHelpContent& answer) {
    const std::string name = entry.item.text.GetIdentifier(), title = entry.item.text.GetLongestText();
    const CNfAudioSet* const set = entry.set;
    switch (entry.step) {
        case AudioSourceEntry::kAudioList:
            return Answer(answer, MakeTitle("Audio List"), {title, texts_.GetAudioListHelpText(name)});
        case AudioSourceEntry::kCategory:
            return Answer(answer, MakeTitle("Patch Point Category|PP Category"),
                          {title + " Patch Points", texts_.GetPatchPointCategoryHelpText(name)});
        case AudioSourceEntry::kSet:
            return set &&
                   Answer(answer, MakeTitle("Patch Point"),
                          {Heading({set->groupTitle, set->GetTitle().first}), texts_.GetHelpTextForAudioSet(set)});
        case AudioSourceEntry::kChannel:
            return set && entry.channel &&
                   Answer(answer, MakeTitle("Patch Point Channel|PP Channel|PP Ch"),
                          {Heading({set->groupTitle, set->GetTitle().first, entry.channel->GetTitle()}),
                           texts_.GetHelpTextForAudioSetChannel(*set, *entry.channel)});
    }
    return false;
}

bool CVoDivOnlineHelp::GetAudioMonHelp(const AudioSourceEntry* entry, COnlineHelpContent& answer) {
    const bool isAnswered = entry ? GetAudioSetHelperHelp(*entry, answer)
                                  : Look("Output Device|Output Dev|Out Dev", "audiomon_device", answer);
    return isAnswered && Answer(answer, answer.title, {texts_.GetHelpText("audiomon_help"), answer.text});
}

}  // namespace nfgui
