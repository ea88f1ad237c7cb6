#include "corvexlib/rds/ReadMetadataNf.h"

#include <algorithm>

#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/net/http/SimpleHTTP.h"
#include "nfcommonlib/net/http/WebAddress.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/ForeignFile.h"
#include "platform/text/TextCodec.h"
#include "stereogen/rds/text/RdsExpander.h"

namespace {

enum Source : int { kEditBox, kLocation };

constexpr int kLongestPage = 1024, kPageTimeoutMs = 5000;
constexpr size_t kLongestLine = 255;
constexpr int kFailuresOfAnOutage = 3;  // an engine's own page, for one, is not there yet when it starts
constexpr int kShortestPeriodMs = 10, kLongestTimerMs = 500;
constexpr std::string_view kPlaceOfTitle = "%title%";

// In an operator's words. What a server says may hold anything.
std::string WhyNotRead(const CSimpleHTTP_Options& options, const std::string& page) {
    if (page.size() > kLongestPage) return "the page is longer than " + std::to_string(kLongestPage) + " bytes";
    std::string reason = "Error " + options.sError;  // "Error connecting to host", "Error - timed out"
    std::ranges::replace_if(
        reason, [](unsigned char c) { return c < ' '; }, ' ');
    return reason;
}

bool IsUrl(const std::string& location) {
    return EqualNoCase(location.substr(0, 7), "http://") || EqualNoCase(location.substr(0, 8), "https://");
}

}  // namespace

void CReadMetadataNf::Init(const ReadMetadataSetup& setup) {
    setup_ = setup;
    setup_.filePeriod = std::max(setup.filePeriod, kShortestPeriodMs);
    setup_.urlPeriod = std::max(setup.urlPeriod, kShortestPeriodMs);
    const CNfProductInfo& product = setup.builder->GetProductInfo();
    userAgent_ = MakeSafeFileNameLower(product.productName.GetLongestText()) + "_" + product.version;

    const NfChoiceRow sources[] = {
        {"Edit Box", kEditBox},
        {setup.filesAllowed ? "File or URL|File/URL" : "Fetch from URL|Fetch URL|URL", kLocation}};
    const std::string sourceKey = "read_md_file_enable" + setup.keySuffix;
    const std::string locationKey = (setup.filesAllowed ? "read_md_file_name" : "read_md_url") + setup.keySuffix;
    const std::string templateKey = "md_template" + setup.keySuffix;
    const NfRow rows[] = {
        {.key = sourceKey.c_str(),
         .control = nfmultistring,
         .value = setup.sourceOnByDefault ? kLocation : kEditBox,
         .choices = sources,
         .set = NfFlag::xPreset},
        {.key = locationKey.c_str(),
         .title = "Location",
         .control = nfedit,
         .type = nfstring,
         .text = setup.defaultLocation.c_str(),
         .set = NfFlag::xPreset,
         .gray = {{NfGray::NotEqual, sourceKey.c_str(), kLocation}},
         .editStyle = kNfEditLocation},
        {.key = templateKey.c_str(),
         .title = "Template",
         .control = nfedit,
         .type = nfstring,
         .text = setup.defaultTemplate.c_str(),
         .gray = {{NfGray::Equal, sourceKey.c_str(), kEditBox}}},
    };
    CNfParameter** const places[] = {&source_, &location_, &template_};
    int number = 0;
    CNfTableDeclarer(*setup.builder, this)
        .BeforeAdd([&](CNfParameter& parameter, const NfRow&, int) {
            if (number == 0) parameter.title = setup.sourceTitle;
            parameter.grayList.AppendConditionsFrom(setup.grayConditions);
            *places[number++] = &parameter;
        })
        .Declare(std::span(rows).first(setup.withTemplate ? 3 : 2));
    // The engine fetches it as this machine, to which its web pages deny nothing: only the administrator may name it.
    location_->userMask = 0;
    NfMarkSecret(*location_, NfSecret::Login);
    setup.target->AddAutoGrayCondition(NfGray::NotEqual, source_, kEditBox);

    // A slow web server must not hold up other timers.
    timer_.SetSingleton(GetUtilityTimerSingleton(UtilityTimerGroup::ReadMetadata));
    timer_.SetName("CReadMetadataNf::timerMetadata");
    timer_.Start(this, std::min({setup_.filePeriod, setup_.urlPeriod, kLongestTimerMs}));
}

void CReadMetadataNf::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged || kind == NfKind::Loaded;
    if (isChange && parameter && parameter != template_) startsAfresh_ = true;
}

void CReadMetadataNf::OnTimer(CUtilityTimer*) {
    if (startsAfresh_.exchange(false)) {
        hasPolled_ = hasLine_ = isPublished_ = false;
        failures_ = 0;
        fileTime_ = 0;
    }
    if (source_->GetValue() != kLocation) return;

    const std::string location = TrimmedCopy(location_->GetValueText());
    const bool isUrl = IsUrl(location);
    const platform::TickMs now = platform::TickCount();
    const int period = isUrl ? setup_.urlPeriod : setup_.filePeriod;
    if (!hasPolled_ && !isUrl && !setup_.filesAllowed && !location.empty()) {
        warnings_.Warn("%s names no web address (http:// or https://), so no text comes from it",
                       location_->GetLookupName().c_str());
    }
    if (!hasPolled_ || now - lastPoll_ >= static_cast<platform::TickMs>(period)) {
        hasPolled_ = true;
        lastPoll_ = now;
        std::string line;
        if (isUrl ? ReadUrl(location, line) : ReadFile(location, line)) {
            CutAtLineEnd(line);
            line_ = platform::TextFromOutside(line);
            hasLine_ = true;
        }
    }
    if (hasLine_ && !startsAfresh_) Publish(template_ ? TrimmedCopy(template_->GetValueText()) : "");
}

bool CReadMetadataNf::ReadUrl(const std::string& url, std::string& line) {
    CSimpleHTTP_Options options;
    options.sUserAgent = userAgent_;
    options.iMaxSize = kLongestPage;
    options.iTimeoutMs = kPageTimeoutMs;
    if (!CSimpleHTTP::Request(CWebAddress::FromSetting(url), line, &options)) {
        if (++failures_ == kFailuresOfAnOutage) {
            warnings_.Warn("No text comes from the address in %s: %s", location_->GetLookupName().c_str(),
                           WhyNotRead(options, line).c_str());
        }
        return false;
    }
    failures_ = 0;
    line = platform::DropByteOrderMark(line);
    return true;
}

// True when the file has changed since it was last read.
bool CReadMetadataNf::ReadFile(const std::string& path, std::string& line) {
    const auto info = setup_.filesAllowed ? platform::GetFileInfo(path) : std::nullopt;
    if (!info || (info->writeTime == fileTime_ && info->size == fileSize_)) return false;
    const auto text = platform::ReadForeignFile(path, kLongestLine);
    if (!text) return false;
    line = *text;
    fileTime_ = info->writeTime;
    fileSize_ = info->size;
    return true;
}

void CReadMetadataNf::Publish(const std::string& pattern) {
    if (isPublished_ && line_ == publishedLine_ && pattern == publishedPattern_) return;
    isPublished_ = true;
    publishedLine_ = line_;
    publishedPattern_ = pattern;
    // A title stays a title within the operator's script. Without a template the line may be a script of its own, but
    // one from outside, which must not put files of this machine on air.
    std::string text = pattern;
    if (pattern.empty()) {
        text = RdsDropFileCommands(line_);
    } else {
        SearchReplace(text, kPlaceOfTitle, RdsEscapeText(line_, kRdsScriptCharacters));
    }
    setup_.target->SetValueText(nullptr, text);
}
