#pragma once

#include <atomic>
#include <span>

#include "newframeworklib/choices/NfMultistring.h"
#include "newframeworklib/texts/NfTitle.h"
#include "platform/threads/Clock.h"

class CNfBuilder;
class CNfParameter;
class CNfParameterCallback;

namespace nfgpio {

class CNfGpiItem;

// An alarm that outputs can follow.
struct CNfGpoSrc {
    const CNfParameter* alarm;
    CNfParameterMultistringItem item;  // its value is the position in the list of sources
};

// One output: a line of the back panel, a bit on the network or a status LED.
class CNfGpoDest {
public:
    // --- Filled in by whoever creates it ---
    CStringAbbr title = MakeTitle("Untitled|U/t");    // its identifier begins the keys
    CStringAbbr kindTitle = MakeTitle("GPO", "gpo");  // of its page
    CStringAbbr groupTitle;                           // of its section

    void CreateParameters(CNfBuilder& builder, const CNfGpiItem* echo,  // the input may be absent
                          CNfParameterCallback* owner);
    void OfferSources(std::span<const CNfGpoSrc> sources);

    bool UpdateOutput(std::span<const CNfGpoSrc> sources, platform::TickMs now);  // on the worker; true: a new level
    bool IsOn() const { return level_ == 1; }                                     // any thread

private:
    bool GetSourceState(std::span<const CNfGpoSrc> sources, platform::TickMs now) const;

    const CNfGpiItem* echo_ = nullptr;
    CNfParameter *label_ = nullptr, *source_ = nullptr, *invert_ = nullptr;
    std::atomic<int> level_{-1};  // before the first update
};

}  // namespace nfgpio
