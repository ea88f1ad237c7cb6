#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "platform/threads/Clock.h"

class CNfBuilder;
class CNfParameter;

struct ReadMetadataSetup {
    CNfBuilder* builder = nullptr;
    CNfParameter* target = nullptr;  // text parameter that is filled; a script for RDS texts
    CStringAbbr sourceTitle = MakeTitle("Metadata Source|Metadata Src|MD Src");
    std::string keySuffix;
    std::string defaultLocation = "c:\\automation\\now_playing.txt";
    std::string defaultTemplate = "Now Playing\\: %title%";
    CNfParameterAutoGrayList grayConditions;
    bool sourceOnByDefault = false;
    bool withTemplate = false;
    int urlPeriod = 5000, filePeriod = 400;  // ms between two polls
    bool filesAllowed = true;                // the location may be a file, not only a URL
};

// Keeps a text parameter filled with what is playing: the first line of a web page, or of a file that a playout system
// rewrites. Its parameters are the source, its location and a template for the line.
class CReadMetadataNf : public CNfParameterCallback, private CUtilityTimerCallback {
public:
    void Init(const ReadMetadataSetup& setup);  // while the tree is built

    void SignalStop() { timer_.Suspend(); }
    void Stop() { timer_.Stop(); }  // waits for a request that is under way, for 5 s at most

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CReadMetadataNf"; }

private:
    void OnTimer(CUtilityTimer* timer) override;
    bool ReadUrl(const std::string& url, std::string& line);
    bool ReadFile(const std::string& path, std::string& line);
    void Publish(const std::string& pattern);

    ReadMetadataSetup setup_;
    std::string userAgent_;
    CNfParameter *source_ = nullptr, *location_ = nullptr, *template_ = nullptr;
    CEventWarnings warnings_;
    CUtilityTimer timer_;
    std::atomic<bool> startsAfresh_{true};  // the source was changed

    // Of the timer's thread.
    bool hasPolled_ = false;
    platform::TickMs lastPoll_ = 0;
    int failures_ = 0;  // of a web address, one after the other
    // Of what was read last. A file that is being rewritten can have both times within one tick of its clock.
    int64_t fileTime_ = 0;
    uint64_t fileSize_ = 0;
    bool hasLine_ = false;
    std::string line_;
    bool isPublished_ = false;
    std::string publishedLine_, publishedPattern_;
};
