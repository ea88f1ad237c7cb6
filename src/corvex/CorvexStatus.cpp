#include "corvex/CorvexStatus.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "corvex/CorvexChannels.h"
#include "corvex/StatusRows.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/sound/SimulatedSound.h"

namespace {

constexpr platform::TickMs kProgrammeRestMs = 1000, kAlarmDelayMs = 3000;
constexpr platform::TickMs kRateWindowMs = 10000, kRateSlackMs = 500;
constexpr double kClockTolerance = 0.02;  // a card's own clock keeps to 0.01 %, and 44.1 kHz is 8 % off 48
// Music that begins softly is louder, and what is left of a silent programme is not.
constexpr float kSilentLufs = -55;
// What stands in for a silent programme is given its time to be heard.
constexpr int kStandInS = 5, kLongestSilenceS = 120;
constexpr float kInaudibleDb = -20;        // "Output Gain" is normally at 0 dB
constexpr float kLowestCompositeDb = -12;  // right for some transmitters, and too little for most
constexpr float kUnknownDbr = -144;
constexpr char kNoSoundCard[] = "No sound card";
constexpr uint32_t kWarningColour = 0xFFFFA0, kAlarmColour = 0xFFA0A0;

bool HasOutput(const std::vector<CNfPbAudioReport::Output>& outputs, const char* key) {
    return std::ranges::find(outputs, key, &CNfPbAudioReport::Output::key) != outputs.end();
}

// Short gaps on the air since the start; empty when there were none.
std::string DescribeGaps(int lateBlocks, int dropouts) {
    std::string text = lateBlocks > 0 ? FormatString("Late (%i)", lateBlocks) : "";
    if (dropouts > 0) AppendFormat(text, "%sDropouts (%i)", text.empty() ? "" : ", ", dropouts);
    return text;
}

}  // namespace

// --- Tree ---

CNfParameter* CCorvexStatus::DeclareReadout(CNfBuilder& tree, const NfRow& row) {
    CNfTableDeclarer(tree, this).Declare(row);
    return tree.FindParameterInCurrentCore(row.key);
}

void CCorvexStatus::Declare(CNfBuilder& tree, bool hasConsole) {
    compositeNotices_.Open(hasConsole);
    deviceNotices_.Open(hasConsole);
    CNfTableDeclarer(tree, this).Declare(NfGroup("status", "Status"));
    NfRow power = ReadoutRow("status_mpx_power", "MPX Power: %.01f dBr|Pwr: %.01f dBr", nffloat, 10);
    power.atValue = {"MPX Power: --|Pwr: --", static_cast<int>(10 * kUnknownDbr)};
    power_ = DeclareReadout(tree, power);
    alarm_ = DeclareReadout(tree, AlarmRow("alarm_mpx_output", "MPX Output Missing|No MPX"));
}

void CCorvexStatus::DeclareSystemInfo(CNfBuilder& tree) {
    latency_ = DeclareReadout(tree, ReadoutRow("status_inst_latency", "Latency: %.01f ms|Lat: %.0f ms", nffloat, 10));
    tree.splitter.Add(latency_);
    composite_ = DeclareReadout(tree, ReadoutRow("status_composite", "Composite: %s|MPX: %s|%s", nfstring));
    tree.splitter.Add(composite_);
}

void CCorvexStatus::DeclareIoStatus(CNfBuilder& tree) {
    device_ = DeclareReadout(tree, ReadoutRow("status_device", "Sound Device: %s|Device: %s|%s", nfstring));
    rate_ = DeclareReadout(tree, ReadoutRow("status_input_rate", "Sample Rate: %.0f Hz|Rate: %.0f Hz", nfint));
}

// --- Updates ---

void CCorvexStatus::Update(const Figures& figures, platform::TickMs now) {
    ShowDevice(figures.device, figures.lacksPriority);
    const double measuredRateHz = MeasureRate(figures.frames, now);
    ShowComposite(Judge(figures, measuredRateHz, now), figures);
    power_->SetValueFloat(this, hasProgramme_ ? figures.powerDbr : kUnknownDbr);
    latency_->SetValueFloat(this, figures.latencyMs);
    rate_->SetValueFloat(this, measuredRateHz);
}

std::string CCorvexStatus::Describe() const {
    CStringAbbr device, composite;
    device_->GetTitleWithValue(device);
    composite_->GetTitleWithValue(composite);
    const bool isSimulated = device_->GetValueText().starts_with(platform::kSimulatedSoundName);
    const bool isTold = composite_->GetValueText() == kNoSoundCard;
    return (isSimulated && !isTold ? std::string(kNoSoundCard) + ". " : "") + device.GetLongestText() + ". " +
           composite.GetLongestText();
}

std::string CCorvexStatus::GetOffAirText() const {
    if (alarm_->GetValue() == 0) return "";
    CStringAbbr text;
    composite_->GetTitleWithValue(text);
    return text.GetLongestText();
}

// Sound card and generator each get a moment before they are missed.
CCorvexStatus::Composite CCorvexStatus::Judge(const Figures& figures, double measuredRateHz, platform::TickMs now) {
    const bool hasMoved = std::exchange(frames_, figures.frames) != figures.frames;
    hasProgramme_ = hasMoved || (hasProgramme_ && figures.isAudioExpected && now - blockTime_ < kProgrammeRestMs);
    const bool isFirst = std::exchange(isFirstUpdate_, false);
    if (isFirst) blockTime_ = returnTime_ = programmeTime_ = compositeTime_ = clockTime_ = now;
    const bool isTurnedDown = figures.levels.isMuted || figures.levels.programmeDb <= kInaudibleDb;
    if (isFirst || !hasProgramme_ || isTurnedDown || figures.loudnessLufs > kSilentLufs) soundTime_ = now;
    if (!hasProgramme_ || figures.otherSource.empty() || !figures.isOtherSilent) otherSoundTime_ = now;
    const bool mayRest = !figures.isAudioExpected && !figures.device.name.empty();  // the computer sleeps
    // Some faulty cards start again and again, and deliver a few blocks each time.
    if (hasMoved && now - std::exchange(blockTime_, now) > kProgrammeRestMs) returnTime_ = now;
    if (mayRest || (hasMoved && now - returnTime_ >= kProgrammeRestMs)) programmeTime_ = now;
    isDead_ = now - programmeTime_ >= kAlarmDelayMs && (isDead_ || !hasProgramme_);
    const bool isDelivered = std::exchange(compositeSamples_, figures.compositeSamples) != figures.compositeSamples;
    if (isDelivered || !hasProgramme_) compositeTime_ = now;
    // A card that follows the studio's clock plays on at whatever rate that has, and tells nobody. Lost blocks lower
    // the measured rate too, until they are out of its window, and so does what was before a new start. Hence the
    // slack.
    const bool hasLostBlocks = std::exchange(dropouts_, figures.device.dropouts) != figures.device.dropouts;
    const bool isNewRate = std::exchange(deviceRateHz_, figures.device.rateHz) != figures.device.rateHz;
    const int rateHz = figures.programmeRateHz;
    const bool isUnknown = rateHz == 0 || measuredRateHz == 0;  // such as when nobody has looked for a while
    const bool isClockRight = isUnknown || std::abs(measuredRateHz - rateHz) <= kClockTolerance * rateHz;
    if (!hasMoved || hasLostBlocks || isNewRate || isClockRight) clockTime_ = now;
    isClockWrong_ = now - clockTime_ >= kRateWindowMs + kRateSlackMs;

    if (figures.device.isTest) return Composite::Test;
    if (!figures.hasGenerator) return Composite::NoGenerator;
    if (figures.isRateWrong) return Composite::WrongRate;
    if (isDead_) return Composite::NoAudio;
    if (!hasProgramme_) return Composite::Resting;
    if (now - compositeTime_ >= kAlarmDelayMs) return Composite::GeneratorStopped;
    if (figures.device.rateHz == 0) return Composite::Resting;
    if (const Composite loss = FindLoss(figures, now); loss != Composite::Whole) return loss;
    if (figures.device.rateHz < kLowestCompositeRateHz) return Composite::MonoOnly;
    if (!HasOutput(figures.device.outputs, kCompositeChannelKey)) return Composite::NoOutput;
    if (isClockWrong_) return Composite::WrongClock;
    return figures.otherSource.empty() ? Composite::Whole : Composite::OtherSource;
}

// The composite is there, but listeners would not hear the programme.
CCorvexStatus::Composite CCorvexStatus::FindLoss(const Figures& figures, platform::TickMs now) {
    if (!figures.hasSoundCard && !figures.hasOtherWays) return Composite::NoSoundCard;
    const CNfPbAudioReport& device = figures.device;
    const bool isSent = HasOutput(device.outputs, kCompositeChannelKey);
    if (isSent && !figures.otherSource.empty()) {
        return now - otherSoundTime_ >= kAlarmDelayMs ? Composite::OtherIsSilent : Composite::Whole;
    }
    // Stations with a stereo coder of their own never send it. Where it was sent, its output is missed.
    if (isSent && device.name != platform::kSimulatedSoundName) wasSent_ = true;
    const bool isProgrammeSent = figures.hasOtherWays || HasOutput(device.outputs, kProcessedChannelKey);
    if (!isSent && (wasSent_ || !isProgrammeSent)) return Composite::MissingOutput;
    if (figures.levels.isMuted) return Composite::Muted;
    if (figures.levels.programmeDb <= kInaudibleDb) return Composite::TurnedDown;
    const int limitS = figures.silenceLimitS > 0 ? figures.silenceLimitS + kStandInS : kLongestSilenceS;
    return now - soundTime_ >= 1000U * static_cast<unsigned>(limitS) ? Composite::Silent : Composite::Whole;
}

void CCorvexStatus::ShowComposite(Composite state, const Figures& figures) {
    struct Look {
        Composite state;
        LogLevel level;  // errors raise the alarm
        const char* text;
        const char* notice;  // both may name the device's rate, or the {source} that is sent
    };
    static constexpr Look kLooks[] = {
        {Composite::Whole, kLogInfo, "OK", "The whole composite goes out"},
        {Composite::Resting, kLogInfo, "Off", nullptr},
        {Composite::Test, kLogError, "Off (test)",
         "The test of the sound device is on, nothing else goes out until it is switched off"},
        {Composite::NoGenerator, kLogError, "No generator",
         "The stereo generator could not be started, there is no composite. A restart helps once memory and threads "
         "are "
         "free"},
        {Composite::NoSoundCard, kLogError, kNoSoundCard,
         "No sound card was found, nothing goes out. Connect one and restart the engine"},
        {Composite::NoAudio, kLogError, "Off", "No audio comes from the sound device, the composite is silent"},
        {Composite::GeneratorStopped, kLogError, "Off", "The stereo generator has stopped, the composite is silent"},
        {Composite::WrongRate, kLogError, "Wrong rate (%i Hz)",
         "At the sound device's %i Hz the pilot would be off 19 kHz, the composite is silenced"},
        {Composite::WrongClock, kLogError, "Wrong clock",
         "The sound device no longer runs at its %i Hz: the pilot is off 19 kHz, receivers lose stereo and RDS"},
        {Composite::MonoOnly, kLogWarning, "Mono only (%i Hz)",
         "Mono only: the sound device runs at %i Hz; stereo and RDS need 192000 or 176400"},
        {Composite::NoOutput, kLogWarning, "Not on an output", "No output of the sound device carries the composite"},
        {Composite::MissingOutput, kLogError, "Not on an output",
         "Nothing goes to the transmitter: no output of the sound device carries the composite"},
        {Composite::OtherSource, kLogInfo, "{source}", "{source} goes out in place of the composite"},
        {Composite::OtherIsSilent, kLogError, "{source} silent",
         "{source} goes out in place of the composite, and is silent"},
        {Composite::Muted, kLogError, "Muted", "The programme is muted, only pilot and RDS go out"},
        {Composite::TurnedDown, kLogError, "Turned down",
         "The programme can hardly be heard, \"Output Gain\" is turned down"},
        {Composite::Silent, kLogError, "Silent", "The programme in the composite is silent"},
    };
    const Look& look = *std::ranges::find(kLooks, state, &Look::state);
    const bool isAlarm = look.level == kLogError;
    const std::string gaps = state == Composite::Whole ? DescribeGaps(figures.lateBlocks, figures.device.dropouts) : "";
    const bool isWarning = look.level == kLogWarning || !gaps.empty();
    const auto fill = [&](const char* text) {
        std::string filled = FormatString(text, figures.device.rateHz);
        SearchReplace(filled, "{source}", figures.otherSource);
        return filled;
    };
    std::string text = gaps.empty() ? fill(look.text) : gaps;
    if (state == Composite::Whole && figures.levels.compositeDb <= kLowestCompositeDb) text += ", lowest level";

    composite_->SetValueText(this, text);
    composite_->SetColour(this, isAlarm ? kAlarmColour : isWarning ? kWarningColour : kNfNoColour);
    alarm_->SetValue(this, isAlarm);
    if (!look.notice || toldState_ == state) return;
    if (compositeNotices_.Tell(look.level, fill(look.notice))) toldState_ = state;
}

void CCorvexStatus::ShowDevice(const CNfPbAudioReport& device, bool lacksPriority) {
    const bool hasFailed = !device.failure.empty();
    std::string text = device.name.empty() ? "None" : device.name;
    if (hasFailed) {
        text += ": " + device.failure;
    } else if (device.rateHz > 0) {
        AppendFormat(text, lacksPriority ? ", %i Hz, no real-time priority" : ", %i Hz", device.rateHz);
    }
    device_->SetValueText(this, text);
    device_->SetColour(this, hasFailed ? kAlarmColour : kNfNoColour);

    if (device.name.empty()) return;
    if (device.name != platform::kSimulatedSoundName) {  // whose outputs lead nowhere
        for (const auto& output : device.outputs) {
            AppendFormat(text, "\n    Output %i: %s", output.deviceChannel + 1, output.title.c_str());
        }
    }
    if (toldDevice_ == text) return;
    if (deviceNotices_.Tell(hasFailed ? kLogError : kLogInfo, "Sound device: " + text)) toldDevice_ = text;
}

double CCorvexStatus::MeasureRate(int64_t frames, platform::TickMs now) {
    if (!moments_.empty() && moments_.back().frames == frames) moments_.clear();
    moments_.push_back({frames, now});
    while (now - moments_.front().time > kRateWindowMs) moments_.pop_front();
    const platform::TickMs elapsed = now - moments_.front().time;
    return elapsed == 0 ? 0 : static_cast<double>(frames - moments_.front().frames) * 1000 / elapsed;
}
