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

constexpr char kTimeKey[] = "input_silence_time", kBackupKey[] = "input_source_backup",
               kAutoPlayKey[] = "input_auto_internal", kModeKey[] = "strm_recv_enable_s2",
               kUrlsKey[] = "strm_recv_url_s2";
constexpr char kOn[] = "1", kStandby[] = "2";  // of that mode

// The fall-back. The switch of the music is not among it: CCorvexInternalPlayback minds it itself, since it is the
// engine that has switched it on.
struct HeldRow {
    const char* key;
    const char* standIn;  // the setting that makes its source a stand-in; those that share it are one group
    const char* off;      // the value of that one which brings no source; null: any but `programme`
    // The choice that makes its source the programme.
    const char* choice = nullptr;
    const char* programme = nullptr;
};
constexpr HeldRow kHeldRows[] = {
    {kTimeKey, kTimeKey, "0"},                                     // "Silence Switch-over"
    {"input_silence_threshold", kTimeKey, "0"},                    // "Silence Threshold"
    {kBackupKey, kBackupKey, "6"},                                 // "Backup Input"
    {"mpx_in1_source", kBackupKey, nullptr, "input_source", "4"},  // what feeds "MPX Input 1"
    {"mpx_in2_source", kBackupKey, nullptr, "input_source", "5"},  // likewise
    {kModeKey, kModeKey, "0", kModeKey, kOn},                      // "Mode" of the secondary stream
    {kUrlsKey, kModeKey, "0", kModeKey, kOn},                      // "URLs"
    {kAutoPlayKey, kAutoPlayKey, "0"},                             // "Play When Input Silent"
    {"pb_folder", kAutoPlayKey, "0", "pb_automatic", "0"},         // "Folder"; music that is not a stand-in
};
static_assert(kInputOff == 6 && kMpxInput1 == 4 && kMpxInput2 == 5);

constexpr int kPauseS = 60;          // the receiver in use may only pause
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

std::string GetLastWord(const CNfParameter& parameter) {
    return parameter.GetWaitingOrder().value_or(parameter.GetValueText());
}

}  // namespace

void CHeldSettings::Declare(CNfBuilder& tree) {
    for (const HeldRow& row : kHeldRows) {
        CNfParameter* const parameter = tree.FindParameterInCurrentCore(row.key);
        if (!parameter) continue;  // without music there is no page for it
        const auto find = [&](const char* key) { return key ? tree.FindParameterInCurrentCore(key) : nullptr; };
        settings_[row.key] = {parameter, find(row.standIn), row.off, find(row.choice), row.programme};
        parameter->SetPresetGate(this);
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

void CHeldSettings::Keep(const Values& values) {
    std::string text;
    for (const auto& [key, value] : values) {
        text += (text.empty() ? "" : " ") + UrlEncode(key) + "=" + UrlEncode(value);
    }
    waiting_->SetValueText(nullptr, text);
}

// --- Presets, scripts and web addresses ---

// Also what is in use anyway, so that Hear knows who has changed his mind. Of a source that is off, only the switch
// waits: a composite input may feed the transmitter or the RDS, whatever the programme does.
bool CHeldSettings::MustWait(const CNfParameter& parameter, const std::string&) const {
    const Setting& setting = settings_.at(parameter.key);
    const bool isStandIn = StandsIn(setting, setting.standIn->GetValueText());
    return (isStandIn || setting.standIn == &parameter) && getAir_() != kProgramme;
}

// Whether this value of the switch makes the setting's source a stand-in.
bool CHeldSettings::StandsIn(const Setting& setting, const std::string& choice) {
    return setting.off ? choice != setting.off : choice == setting.programme;
}

void CHeldSettings::Hear(CNfParameter& parameter, const std::string& value, bool mustWait) {
    const CGrabSimpleMutex guard(&lock_, "Hear");
    Values values = GetValues();
    std::erase_if(values, [&](const auto& entry) {
        // Whoever switches a source himself wants it as it is.
        const bool isItsSwitch = settings_.at(entry.first).standIn == &parameter;
        return entry.first == parameter.key || (!mustWait && isItsSwitch);
    });
    if (mustWait && value != parameter.GetValueText()) values[parameter.key] = value;
    Keep(values);
}

std::optional<std::string> CHeldSettings::GetWaitingOrder(const CNfParameter& parameter) const {
    const Values values = GetValues();
    const auto kept = values.find(parameter.key);
    return kept == values.end() ? std::nullopt : std::optional(kept->second);
}

// --- What need not wait any more ---

// It is, or is to be.
bool CHeldSettings::IsOfProgramme(const Setting& setting) const {
    return setting.choice &&
           (setting.choice->GetValueText() == setting.programme || GetLastWord(*setting.choice) == setting.programme);
}

// Looks for the show that the secondary stream is to become at other addresses. True while none of them has it: until
// then the stream goes on as it is.
bool CHeldSettings::SeeksShow(const Values& values) const {
    const auto urls = values.find(kUrlsKey);
    const bool isShow = urls != values.end() && GetLastWord(*settings_.at(kModeKey).parameter) == kOn;
    const bool isThere = findsStream_(isShow ? urls->second : "");  // without a show, this ends the search
    return isShow && !isThere;
}

// When nothing sounds, a source is better than none. What is in use may only be late, so another input has to sound
// first, and a standby stream tries both addresses until the programme is back.
bool CHeldSettings::TakesSource(const Setting& setting, const std::string& value) const {
    if (setting.standIn->key == kTimeKey || !StandsIn(setting, GetLastWord(*setting.standIn))) return false;
    CNfParameter& parameter = *setting.parameter;
    // Asked for early, since an input is decoded only from then on.
    if (parameter.key == kBackupKey) return isInputHeard_(std::atoi(value.c_str()));
    const std::string inUse = setting.standIn->GetValueText();
    if (setting.standIn->key == kBackupKey && inUse == setting.programme) return nothingS_ > kPauseS;
    if (setting.standIn->key != kModeKey || inUse != kStandby) return true;
    if (parameter.HoldsText()) parameter.SetFromFile(nullptr, JoinAddresses(value, parameter.GetValueText()));
    return false;
}

bool CHeldSettings::OnSecond(Air air) {
    nothingS_ = air == kNothing ? nothingS_ + 1 : 0;
    {
        const CGrabSimpleMutex guard(&lock_, "OnSecond");  // the last word counts, also one that comes just now
        Values values = GetValues();
        const bool seeksShow = SeeksShow(values);
        std::erase_if(values, [&](const auto& entry) {
            const auto& [key, value] = entry;
            const Setting& setting = settings_.at(key);
            const bool isAwaited = seeksShow && setting.standIn->key == kModeKey;
            // One that was off takes nothing away, and has got its own settings by now.
            const bool isOff = !StandsIn(setting, setting.standIn->GetValueText());
            const bool isDue = !isAwaited && (air == kProgramme || isOff || IsOfProgramme(setting));
            if (!isDue && !(air == kNothing && TakesSource(setting, value))) return false;
            setting.parameter->SetFromFile(nullptr, value);
            return true;
        });
        Keep(values);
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
