#pragma once

#include <memory>

#include "desktop/MouseHook.h"

struct _XDisplay;

namespace platform {

// The raw events of X's input extension, which every client gets in spite of focus and grabs. They come over a
// connection of their own, since SDL keeps those of its connection to itself.
class CRawMouse {
public:
    static std::unique_ptr<CRawMouse> Open();  // null when the server lacks the extension
    ~CRawMouse();
    CRawMouse(const CRawMouse&) = delete;
    CRawMouse& operator=(const CRawMouse&) = delete;

    int GetDescriptor() const;         // readable when there is something to read
    void Read(const MouseHook& take);  // what has arrived; does not wait

private:
    explicit CRawMouse(_XDisplay* display) : display_(display) {}

    _XDisplay* const display_;
};

}  // namespace platform
