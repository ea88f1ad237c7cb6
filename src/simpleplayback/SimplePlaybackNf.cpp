#include "simpleplayback/SimplePlaybackNf.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/files/PlanarSamples.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"
#include "nfcommonlib/data/encodings/Crc32Skip.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr int kVolumeRampShift = 12, kDuckRampShift = 15;
constexpr int32_t kFadedOutGain = 1;  // of CDitheredVolumeControl: below -100 dB

constexpr CNfFlagSet kNotSaved = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset;
constexpr CNfFlagSet kList = NfFlag::Display13 | NfFlag::Display23 | NfFlag::Display28;
constexpr CNfFlagSet kKeyedList = kList | NfFlag::Display14 | NfFlag::StoreByIdentifier;

constexpr NfChoiceRow kModes[] = {
    {"Randomize Folder|Randomize\nFolder|Randomize Fldr|Rndmz Fldr|Rnd Fldr", 0, "randomize_folder"},
    {"Repeat Folder|Repeat\nFolder|Repeat Fldr|Rpt Fldr", 1, "repeat_folder"},
    {"Repeat File|Repeat\nFile|Rpt File", 2, "repeat_file"},
    {"Folder", 3, "single_folder"},
    {"File", 4, "single_file"}};
constexpr NfChoiceRow kRestartModes[] = {{"Last Position|Last Pos", 0, "last_position"}, {"Beginning", 1, "beginning"}};
constexpr NfChoiceRow kStationIdFrequencies[] = {{"None", 0},
                                                 {"Between Every Song|Every Song|Every", 1},
                                                 {"Between Every 2nd Song|Every 2nd Song|Every 2nd|2nd", 2},
                                                 {"Between Every 3rd Song|Every 3rd Song|Every 3rd|3rd", 3}};

constexpr NfRow ListRow(const char* key, const char* title, std::span<const NfChoiceRow> choices, int value,
                        CNfFlagSet flags) {
    return {.key = key,
            .title = title,
            .control = nfmultistring,
            .max = static_cast<int>(choices.size()) - 1,
            .value = value,
            .choices = choices,
            .set = flags};
}

// "Artist - Title (Live)", and the same on two and three lines.
CStringAbbr MakeFileTitle(const std::string& path) {
    constexpr int kShortestFirstLine = 6;
    std::string name = CPlaybackPaths::TitleOf(path);
    SearchReplace(name, "%", "%%");  // no place for a value
    std::string brokenAtBracket = name;
    CStringAbbr title;
    title.Add(name);
    title.AddIfReplaced(brokenAtBracket, " (", "\n(", 1, kShortestFirstLine);
    const size_t variants = title.Variants.size();
    title.AddIfReplaced(name, " - ", "\n", 1, kShortestFirstLine);
    if (title.Variants.size() > variants) title.AddIfReplaced(name, " (", "\n(", 1, kShortestFirstLine);
    return title;
}

// Under which the choice of a folder is stored. Safe names are often alike, above all in scripts other than Latin.
std::string MakeFolderKey(const std::string& name, const std::vector<std::string>& allNames) {
    const std::string key = MakeSafeFileName(name);
    const bool isShared = std::ranges::any_of(
        allNames, [&](const std::string& other) { return other != name && EqualNoCase(MakeSafeFileName(other), key); });
    return isShared ? key + FormatString("_%08x", Crc32Skip(name.data(), static_cast<int>(name.size()), 0, 0)) : key;
}

}  // namespace

// --- Parameters ---

CNfParameter* CSimplePlaybackNf::Declare(CNfBuilder& tree, NfRow row) {
    const std::string key = row.key + config_.keySuffix;
    row.key = key.c_str();
    return tree.AddParameter(NfMakeParameter(row, this));
}

void CSimplePlaybackNf::Init(CNfBuilder& tree, const PlaybackBlockConfig& config) {
    config_ = config;
    unavailable_ = Declare(tree, {.key = "pb_unavailable",
                                  .title = "No files in library|No files",
                                  .control = nftext,
                                  .max = 1,
                                  .value = 1,
                                  .set = kNotSaved,
                                  .clear = NfFlag::Visible});
    TrimSpaces(config_.root);
    if (config_.root.empty()) return;
    DeclareControls(tree);

    for (CDitheredVolumeControl* const control : {&volume_, &duck_}) {
        control->SetHighPrecision(config.wideSamples);
        control->SetDither(CDitheredVolumeControl::Dither::Random);
        control->SetRampShift(control == &volume_ ? kVolumeRampShift : kDuckRampShift);
        control->Process(nullptr, 0, 0);  // from now on it ramps
    }
    rows_.emplace(config.channels, config.maxBlockFrames);
    delayFramesLeft_ = static_cast<int>(static_cast<float>(config.sampleRate) * config.startDelayS);
    CSimplePlayback_Callback& callback = *this;
    player_.emplace(PlaybackConfig{.root = config_.root,
                                   .outputRate = config.sampleRate,
                                   .trimSilence = config.trimSilence,
                                   .wideSamples = config.wideSamples,
                                   .channels = config.channels,
                                   .stationIdMode = config.stationIdMode},
                    callback);
}

void CSimplePlaybackNf::DeclareControls(CNfBuilder& tree) {
    if (*config_.displayText) Declare(tree, NfLabel("pb_displayinfo", config_.displayText, NfFlag::BreakBefore));
    if (config_.owner) config_.owner->OnAddParametersBeforeEnable(tree);
    enabled_ = Declare(tree, {.key = "pb_enabled",
                              .title = config_.enabledTitle,
                              .control = nftoggle,
                              .max = 1,
                              .value = config_.enabledDefault});
    if (config_.owner) config_.owner->OnAddParametersAfterEnable(tree);
    folder_ = Declare(
        tree, {.key = "pb_folder", .title = "Folder", .control = nfmultistring, .max = 10000, .set = kKeyedList});
    gain_ = Declare(tree, {.key = "pb_gain",
                           .title = "Gain: %.01f dB|Gain: %.01f",
                           .type = nffloat,
                           .min = -48,
                           .max = 24,
                           .scale = 2,
                           .set = NfFlag::BreakAfter});
    fileName_ = Declare(tree, {.key = "pb_filename",
                               .control = nftext,
                               .type = nfstring,
                               .set = kNotSaved | NfFlag::KeepWithSettings | NfFlag::NoModified | NfFlag::Volatile,
                               .clear = NfFlag::Visible,
                               .maxText = 1024});
    title_ = Declare(tree, NfLabel("pb_title", "", NfFlag::NoModified));
    previous_ = Declare(tree, {.key = "pb_prev", .title = "Previous|Prev", .control = nfcommand});
    next_ = Declare(tree, {.key = "pb_next", .title = "Next", .control = nfcommand});
    mode_ = Declare(tree, ListRow("pb_mode2", "Mode", kModes, static_cast<int>(config_.defaultMode), kKeyedList));
    restartMode_ = Declare(tree, ListRow("pb_restart_mode", "Play From|From", kRestartModes, 0, kKeyedList));
    if (config_.stationIdMode) {
        stationIds_ = Declare(tree, ListRow("pb_jingle_freq", "Station IDs", kStationIdFrequencies, 2, kList));
    }
}

void CSimplePlaybackNf::FollowParameters() {
    const std::lock_guard guard(followLock_);
    isEnabled_ = IsEnabled();
    enabled_->Set(NfFlag::NoSave, isStandIn_);  // a preset that is saved meanwhile must not start it some other day
    gainDb_ = static_cast<float>(gain_->GetFloatValue());
    restartsFromBeginning_ = restartMode_->GetValue() == 1;
    player_->SetMode(static_cast<PlaybackMode>(mode_->GetValue()));
    if (stationIds_) player_->SetStationIdFrequency(stationIds_->GetValue());
}

void CSimplePlaybackNf::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                            void* /*data*/) {
    if (!player_) return;
    if (kind == NfKind::Command && parameter == previous_) player_->Skip(-1);
    if (kind == NfKind::Command && parameter == next_) player_->Skip(1);
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded) return;
    if (parameter == enabled_ && enabled_->GetValue() != 0) isStandIn_ = false;
    FollowParameters();
    if (parameter == folder_) player_->SelectFolder(folder_->GetValue());
    if (kind == NfKind::Loaded && !parameter && !isStarted_.exchange(true)) {
        const bool isRandom = static_cast<PlaybackMode>(mode_->GetValue()) == PlaybackMode::RandomizeFolder;
        if (!isRandom) player_->SelectFile(fileName_->GetValueText());
        player_->StartThread();
    }
}

bool CSimplePlaybackNf::IsEnabled() const {
    return enabled_ && enabled_->GetValue() != 0 && !isStandIn_;
}

void CSimplePlaybackNf::SetEnabled(bool on) {
    if (enabled_) enabled_->SetValue(nullptr, on);
}

void CSimplePlaybackNf::SetStandIn(bool on) {
    if (on ? IsEnabled() : !isStandIn_) return;
    isStandIn_ = on;
    enabled_->SetStoredValue(0);  // nor must "Recall Backup" start it some other day
    enabled_->SetValue(this, on);
    FollowParameters();
}

void CSimplePlaybackNf::RequestStop() {
    if (player_) player_->RequestStop();
}

void CSimplePlaybackNf::Stop() {
    if (player_) player_->Stop();
}

// --- What the player tells ---

void CSimplePlaybackNf::OnFolderChanged(const std::string& name) {
    if (!name.empty()) folder_->SetValueText(this, MakeFolderKey(name, folderNames_));
}

void CSimplePlaybackNf::OnFileChanged(const std::string& text) {
    fileName_->SetValueText(this, text);
    title_->SetTitle(this, MakeFileTitle(text));
}

void CSimplePlaybackNf::OnPlayedOnce() {
    if (isStandIn_) return player_->Resume();
    SetEnabled(false);
}

void CSimplePlaybackNf::OnFolderListChanged(const std::vector<std::string>& names) {
    std::vector<CNfParameterMultistringItem> items;
    for (const std::string& name : names) {
        CStringAbbr title;
        title.Add(name);
        items.emplace_back(title, static_cast<int>(items.size()), MakeFolderKey(name, names).c_str());
    }
    if (items.empty()) items.emplace_back(MakeTitle("None"), 0);
    folder_->UpdateMultiStringListTo(&items, this);
    // The settings were loaded before there was any folder.
    if (std::exchange(folderNames_, names).empty()) player_->SelectFolder(folder_->GetValue());
}

void CSimplePlaybackNf::OnAvailabilityChanged(bool available) {
    unavailable_->SetValue(this, !available);
}

// --- Audio thread ---

void CSimplePlaybackNf::FollowSwitch() {
    const bool isEnabled = isEnabled_ || isStandIn_;
    if (isEnabled && !wasEnabled_) {
        player_->Resume();
        if (!isReading_) volume_.JumpToTarget();
        isReading_ = true;
    }
    wasEnabled_ = isEnabled;
    if (isEnabled) return volume_.SetGainDb(gainDb_);

    volume_.SetGainLinear(0);
    if (!wasDelivered_) volume_.JumpToTarget();  // there is nothing to fade
    if (isReading_ && volume_.GetCurrentGain() <= kFadedOutGain) {
        isReading_ = false;
        if (wasDelivered_ && restartsFromBeginning_) player_->RestartFromBeginning();
    }
}

bool CSimplePlaybackNf::ProcessBlock(int32_t* const* programme, int frames) {
    if (!player_) return false;
    FollowSwitch();
    delayFramesLeft_ = std::max(delayFramesLeft_ - frames, 0);
    bool isDelivered = false;
    if (isReading_ && delayFramesLeft_ == 0) {
        isDelivered = player_->ReadBlock(rows_->Get(), frames);
        volume_.Process(rows_->Get(), config_.channels, frames);
    } else {
        player_->Rest();
    }
    PutIntoProgramme(programme, frames, isDelivered);
    wasDelivered_ = isDelivered;
    return isDelivered;
}

void CSimplePlaybackNf::PutIntoProgramme(int32_t* const* programme, int frames, bool isDelivered) {
    if (config_.mixMode) {
        duck_.SetGainLinear(isDelivered ? 0 : 1);
        duck_.Process(programme, config_.channels, frames);
    } else if (isDelivered != wasDelivered_) {
        FadePlanar(programme, config_.channels, frames, isDelivered);  // it goes and comes without a click
    } else if (isDelivered) {
        return CopyRows(rows_->Get(), programme, config_.channels, frames);
    }
    for (int c = 0; isDelivered && c < config_.channels; ++c) AddInt32Buffer(programme[c], (*rows_)[c], frames);
}

// --- File server and web server ---

bool CSimplePlaybackNf::HandleFileServerEvent(quayserve::FtpEvent event, const std::string& path,
                                              const std::string& secondPath) {
    using enum quayserve::FtpEvent;
    if (!player_) return true;
    const bool isPlayable = CPlaybackPaths::IsPlayableName(path);
    switch (event) {
        case MayUpload:
            if (isPlayable) player_->ReleaseFile(path);
            return isPlayable;
        case MayRenameTo:
            return isPlayable || !platform::FileExists(secondPath) || !CPlaybackPaths::IsPlayableName(secondPath);
        case MayCreateFolder:
            return player_->GetPaths().AllowCreateFolder(path);
        case Deleted:
            player_->QueueFileRemoved(path);
            break;
        case AboutToRename:
            player_->ReleaseFile(path);
            break;
        case Renamed:
            player_->QueueNameChange(path, secondPath);
            break;
        case Uploaded:
            player_->QueueFileAdded(path);
            break;
        case FolderCreated:
            player_->GetPaths().OnFolderCreated(path);
            break;
        default:
            break;
    }
    return true;
}

bool CSimplePlaybackNf::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (!EqualNoCase(request.path, config_.pagePath)) return false;
    const std::vector<std::string> lines = player_ ? player_->GetHistory() : std::vector<std::string>();
    request.contentType = "text/plain; charset=utf-8";  // names have letters of any script
    request.body = lines.empty() ? "No files played yet" : FormatString("Last %zu files played:\n\n", lines.size());
    for (const std::string& line : lines) request.body += platform::Utf8FromText(line) + "\n";
    return true;
}

bool CSimplePlaybackNf::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = config_.pageTitle;
    path = config_.pagePath;
    return true;
}
