#pragma once

#include <atomic>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CNfParameter;

namespace nfgpio {

struct ExecuteFlags {
    bool force = false;  // the state is applied though nothing has changed: GPI was switched on, or the engine started
    bool latched = false;  // the input is in latch mode
};

// One thing that an input or a daypart event can do; the operator picks one of its choices. This base is the function
// "Disable". Execute runs on the GPIO worker; titles and choices may be asked for by any thread.
class CNfGpiAction {
public:
    explicit CNfGpiAction(std::string key = "") : key_(std::move(key)) {}
    virtual ~CNfGpiAction() = default;

    const std::string& GetKey() const { return key_; }  // settings hold it; empty: the title's identifier

    virtual void Attach() {}  // when it joins a list
    virtual void Bind() {}    // when the tree is final
    virtual void Detach() {}  // undoes both, while the tree is still there

    virtual CStringAbbr GetTitle() const;
    virtual int GetChoiceCount() const { return 1; }
    virtual CStringAbbr GetChoice(int index) const;  // its identifier is the choice's key; choice 0 does nothing
    virtual void Execute(int /*choice*/, const std::string& /*key*/, ExecuteFlags) {}

    // The input's logical state is that of a switch, not of its contact.
    virtual bool FollowsToggle() const { return false; }
    virtual bool IsToggleOn() const { return false; }

    // Parameters that are grey for the operator while an input drives them.
    virtual int GetGraySourceCount() const { return 0; }
    virtual CNfParameter* GetGraySource(int /*index*/) const { return nullptr; }

    void SetChanged() { isChanged_ = true; }  // the choices have
    bool TestAndClearChanged() { return isChanged_.exchange(false); }
    void SetActive(bool isActive);  // it is the function of an enabled input

protected:
    // --- Idle: no program switches these on ---
    virtual void OnActivated() {}
    virtual void OnDeactivated() {}

private:
    const std::string key_;
    std::atomic<bool> isChanged_{false};
    bool isActive_ = false;
};

}  // namespace nfgpio
