#include "bassstreaming/block/StreamParameters.h"

#include <algorithm>

#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace bassstreaming {
namespace {

constexpr int kDebugLines = 5, kLongestUrlList = 2048;
constexpr CNfFlagSet kNotSaved = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset | NfFlag::NoModified;

constexpr NfChoiceRow kStatusCodes[] = {
    {"Idle", kCodeIdle},           {"Playing", kCodePlaying},      {"Connecting", kCodeConnecting},
    {"Buffering", kCodeBuffering}, {"Buffering, Slow", kCodeSlow}, {"Connection Problem", kCodeProblem}};
constexpr NfChoiceRow kStrategies[] = {{"Accurate Delay|Accurate|Acc", 0}, {"Fast Connection|Fast Conn|Fast", 1}};
constexpr NfChoiceRow kSilenceTimes[] = {{"Off", 0},
                                         {"1 second|1 sec|1s", 1000},
                                         {"2 seconds|2 secs|2s", 2000},
                                         {"3 seconds|3 secs|3s", 3000},
                                         {"5 seconds|5 secs|5s", 5000},
                                         {"10 seconds|10 secs|10s", 10000},
                                         {"15 seconds|15 secs|15s", 15000},
                                         {"20 seconds|20 secs|20s", 20000},
                                         {"30 seconds|30 secs|30s", 30000},
                                         {"45 seconds|45 secs|45s", 45000},
                                         {"60 seconds|60 secs|60s", 60000}};
constexpr NfChoiceRow kPersistences[] = {
    {"5 seconds|5 secs|5s", 5000},     {"10 seconds|10 secs|10s", 10000}, {"15 seconds|15 secs|15s", 15000},
    {"20 seconds|20 secs|20s", 20000}, {"25 seconds|25 secs|25s", 25000}, {"30 seconds|30 secs|30s", 30000},
    {"45 seconds|45 secs|45s", 45000}, {"1 minute|1 min|1m", 60000},      {"2 minutes|2 mins|2m", 120000}};
constexpr NfChoiceRow kGiveUpTimes[] = {{"Off", 0},          {"15 seconds|15s", 15}, {"30 seconds|30s", 30},
                                        {"1 minute|1m", 60}, {"2 minutes|2m", 120},  {"3 minutes|3m", 180}};

constexpr NfRow ListRow(const char* key, const char* title, std::span<const NfChoiceRow> choices, int value = 0) {
    return {.key = key,
            .title = title,
            .control = nfmultistring,
            .min = choices.front().value,
            .max = choices.back().value,
            .value = value,
            .choices = choices};
}

constexpr NfRow EditRow(const char* key, const char* title, const char* text = "", int maxText = 256) {
    return {.key = key, .title = title, .control = nfedit, .type = nfstring, .text = text, .maxText = maxText};
}

constexpr NfRow StatusTextRow(const char* key, const char* title) {
    return {.key = key, .title = title, .control = nfalarm, .type = nfstring, .set = kNotSaved};
}

class CDeclarer {
public:
    CDeclarer(const StreamInputConfig& config, CNfParameterCallback* owner) : config_(config), owner_(owner) {}

    std::unique_ptr<CNfParameter> Make(const NfRow& row, int i = 0) const {
        std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, owner_, i);
        parameter->key += config_.keySuffix;
        // An address or a task reaches beyond the processor, and may hold a password.
        if (row.control == nfedit) {
            parameter->userMask = 0;
            NfMarkSecret(*parameter, NfSecret::Login);
        }
        return parameter;
    }
    CNfParameter* Add(std::unique_ptr<CNfParameter> parameter) const {
        return config_.builder->AddParameter(std::move(parameter));
    }
    CNfParameter* AddIf(bool isWanted, const NfRow& row, int i = 0) const {
        return isWanted ? Add(Make(row, i)) : nullptr;
    }

    CNfParameter* AddMode() const {
        if (!config_.hasStandby && !config_.hasOverride) {
            return Add(Make({.key = "strm_recv_enable", .title = "Enable", .control = nftoggle, .max = 1}));
        }
        std::vector<NfChoiceRow> modes = {{"Off", kModeOff}, {"On", kModeOn}};
        if (config_.hasStandby) modes.push_back({"Standby|Stby", kModeStandby});
        if (config_.hasStandbyOrPrimary) {
            modes.push_back({"Standby or Primary|Standby or Pri|Stby or Pri", kModeStandbyOrPrimary});
        }
        if (config_.hasOverride) modes.push_back({"Override|Over", kModeOverride});
        NfRow row = ListRow("strm_recv_enable", "Mode", modes);
        row.max = std::ranges::max(modes, {}, &NfChoiceRow::value).value;
        return Add(Make(row));
    }

    // --- Idle: no program switches these on ---

    // Under the title of the whole input, since alarms are listed away from its page.
    CNfParameter* AddAlarm(const char* key, const char* title, int max,
                           std::span<const NfChoiceRow> states = {}) const {
        if (!config_.hasStatus) return nullptr;
        auto alarm = Make({.key = key, .control = nfalarm, .max = max, .choices = states, .set = kNotSaved});
        const CStringAbbr own = MakeTitle(title);
        alarm->title = CStringAbbr::StringAbbrCat(MakeTitle(config_.title.c_str()), &own, " ");
        return Add(std::move(alarm));
    }

    CNfParameter* AddPreset(int i) const {
        auto command = Make({.control = nfcommand, .type = nfnodata, .set = kNotSaved});
        command->key = FormatString("strm_recv%s_preset%i", config_.keySuffix.c_str(), i);
        command->Set(NfFlag::BreakBefore, config_.presetsPerGroup > 0 && (i + 1) % config_.presetsPerGroup == 0);
        return Add(std::move(command));
    }

private:
    const StreamInputConfig& config_;
    CNfParameterCallback* const owner_;
};

}  // namespace

// In the order of the page. Half of them, with their rows above, are in no program: those that the idle fields of the
// configuration switch on.
void StreamParameters::Declare(const StreamInputConfig& config, CNfParameterCallback* owner) {
    const CDeclarer tree(config, owner);
    const bool hasPresets = config.presetCount > 0;
    if (!hasPresets || config.marksBuilder) config.builder->streamInputFlag = true;

    for (int i = 0; config.debug && i < kDebugLines; ++i) {
        debugLines.push_back(tree.AddIf(true, NfLabel("streamrecv_debug_{i}", "Debug"), i));
    }
    mode = tree.AddMode();
    statusCode = tree.AddAlarm("strm_recv_status_code", "Status", 100, kStatusCodes);
    silenceAlarm = tree.AddAlarm("strm_recv_status_silence", "Silence", 1);
    oldBuffer = tree.AddIf(config.hasOldBufferSlider, {.key = "strm_desired_buffer",
                                                       .min = 1,
                                                       .max = config.maxBufferMs / 100,
                                                       .curve = 94,
                                                       .value = 1,
                                                       .clear = NfFlag::Visible});
    buffer = tree.AddIf(true, {.key = "strm_desired_buffer_new",
                               .title = "Desired Buffer: %.02f s|Desired Buffer:\n%.02f s|Buffer: %.02f s|"
                                        "Buffer:\n%.02f s|Buf: %.02f s",
                               .type = nffloat,
                               .max = config.maxBufferMs / 10,
                               .scale = 100,
                               .value = config.defaultBufferMs / 10});
    strategy = tree.AddIf(config.hasStrategy, ListRow("strm_strategy", "Strategy|Stgy", kStrategies));
    bind = tree.AddIf(config.hasBind, EditRow("strm_recv_bind", "Bind"));
    urls = tree.AddIf(true, EditRow("strm_recv_url", "URLs", "http://127.0.0.1:8000", kLongestUrlList));
    playTask = tree.AddIf(config.hasTasks, EditRow("strm_recv_run_task", "Run Task (Play)"));
    stopTask = tree.AddIf(config.hasTasks, EditRow("strm_recv_run_task_stop", "Run Task (Stop)"));
    gain = tree.AddIf(config.hasGain,
                      {.key = "strm_recv_gain", .title = "Gain: %.01f dB", .type = nffloat, .max = 48, .scale = 2});
    silenceSense = tree.AddIf(config.HasSilenceSense(), ListRow("silence_sense", "Silence Sense|Silence", kSilenceTimes,
                                                                config.silenceDefaultMs));
    silenceThreshold = tree.AddIf(config.HasSilenceSense(),
                                  {.key = "silence_sense_threshold",
                                   .title = "Silence Sense Threshold: %.0f dB|SS Threshold: %.0f dB|SS Thresh: %.0f dB|"
                                            "SS Thr: %.0f dB",
                                   .min = -80,
                                   .max = -40,
                                   .value = -66});
    persistence = tree.AddIf(config.hasStandby,
                             ListRow("strm_recv_standby_persistence", "Persistence|Pers", kPersistences, 10000));
    giveUp = tree.AddIf(config.hasGiveUp,
                        ListRow("strm_recv_give_up_if_slow", "Give up if slow connection|Give Up", kGiveUpTimes));

    config.builder->MarkNextColumn();
    receivingUrl = tree.AddIf(config.hasStatus, StatusTextRow("strm_recv_status_receiving_url", "Receiving URL"));
    streamTitle = tree.AddIf(config.hasStatus, StatusTextRow("strm_recv_status_cur_title", "Stream Title"));
    metadata = tree.AddIf(config.hasStatus, StatusTextRow("strm_recv_status_cur_metadata", "Metadata"));
    for (int i = 0; i < 4 + config.hasSilence; ++i) {  // as many as MakeStatusLines fills while a stream plays
        statusLines.push_back(tree.AddIf(true, NfLabel("strm_recv_status{i}", "Status {n}", NfFlag::NoModified), i));
    }

    presetName = tree.AddIf(hasPresets, EditRow("strm_recv_preset_name_override", "Preset Name Override"));
    presetAssign = tree.AddIf(hasPresets, {.key = "strm_recv_preset_assign",
                                           .title = "Assign",
                                           .control = nftoggle,
                                           .max = 1,
                                           .set = kNotSaved | NfFlag::BreakBefore});
    for (int i = 0; i < config.presetCount; ++i) presets.push_back(tree.AddPreset(i));
}

bool StreamParameters::IsStandbyMode() const {
    return ValueOf(mode) == kModeStandby || ValueOf(mode) == kModeStandbyOrPrimary;
}

int ValueOf(const CNfParameter* parameter) {
    return parameter ? parameter->GetValue() : 0;
}

std::string TextOf(const CNfParameter* parameter) {
    return parameter ? TrimmedCopy(parameter->GetValueText()) : "";
}

std::string EscapeForTitle(std::string text) {
    SearchReplace(text, "%", "%%");
    return text;
}

}  // namespace bassstreaming
