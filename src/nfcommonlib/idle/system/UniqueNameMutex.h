#pragma once

#include <string>

#include "platform/threads/NamedObjects.h"

// Idle; platform::CUniqueName (threads/NamedObjects.h) is what runs. The single-instance lock of programs: a name that
// one holder has at a time among the programs of a user. It is free again as soon as its holder ends, also by a crash.
class CUniqueNameMutex {
public:
    virtual ~CUniqueNameMutex() = default;

    // False when somebody holds the name already, this process included.
    [[nodiscard]] bool Create(const std::string& name) { return name_.Acquire(name); }
    bool IsOpen() const { return name_.IsHeld(); }
    void Close() { name_.Release(); }

private:
    platform::CUniqueName name_;
};
