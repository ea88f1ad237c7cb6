#pragma once

#include <memory>

class CNfObjectServer;
class CNfParameter;

namespace nfgui {

class CNfMenuBase;
class CNfMenuDisplay;

// What menus ask of their window, which outlives them.
class CNfMenuHost {
public:
    virtual CNfObjectServer& GetTree() = 0;
    virtual CNfMenuDisplay& GetDisplay() = 0;

    // The line that suits a parameter, or what stands in for a placeholder; null when there is none.
    virtual std::unique_ptr<CNfMenuBase> MakeItem(CNfParameter& parameter) = 0;
    virtual bool MayAccess(const CNfParameter& parameter) = 0;  // the current user
    virtual bool BelongsHere(const CNfParameter& parameter) = 0;

    virtual int GetCurrentUser() = 0;           // 0 is the administrator
    virtual void SetCurrentUser(int user) = 0;  // the menus are built anew a moment later, and the root is shown

protected:
    ~CNfMenuHost() = default;
};

}  // namespace nfgui
