#pragma once

#include <atomic>
#include <memory>
#include <span>
#include <string>

#include "newframeworklib/audio/NfAudioClient.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfguilib/graphics/Drawing.h"
#include "nfguilib/messages/WindowMessage.h"
#include "nfguipages/displays/DisplayAudioDelay.h"

class CNfObjectServer;
class CNfParameter;
class CNfParameterCallback;
class CNfVis;
struct CNfMeterSource;

namespace nfgui {

class CDisplayControl;
class CDropListItemList;
class CSkinBase;
class CVirtualWindowManager;
class CVoDivDispObject;
class CVoDivDisplayHelp;
class CVoDivDisplaySettings;
class CVoDivDisplay_Callback;
struct COnlineHelpContent;

struct CVoDivDispObjectNotify {
    enum Action { kSelect = 0, kOpen = 1, kReleased = 2, kHelp = 6 };  // open: a double click

    CVoDivDispObject* display = nullptr;
    Action action = kSelect;
    // For kHelp, which only meters send: the meter under the pointer, if any, and the answer to be filled in.
    const CNfMeterSource* meter = nullptr;
    COnlineHelpContent* help = nullptr;
};

class CVoDivDispObjectCallback {
public:
    virtual ~CVoDivDispObjectCallback() = default;
    virtual void OnDispObjectNotify(const CVoDivDispObjectNotify& notify) = 0;  // may place or delete the displays
};

// Where a display stands and what it shows. Everything is borrowed; help and owner may be absent.
struct CVoDivDispObjectPlacement {
    CVoDivDisplaySettings* settings = nullptr;
    CVoDivDisplay_Callback* displayCallback = nullptr;
    CVirtualWindowManager* window = nullptr;
    CNfVis* vis = nullptr;
    CNfObjectServer* client = nullptr;
    CVoDivDisplayHelp* help = nullptr;
    CVoDivDispObjectCallback* owner = nullptr;
    Rect rect;
    bool selected = false;
    int index = -1;
    bool repaint = true;  // the caller presents the whole area afterwards
    bool force = false;   // attach although the rectangle is the same
    bool mono = false;    // the skin has no colours
};

// The base of every live display. It keeps the display's place and drawing surface, and hands it the audio of the
// chosen source, delayed so that what is seen belongs to what is heard.
//
//     class CLevelDisplay : public CVoDivDispObject {
//         int GetKind() const override { return eNfVis_Oscilloscope; }
//         void OnAttach() override { CreateControl(); }
//         void Redraw(bool) override { Present(); }
//         void Paint(CBitmapDC& bitmap, const Rect& area) override { ... }
//         void OnAudioBlockMono(std::span<const int32_t> samples) override { ... }
//     };
//
// A new kind gets its line in the table of VoDivDispObjectList.cpp. Everything runs on the GUI thread but the two
// OnAudioBlock operations and OnReset. A display is detached before it is deleted, and then gets no more audio.
class CVoDivDispObject : public CWindowMessageCallback, public CNfAudioClient {
public:
    CVoDivDispObject();
    ~CVoDivDispObject() override;

    // --- For the display list ----------------------------------------------------------------------------------------
    void Attach(const CVoDivDispObjectPlacement& placement);  // again after every change of size or settings object
    void Detach();
    void Tick(bool present);  // takes up what has changed since the last one, then calls Redraw
    virtual void SetSelected(bool selected, bool immediately);  // else at the next tick

    // --- For the settings and the window -----------------------------------------------------------------------------
    void ConnectAudio();  // to the source that the settings name now
    // NfKind::Loaded for every parameter before OnAttach; NfKind::ClientChanged after each change.
    virtual void OnParameter(CNfParameterCallback* /*source*/, CNfParameter& /*parameter*/, int /*kind*/) {}
    virtual void AddContextMenuItems(CDropListItemList& /*menu*/, int /*firstCommand*/) {}
    virtual void OnContextMenuCommand(int /*offset*/) {}

    virtual int GetKind() const = 0;  // eNfVis_...
    const CVoDivDispObjectPlacement& GetPlacement() const { return placement_; }
    bool IsActive() const { return isActive_; }

    bool OnWindowMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override;

protected:
    virtual void OnAttach() {}  // the placement is the new one; audio is connected afterwards
    virtual void OnDetach() {}
    virtual bool NeedsEveryTick() const { return false; }  // else it is redrawn at every second one
    virtual void RedrawNow() { Redraw(true); }
    virtual void Redraw(bool present) = 0;  // present: although nothing has changed
    // The bitmap is the window's and holds the last picture with its frame. The area is the placement's rectangle.
    virtual void Paint(CBitmapDC& /*bitmap*/, const Rect& /*area*/) {}

    // Another source, or the same one with another rate or title. GetChannel() is null while there is none.
    virtual void OnAudioFormatChanged() {}
    // On the thread that delivers audio: TryLock `lock_`, and lose the block when it is busy. Is24Bit() tells the
    // scale. OnReset, of the audio client, also tells that the delay has changed.
    virtual void OnAudioBlock(std::span<const int32_t* const> /*channels*/, int /*frames*/) {}
    virtual void OnAudioBlockMono(std::span<const int32_t> /*samples*/) {}

    void CreateControl();  // a new drawing surface; it is painted at once
    void Present();        // calls Paint, draws the frame and shows both

    const CSkinBase& GetSkin() const;
    int PickFontId() const;  // the kind of typeface for a title in a display of this size
    bool IsLarge() const;    // enough for a title
    std::string SourceCaption() const;
    CNfParameter* FindSetting(const char* key) const;  // null when the instrument has none of that name
    // For displays that read the engine's history instead of audio: how far back lies what is heard now.
    int GetHistoryDelayMs() const;

    bool AskForHelp(COnlineHelpContent* help) const;
    void NotifyOwner(CVoDivDispObjectNotify notify);  // this display may be gone afterwards

    CSimpleCritSec lock_{"CVoDivDispObject::Mutex"};  // for the derived display; never taken here
    CVoDivDispObjectPlacement placement_;

private:
    void OnAudio(const int32_t* const* buffers, int channels, int frames) final;
    void OnAudioChannel(const int32_t* buffer, int frames) final;
    void OnAudio2(const int32_t* const* buffers, int channels, int frames) final;
    void OnAudioChannel2(const int32_t* buffer, int frames) final;
    void OnSourceChanged() final { isFormatStale_ = true; }
    void OnTitleChanged() final { isFormatStale_ = true; }
    void OnAttached() final;

    void PassBlock(bool isTimed, std::span<const int32_t* const> buffers, int frames);
    void FollowMonitoring();
    int GetMeterDelayMs() const;

    std::unique_ptr<CDisplayControl> control_;
    CDisplayAudioDelay delay_;
    int delayMs_ = 0;
    bool isSelectionPending_ = false;
    bool skipsTick_ = false;
    std::atomic<bool> isActive_{false};
    std::atomic<bool> takesTimedPath_{false};  // blocks when they are due, not when they arrive
    std::atomic<bool> isFormatStale_{false};
};

}  // namespace nfgui
