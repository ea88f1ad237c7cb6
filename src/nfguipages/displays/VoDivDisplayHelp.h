#pragma once

class CNfAudioChannel;
class CNfAudioSet;
struct CNfMeterSource;

namespace nfgui {

class CVoDivDispObject;
struct COnlineHelpContent;
struct CSelectorItem;

enum class DisplayPageList { Display, Category, Instrument };

// An entry of one of the selectors that lead to an audio source.
struct AudioSourceEntry {
    enum Step { kAudioList, kCategory, kSet, kChannel };

    Step step;
    const CSelectorItem& item;           // of a list or category, the identifier of its text is the name
    int number = 0;                      // in its selector
    CNfAudioSet* set = nullptr;          // of a set, and of a channel
    CNfAudioChannel* channel = nullptr;  // of a channel
};

// The questions that displays and their pages put to the online help. Each answers whether it has filled in the record.
class CVoDivDisplayHelp {
public:
    virtual ~CVoDivDisplayHelp() = default;

    virtual bool GetDisplayHelp(const CVoDivDispObject& display, COnlineHelpContent& help) = 0;
    // The meter under the pointer may be null.
    virtual bool GetMetersHelp(const CVoDivDispObject& display, const CNfMeterSource* meter,
                               COnlineHelpContent& help) = 0;
    virtual bool GetDisplayPageHelp(DisplayPageList list, const CSelectorItem& entry, COnlineHelpContent& help) = 0;
    virtual bool GetCustomDisplayHelp(const AudioSourceEntry& entry, COnlineHelpContent& help) = 0;
    virtual bool GetAudioSetHelperHelp(const AudioSourceEntry& entry, COnlineHelpContent& help) = 0;
    // Without an entry, about the choice of the sound device.
    virtual bool GetAudioMonHelp(const AudioSourceEntry* entry, COnlineHelpContent& help) = 0;
};

}  // namespace nfgui
