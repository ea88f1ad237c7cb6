#pragma once

#include <cstdint>
#include <string>

class CNfObjectServer;
class CNfParameter;
class CNfSxSrcItem;
class CNfSxSrcList;

namespace nfgui {

// The audio-over-IP input that a placeholder "sxchpicker_..." stands for, as a channel list needs it.
class CSxReceiver {
public:
    CSxReceiver(CNfObjectServer& tree, const CNfParameter& placeholder);

    const std::string& GetId() const { return id_; }
    CNfSxSrcList* GetSources() const { return sources_; }  // null when the engine has no list for it
    CNfParameter* FindParameter(const char* suffix) const;

    // These need the list.
    std::string GetChannelText(const CNfSxSrcItem& source) const;
    std::string Describe(
        const CNfSxSrcItem& source) const;                // "21 - Studio @ Console", which the engine understands too
    uint32_t FindChannel(const std::string& text) const;  // of the source that it names; 0 when none is advertised

private:
    CNfObjectServer& tree_;
    const CNfParameter& placeholder_;
    const std::string id_;
    const int streamType_;
    CNfSxSrcList* sources_ = nullptr;
};

}  // namespace nfgui
