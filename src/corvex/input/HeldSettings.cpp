#include "corvex/input/HeldSettings.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <utility>

#include "corvex/input/InputSources.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr char kTimeKey[] = "input_silence_time", kBackupKey[] = "input_source_backup";

// The fall-back. The switch of the music is not among it: CCorvexInternalPlayback minds it itself, since it is the
// engine that has switched it on.
struct HeldRow {
    const char* key;
    const char* off;  // the value that puts nothing on the air; null: presets and scripts may always change it
    // The choice that makes its source the programme, of which presets and scripts may say what they like.
    const char* choice = nullptr;
    const char* programme = nullptr;
};
constexpr HeldRow kHeldRows[] = {
    {kTimeKey, "0"},                                           // "Silence Switch-over"
    {"input_auto_internal", "0"},                              // "Play When Input Silent"
    {kBackupKey, "6"},                                         // "Backup Input"
    {"mpx_in1_source", "0", "input_source", "4"},              // what feeds "MPX Input 1"
    {"mpx_in2_source", "0", "input_source", "5"},              // likewise
    {"strm_recv_enable_s2", "0", "strm_recv_enable_s2", "1"},  // "Mode"
    {"strm_recv_url_s2", "", "strm_recv_enable_s2", "1"},      // "URLs"
    {"pb_folder", "", "pb_automatic", "0"},                    // "Folder"; music that is not a stand-in
    // The primary stream is always the programme, but the settings of an older version may have something that waits.
    {"strm_recv_enable", nullptr},
    {"strm_recv_url", nullptr},
};
static_assert(kInputOff == 6 && kMpxInput1 == 4 && kMpxInput2 == 5);

constexpr int kLongestText = 32768;  // two lists of addresses, each letter as three

// One list of addresses before another, each of them once.
std::string JoinAddresses(const std::string& first, const std::string& second) {
    std::string all = first;
    const std::vector<std::string> known = SplitString(first, ' ');
    for (const std::string& address : SplitString(second, ' ')) {
        if (std::ranges::count(known, address) == 0) all += " " + address;
    }
    return all;
}

}  // namespace

void CHeldSettings::Declare(CNfBuilder& tree) {
    for (const HeldRow& row : kHeldRows) {
        CNfParameter* const parameter = tree.FindParameterInCurrentCore(row.key);
        if (!parameter) continue;  // without music there is no page for it
        const CNfParameter* const choice = row.choice ? tree.FindParameterInCurrentCore(row.choice) : nullptr;
        settings_[row.key] = {parameter, choice, row.programme, row.off};
        if (row.off) parameter->SetPresetGate(this);
    }
    auto text = NfMakeParameter({.key = "input_preset_waits",
                                 .control = nfedit,
                                 .type = nfstring,
                                 .set = NfFlag::xPreset | NfFlag::NoModified | NfFlag::WebHidden | NfFlag::Volatile,
                                 .clear = NfFlag::Visible,
                                 .maxText = kLongestText});
    text->userMask = 0;
    NfMarkSecret(*text, NfSecret::Word);  // addresses may hold a login
    waiting_ = tree.AddParameter(std::move(text));
}

// --- What waits ---

// Somebody may have edited the file: what is no setting of the table is passed over.
CHeldSettings::Values CHeldSettings::GetValues() const {
    Values values;
    std::istringstream entries(waiting_->GetValueText());
    for (std::string entry; entries >> entry;) {
        const size_t equals = std::min(entry.find('='), entry.size() - 1);
        const std::string key = UrlDecode(entry.substr(0, equals));
        if (settings_.contains(key)) values[key] = UrlDecode(entry.substr(equals + 1));
    }
    return values;
}

void CHeldSettings::Replace(const std::string& key, const std::optional<std::string>& value) {
    const CGrabSimpleMutex guard(&lock_, "Replace");
    Values values = GetValues();
    values.erase(key);
    if (value) values[key] = *value;
    std::string text;
    for (const auto& [itsKey, itsValue] : values) {
        text += (text.empty() ? "" : " ") + UrlEncode(itsKey) + "=" + UrlEncode(itsValue);
    }
    waiting_->SetValueText(nullptr, text);
}

// --- Presets, scripts and web addresses ---

bool CHeldSettings::Setting::IsOfProgramme() const {
    return choice ? choice->GetValueText() == programme : !off;
}

bool CHeldSettings::MustWait(const CNfParameter& parameter, const std::string& value) const {
    const Setting& setting = settings_.at(parameter.key);
    const std::string inUse = parameter.GetValueText();
    const bool makesProgramme = setting.choice == &parameter && value == setting.programme;
    return value != inUse && inUse != setting.off && !makesProgramme && !setting.IsOfProgramme() && isRescue_();
}

void CHeldSettings::Hear(CNfParameter& parameter, const std::string& value, bool mustWait) {
    Replace(parameter.key, mustWait ? std::optional(value) : std::nullopt);
}

std::optional<std::string> CHeldSettings::GetWaitingOrder(const CNfParameter& parameter) const {
    const Values values = GetValues();
    const auto kept = values.find(parameter.key);
    return kept == values.end() ? std::nullopt : std::optional(kept->second);
}

// --- The programme is back ---

// Another source is better than none, but what is in use may only be late: another input has to sound first.
bool CHeldSettings::Helps(const std::string& key, const std::string& value) const {
    return key == kBackupKey ? isInputHeard_(std::atoi(value.c_str()))
                             : key != kTimeKey && value != settings_.at(key).off;
}

bool CHeldSettings::OnSecond(Air air) {
    {
        const CGrabSimpleMutex guard(&lock_, "OnSecond");  // the last word counts, also one that comes just now
        for (const auto& [key, value] : GetValues()) {
            const Setting& setting = settings_.at(key);
            CNfParameter& parameter = *setting.parameter;
            const bool isDue = air == kProgramme || setting.IsOfProgramme();
            // An input is asked for early, since it is decoded only from then on.
            if (!isDue && !(Helps(key, value) && air == kNothing)) continue;
            if (!isDue && parameter.HoldsText()) {  // both servers are tried until then
                parameter.SetFromFile(nullptr, JoinAddresses(value, parameter.GetValueText()));
                continue;
            }
            if (value.empty() || parameter.Understands(value)) parameter.SetFromFile(nullptr, value);
            Replace(key, std::nullopt);
        }
    }
    const std::string now = waiting_->GetValueText();
    return std::exchange(seen_, now) != now;
}

std::string CHeldSettings::Describe() const {
    std::string text;
    for (const auto& [key, value] : GetValues()) {
        CStringAbbr title;
        const CNfParameter& parameter = *settings_.at(key).parameter;
        parameter.GetTitleWithoutValue(title);
        text +=
            (text.empty() ? "" : ", ") + parameter.groupTitle.first.GetLongestText() + ": " + title.GetLongestText();
    }
    return text;
}
