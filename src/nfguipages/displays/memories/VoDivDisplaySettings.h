#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/audio/NfAudioKinds.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelperSSS.h"

class CNfAudioChannel;
class CNfVis;

namespace nfgui {

class CVoDivDispObject;
class CVoDivDisplay;
class CVoDivDisplayMgr;

struct CVoDivDisplaySettingsSetup {
    CNfVis& vis;
    CVirtualPreset_SectionContainer& section;
    CVoDivDisplay& display;
};

// The settings of one instrument on one display: copies of the instrument's parameters and, for an analyser, its audio
// source. Both are stored for each view memory. GUI thread only.
class CVoDivDisplaySettings : public CNfParameterCallback {
public:
    static constexpr int kNoAudio = 0;  // source modes; a positive one is the number of channel selectors
    static constexpr int kWholeSet = -1;

    static std::unique_ptr<CVoDivDisplaySettings> Create(const CVoDivDisplaySettingsSetup& setup);  // by the vis kind
    explicit CVoDivDisplaySettings(const CVoDivDisplaySettingsSetup& setup);
    ~CVoDivDisplaySettings() override;
    void Init();

    // --- Parameters --------------------------------------------------------------------------------------------------
    const CNfParameterList& GetParameters() const { return parameters_; }  // the manager's meter delay first
    const CNfParameterList& GetPageParameters() const { return pageParameters_; }
    void LoadMemory();
    static std::string ParameterKey(const std::string& key, int memory);

    // --- Audio source ------------------------------------------------------------------------------------------------
    virtual int GetSourceMode() const { return kNoAudio; }
    virtual int GetChannelGroup() const { return kNfAudioGroupAnalysis; }
    virtual bool AcceptsSet(const CNfAudioSet& /*set*/) const { return true; }
    virtual bool AcceptsChannel(const CNfAudioChannel& /*channel*/) const { return true; }

    CVoDivAudioSetHelperSSS& GetAudioSelection() { return audioSelection_; }
    CNfAudioSet* GetSelectedSet() const { return audioSelection_.GetSelectedSet(); }  // null without one
    CSelectorItemList* GetChannelSet(int selector);  // of the chosen set; null without one
    int GetSelectedChannel(int selector);            // its index in the channel group, or -1

    // --- The display object that shows them --------------------------------------------------------------------------
    void SetDisplayObject(CVoDivDispObject* object) { displayObject_ = object; }
    void ForgetDisplayObject(const CVoDivDispObject* object);
    void ReconnectAudio();

    CNfVis& GetVis() const { return setup_.vis; }
    CVoDivDisplayMgr& GetManager() const;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CVoDivDisplaySettings - nfguilib\\VoDivDisplay"; }

private:
    void CopyParameters();
    void OfferAudioSources();
    void OfferChannels(CNfAudioSet& set);
    std::string CurrentKeyOf(const CNfParameter& parameter) const;

    const CVoDivDisplaySettingsSetup setup_;
    std::vector<std::unique_ptr<CNfParameter>> copies_;
    CNfParameterList parameters_;
    CNfParameterList pageParameters_;
    CVoDivAudioSetHelperSSS audioSelection_;
    std::map<const CNfAudioSet*, std::deque<CSelectorItemList>> channelSets_;  // one list for each selector
    CVoDivDispObject* displayObject_ = nullptr;
};

class CVoDivDisplaySettingsOscilloscope : public CVoDivDisplaySettings {
public:
    using CVoDivDisplaySettings::CVoDivDisplaySettings;
    int GetSourceMode() const override { return 1; }
    bool AcceptsSet(const CNfAudioSet& set) const override;
};

// Its filters are made for 44.1 and 48 kHz, so of a composite it takes the decoded channels.
class CVoDivDisplaySettingsRTA : public CVoDivDisplaySettings {
public:
    using CVoDivDisplaySettings::CVoDivDisplaySettings;
    int GetSourceMode() const override { return 1; }
    int GetChannelGroup() const override { return kNfAudioGroupListening; }
    bool AcceptsSet(const CNfAudioSet& set) const override;
    bool AcceptsChannel(const CNfAudioChannel& channel) const override;
};

class CVoDivDisplaySettingsSpectrum : public CVoDivDisplaySettings {
public:
    using CVoDivDisplaySettings::CVoDivDisplaySettings;
    int GetSourceMode() const override { return 1; }
    bool AcceptsSet(const CNfAudioSet& set) const override;
};

}  // namespace nfgui
