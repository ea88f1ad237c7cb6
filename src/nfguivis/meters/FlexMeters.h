#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "nfguivis/meters/FlexMetersLayout.h"
#include "nfguivis/meters/objects/FlexMetersBar.h"
#include "nfguivis/meters/objects/FlexMetersScale.h"
#include "nfguivis/meters/objects/FlexMetersText.h"

namespace nfgui {

class CFlexMeters_Draw3dFrameCallback {
public:
    virtual ~CFlexMeters_Draw3dFrameCallback() = default;
    virtual void Draw3dFrame(const Rect& inMeter) = 0;
};

// A row of bars, scales and text cells that lays itself out and draws only what has changed. One thread at a time.
//
//     CFlexMetersSettings settings = meters.Reset();
//     settings.rect = area;
//     meters.SetSettings(settings);
//     meters.AddScale().fixedSize = 20;
//     CFlexMeters_BarObject& bar = meters.AddBar();
//     meters.Layout();
//     meters.DrawGroupFrames(meters);  // and labels, and whatever else never moves
//     meters.SaveBackground();
//     ...
//     bar.levels[0].value = 500;
//     meters.Draw(window);
class CFlexMeters : public CFlexMeters_Draw3dFrameCallback {
public:
    CFlexMetersSettings Reset();  // deletes the objects, and hands out the default settings
    void Clear();
    void SetSettings(const CFlexMetersSettings& settings) { settings_ = settings; }
    const CFlexMetersSettings& GetSettings() const { return settings_; }

    CFlexMeters_BarObject& AddBar() { return AddObject<CFlexMeters_BarObject>(); }
    CFlexMeters_GradationObject& AddScale() { return AddObject<CFlexMeters_GradationObject>(); }
    CFlexMeters_TextObject& AddText() { return AddObject<CFlexMeters_TextObject>(); }

    int GetObjectCount() const { return static_cast<int>(objects_.size()); }
    CFlexMeters_Object* GetObject(int index) const;  // these four are null where there is none
    CFlexMeters_BarObject* GetBar(int index) const { return dynamic_cast<CFlexMeters_BarObject*>(GetObject(index)); }
    CFlexMeters_GradationObject* GetScale(int index) const;
    CFlexMeters_Object* HitTest(Point inMeter) const;

    void Layout();
    void PrepareObjects();  // again, after colours or a scale's values were changed
    bool AreScalesDropped() const { return layout_.areScalesDropped; }

    // --- What never moves. It is drawn into the external bitmap, or else the back buffer -----------------------------
    CBitmapDC& GetBitmap() { return settings_.externalBitmap ? *settings_.externalBitmap : backBuffer_; }
    Point GetOrigin() const { return settings_.externalBitmap ? settings_.rect.Origin() : Point{}; }  // in that bitmap
    void DrawGroupFrames(CFlexMeters_Draw3dFrameCallback& painter) const;
    void Draw3dFrame(const Rect& inMeter) override;  // a black, sunken one
    Rect GetGroupRect(int first, int last) const;    // the place for the label of these objects, in that bitmap
    void DrawGroupLabel(int first, int last, std::string_view text);
    void SaveBackground();

    // --- The objects. Nothing is drawn before the layout -------------------------------------------------------------
    void Draw(CBitmapDC& target);  // the whole meter, by way of its own bitmap
    // Straight into a bitmap that still holds what was drawn last. Answers the area that has changed there.
    Rect DrawObjectsInto(CBitmapDC& target);
    void Invalidate();  // it does not

private:
    template <class Object>
    Object& AddObject() {
        auto object = std::make_unique<Object>();
        Object& added = *object;
        added.index = GetObjectCount();
        added.skin = settings_.skin;
        objects_.push_back(std::move(object));
        return added;
    }
    Rect DrawObjects(CBitmapDC& target, Point origin);

    CFlexMetersSettings settings_;
    std::vector<std::unique_ptr<CFlexMeters_Object>> objects_;
    FlexMetersLayout layout_;
    bool isLaidOut_ = false;
    CBitmapDC backBuffer_;
    CBitmapDC background_;
};

}  // namespace nfgui
