#include "bassstreaming/block/StreamPresets.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/net/MaskLogins.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace bassstreaming {
namespace {

std::string KeyOf(int index) {
    return FormatString("preset%i", index);
}

// A station's name comes from its server, and must not be able to add a task to the record.
std::string Quoted(std::string value) {
    std::erase(value, '"');
    return '"' + value + '"';
}

}  // namespace

void CStreamPresets::Load(const StreamInputConfig& config) {
    if (config.presetCount == 0 || !config.presetContainer) return;
    section_ = config.presetContainer->FindOrAddSection(("strm_recv_presets" + config.keySuffix).c_str());
    for (int i = 0; i < config.presetCount; ++i) ShowTitle(i);
}

std::string CStreamPresets::GetRecord(int index) const {
    return section_ ? CVirtualPreset_item::GetValueText(section_->FindItem(KeyOf(index).c_str())) : "";
}

void CStreamPresets::ShowTitle(int index) const {
    const std::string record = GetRecord(index), title = GetOptionString(record, "title");
    CStringAbbr shown;
    shown.Add(EscapeForTitle(title.empty() ? MaskLogins(GetOptionString(record, "url")) : title));
    parameters_.presets[index]->SetTitle(nullptr, shown);
}

void CStreamPresets::Store(int index, const std::string& stationName) {
    parameters_.presetAssign->SetValue(nullptr, 0);
    if (!section_) return;
    const std::string name = TextOf(parameters_.presetName), urls = TextOf(parameters_.urls);
    const std::string task = TextOf(parameters_.playTask);
    const std::string record = "title=" + Quoted(name.empty() ? stationName : name) + " url=" + Quoted(urls) +
                               " task=" + Quoted(task) + (name.empty() ? "" : " custom_title");
    CVirtualPreset_item::SetValue(section_->FindOrAddItem(KeyOf(index).c_str()),
                                  urls.empty() && task.empty() ? "" : record);
    ShowTitle(index);
}

std::string CStreamPresets::Recall(int index) {
    const std::string record = GetRecord(index), urls = GetOptionString(record, "url");
    const std::string task = parameters_.playTask ? GetOptionString(record, "task") : "";
    parameters_.presetName->SetValueText(nullptr,
                                         HasOption(record, "custom_title") ? GetOptionString(record, "title") : "");
    parameters_.urls->SetValueText(nullptr, urls);
    if (parameters_.playTask) parameters_.playTask->SetValueText(nullptr, task);
    if (!parameters_.IsStandbyMode()) parameters_.mode->SetValue(nullptr, urls.empty() ? kModeOff : kModeOn);
    return task;
}

}  // namespace bassstreaming
