#include "nfaudioout/recorder/RecorderParameters.h"

#include <cmath>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfaudioout/recorder/RecordingFiles.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr CNfFlagSet kNotKept = NfFlag::NoSave | NfFlag::NoLoad;
constexpr CNfFlagSet kOperatorOnly = NfFlag::WebHidden;

constexpr NfChoiceRow kSplits[] = {{"Off", CSplitSchedule::kOff},
                                   {"On the quarter", CSplitSchedule::kOnTheQuarter},
                                   {"On the half hour", CSplitSchedule::kOnTheHalfHour},
                                   {"On the hour", CSplitSchedule::kOnTheHour},
                                   {"15 minutes", 900},
                                   {"30 minutes", 1800},
                                   {"1 hour", 3600},
                                   {"2 hours", 7200},
                                   {"3 hours", 10800},
                                   {"4 hours", 14400}};
constexpr NfChoiceRow kVoxDelays[] = {{"Off", 0},
                                      {"0.5 seconds|0.5 secs|0.5 s", 500},
                                      {"1 second|1 sec|1 s", 1000},
                                      {"2 seconds|2 secs|2 s", 2000},
                                      {"4 seconds|4 secs|4 s", 4000},
                                      {"8 seconds|8 secs|8 s", 8000},
                                      {"15 seconds|15 secs|15 s", 15000},
                                      {"30 seconds|30 secs|30 s", 30000},
                                      {"60 seconds|60 secs|60 s", 60000}};
constexpr NfChoiceRow Choice(const char* titles, RecordingFormat format) {
    return {titles, static_cast<int>(format)};
}
constexpr NfChoiceRow kFormats[] = {Choice("FLAC Lossless|FLAC", RecordingFormat::FlacLossless),
                                    Choice("FLAC Reduced|FLAC Red", RecordingFormat::FlacReduced),
                                    Choice("Wave 32-bit", RecordingFormat::Wave32),
                                    Choice("Wave 24-bit", RecordingFormat::Wave24),
                                    Choice("Wave 16-bit", RecordingFormat::Wave16),
                                    Choice("MP3 High", RecordingFormat::Mp3High),
                                    Choice("MP3 Medium", RecordingFormat::Mp3Medium),
                                    Choice("MP3 Low", RecordingFormat::Mp3Low)};
constexpr size_t kUsualFormats = 6;

constexpr NfRow kRecord = {
    .key = "record", .title = "Record", .control = nftoggle, .max = 1, .set = kNotKept | kOperatorOnly};
constexpr NfRow kStartAll = {
    .key = "start_all", .title = "Start All", .control = nftoggle, .max = 1, .set = kOperatorOnly};
constexpr NfRow kName = {.key = "rec_name",
                         .title = "Name",
                         .control = nfedit,
                         .type = nfstring,
                         .set = kOperatorOnly,
                         .maxText = 200};  // a file's name has room for 255 bytes
constexpr NfRow kSplit = {
    .key = "rec_split", .title = "Split", .control = nfmultistring, .min = -100, .max = INT32_MAX, .choices = kSplits};
constexpr NfRow kFolder = {.key = "rec_folder",
                           .title = "Folder",
                           .control = nfedit,
                           .type = nfstring,
                           .set = kOperatorOnly | NfFlag::BreakBefore,
                           .maxText = 1024};
constexpr NfRow kBrowse = {
    .key = "rec_browse", .title = "Browse for Folder|Browse", .control = nfcommand, .set = kNotKept | kOperatorOnly};
constexpr NfRow kStatus = {.key = "rec_status", .control = nftext, .set = kNotKept};
constexpr NfRow kGain = {.key = "rec_gain",
                         .title = "Gain: %+.02f dB|Gain:\n%+.02f dB|Gain: %+.02f",
                         .type = nffloat,
                         .min = -3000,
                         .max = 3000,
                         .scale = 100,
                         .set = NfFlag::BreakBefore,
                         .atValue = {"Gain: 0.00 dB|Gain:\n0.00 dB|Gain: 0.00", 0}};
constexpr NfRow kVoxDelay = {.key = "rec_vox_delay",
                             .title = "Vox",
                             .control = nfmultistring,
                             .max = INT32_MAX,
                             .value = 4000,
                             .choices = kVoxDelays};
constexpr NfRow kFormat = {.key = "rec_format",
                           .title = "Format|Fmt",
                           .control = nfmultistring,
                           .value = static_cast<int>(RecordingFormat::FlacReduced),
                           .choices = kFormats};
constexpr NfRow kSource = {.key = "nfaudiorec_audio_sel",
                           .title = "Audio sel",
                           .control = nfmultistring,
                           .max = INT32_MAX,
                           .set = kOperatorOnly | NfFlag::StoreByIdentifier};

CNfTitle MakeGroupTitle(const CNfAudioRecInstanceSettings& settings) {
    const std::string number = std::to_string(settings.index + 1);
    CNfTitle title = settings.titles;
    for (CStringAbbr* const part : {&title.first, &title.second}) {
        part->SearchReplace("%i", number.c_str());
        part->Identifier = "audiorec_" + number;
    }
    return title;
}

void OfferSources(CNfParameter& source, const CNfAudioRecInstanceSettings& settings) {
    for (int i = 0; i < settings.audioList->GetCount(); ++i) {
        const CNfAudioSet& set = *settings.audioList->GetAudioSet(i);
        if (set.type == eNfAudioSet_RF) continue;
        const CStringAbbr own = set.GetTitle().first;
        const bool hasGroup = settings.severalSets && !set.groupTitle.IsEmpty();
        source.AddMultistringItem(hasGroup ? CStringAbbr::StringAbbrCat(set.groupTitle, &own, ": ") : own, i,
                                  set.key.c_str());
        if (set.key == settings.defaultSource) source.SetQuiet(i);
    }
}

}  // namespace

RecorderParameters RecorderParameters::Declare(const CNfAudioRecInstanceSettings& settings,
                                               CNfParameterCallback* owner) {
    CNfBuilder& builder = *settings.builder;
    const auto addWith = [&](const NfRow& row, const auto& finish) {
        std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, owner);
        parameter->key += FormatString("%s_%i", settings.keyPrefix.c_str(), settings.index);
        parameter->Set(NfFlag::xPreset);
        if (parameter->Has(NfFlag::WebHidden)) parameter->userMask = 0;
        finish(*parameter);
        return builder.AddParameter(std::move(parameter));
    };
    const auto add = [&](const NfRow& row) { return addWith(row, [](CNfParameter&) {}); };
    NfRow format = kFormat;
    if (!settings.extraMp3) format.choices = format.choices.first(kUsualFormats);

    RecorderParameters made;
    builder.SetGroupTitle(MakeGroupTitle(settings));
    made.record = addWith(kRecord, [&](CNfParameter& record) { record.grayList = settings.recordGrayConditions; });
    if (settings.hasStartAll) made.startAll = add(kStartAll);
    made.name = add(kName);
    made.split = addWith(kSplit, [&](CNfParameter& split) { split.SetQuiet(settings.defaultSplit); });
    if (settings.folderChoice) {
        made.folder = addWith(kFolder, [&](CNfParameter& folder) { folder.SetQuiet(settings.folder); });
        made.browse = add(kBrowse);
    }
    made.status = add(kStatus);
    made.gain = addWith(kGain, [&](CNfParameter& gain) {
        gain.SetQuiet(static_cast<int32_t>(std::lround(settings.gainDb * kGain.scale)));
        gain.AddAutoGrayCondition(NfGray::NotEqual, made.record, 0);
    });
    made.voxDelay = add(kVoxDelay);
    made.format = add(format);
    if (settings.audioList) {
        made.source = addWith(kSource, [&](CNfParameter& source) {
            OfferSources(source, settings);
            source.AddAutoGrayCondition(NfGray::NotEqual, made.record, 0);
        });
    }
    builder.SetGroupTitle({});
    return made;
}
