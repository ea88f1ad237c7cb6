#pragma once

namespace nfgui {

// What a page keeps while it is closed. The main window owns these and deletes them with itself.
class CVoDivAutoDelete {
public:
    virtual ~CVoDivAutoDelete() = default;
};

}  // namespace nfgui
