#pragma once

#include <cstdint>
#include <deque>
#include <variant>
#include <vector>

#include "newframeworklib/vis/meters/NfMeterData.h"

class CNfMeterDataItemSource;
class CNfMeterSourceDesc;
class CNfVisMeters;

struct CNfMeterVisibility {
    CNfMeterSourceDesc* desc;
    bool shown;
};

// An engine block that has meters. All calls come on the vis thread, in this order for each refresh.
class CNfMeterSourceCallback {
public:
    virtual ~CNfMeterSourceCallback() = default;

    // Phase 0: take over the values that the items show. Phase 1 follows while no audio comes: empty the bars.
    virtual void OnMeterRefresh(CNfVisMeters*, int /*phase*/) {}
    // Once for each item: to grey it, or to rebuild its text.
    virtual void OnMeterItem(CNfMeterDataItemSource*) {}
    // Which of its meters are there now; asked at first and after PublishMeterData. All come as shown.
    virtual void OnMeterVisibility(std::vector<CNfMeterVisibility>&) {}

    // --- Idle: no program switches these on ---
    virtual void OnMeterSpare() {}
};

// An item together with the variable that it shows.
class CNfMeterDataItemSource : public CNfMeterDataItem {
public:
    // The owner's variable. It is read on the vis thread, after OnMeterRefresh has filled it.
    using Variable = std::variant<std::monostate, const int8_t*, const uint8_t*, const int16_t*, const uint16_t*,
                                  const int32_t*, const float*, const CStringAbbr*>;

    // Shows (v + offset) * factor + base.
    void SetScaling(float offset, float factor, float base);
    void ReadValue();         // constants stay
    void SetGrey(bool isOn);  // from OnMeterItem; only colours of levels can be grey

    int link = 0;       // for the owner
    float decay = 0;    // above 0 the value falls by this factor a refresh at most
    bool once = false;  // read when the meter is declared, and never again

private:
    friend class CNfMeterSourceDesc;
    struct Scaling {
        float offset, factor, base;
    };
    void Take(std::monostate) {}
    void Take(const CStringAbbr* text);
    template <class Number>
    void Take(const Number* number);

    Variable variable_;
    bool isScaled_ = false;
    Scaling scaling_{0, 1, 0};
};

// One meter, scale or text with its items. Blocks declare theirs with a table (NfMeterTable.h).
class CNfMeterSourceDesc : public NfMeterTraits {
public:
    explicit CNfMeterSourceDesc(CNfMeterSourceCallback* source) : source_(source) {}
    CNfMeterSourceDesc(const CNfMeterSourceDesc&) = delete;
    CNfMeterSourceDesc& operator=(const CNfMeterSourceDesc&) = delete;

    // The items live as long as the description.
    CNfMeterDataItemSource* AddDataItemSource(int32_t code);  // a constant: kind in the high half, value in the low one
    CNfMeterDataItemSource* AddDataItemSource(int kind, CNfMeterDataItemSource::Variable variable);
    CNfMeterDataItemSource* AddConstant(int kind, int value) {
        return AddDataItemSource(kind << 16 | static_cast<uint16_t>(value));
    }
    std::deque<CNfMeterDataItemSource>& GetItems() { return items_; }
    const std::deque<CNfMeterDataItemSource>& GetItems() const { return items_; }
    CNfMeterSourceCallback* GetSource() const { return source_; }

    int id = 0;  // by which the source recognises it: the number of a repeated one, from 0
    int instance = -1, core = -1;

private:
    CNfMeterSourceCallback* const source_;
    std::deque<CNfMeterDataItemSource> items_;
};
