#pragma once

#include <vector>

#include "nfdraw/StretchIcon.h"
#include "nfguilib/windows/VirtualWindow.h"
#include "platform/threads/Clock.h"

namespace nfgui {

// Pictures that are shown in turn.
class CVoDivBrennLogoSequence {
public:
    explicit CVoDivBrennLogoSequence(std::initializer_list<const char*> pictureNames);

    void Advance(platform::TickMs now);
    int GetIndex() const { return index_; }
    const CBitmapDC& GetScaledFrame(Size size);  // premultiplied

private:
    struct Frame {
        CBitmapDC source;
        nfdraw::CStretchIcon scaled;
    };

    std::vector<Frame> frames_;
    int index_ = 0;
    std::optional<platform::TickMs> lastChange_;
};

// The appliance's logo, whose animation tells the state of the engine: 0 at rest, 1 active, 2 alarm.
class CVoDivBrennLogo : public CVirtualWindow {
public:
    void Create(CVirtualWindow* parent, CVirtualWindowManager& manager, const Rect& rect, int state);
    void SetState(int state);  // any other number changes nothing
    void SetRect(const Rect& rect) { Send({GM_SETRECT, 0, &rect}); }
    void Draw(bool present);

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    bool IsFrameDue();

    std::vector<CVoDivBrennLogoSequence> sequences_;
    int state_ = 0;
    std::optional<std::pair<int, int>> drawn_;  // state and frame
};

}  // namespace nfgui
