#pragma once

#include <string>

#include "nfguipages/displays/VoDivDispObject.h"

class CNfAudioChannel;

namespace nfgui {

class CTypeFace;

// What the displays of one audio channel share: whenever the place, a setting or the source changes, they are
// configured anew from all three. Without a channel, or too small, they are black.
class CVoDivAnalyser : public CVoDivDispObject {
public:
    void OnParameter(CNfParameterCallback*, CNfParameter&, int kind) override;

protected:
    virtual void Configure(const CNfAudioChannel& channel) = 0;
    virtual void ForgetSignal() = 0;  // another source, or another rate; Configure follows
    virtual bool HasNews() const = 0;
    virtual void PaintSignal(CBitmapDC& bitmap) = 0;

    double GetSetting(const char* key) const;
    int GetWholeSetting(const char* key) const { return static_cast<int>(GetSetting(key)); }

    const std::string& GetTitle() const { return title_; }  // empty where there is no room
    const CTypeFace& GetTitleFace() const;
    void DrawTitle(CBitmapDC& bitmap, Point at, Pixel colour) const;  // white in the monochrome skin

private:
    void OnAttach() final;
    void OnAudioFormatChanged() final { Reconfigure(); }
    void Redraw(bool present) final;
    void Paint(CBitmapDC& bitmap, const Rect& area) final;
    void Reconfigure();

    const CNfAudioChannel* channel_ = nullptr;  // that it is configured for
    int sampleRate_ = 0;
    bool isStale_ = false;
    std::string title_;
};

}  // namespace nfgui
