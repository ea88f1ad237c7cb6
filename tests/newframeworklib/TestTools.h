#pragma once

#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "newframeworklib/params/NfParameter.h"

// Writes down what it is told, by any thread: "2:gain" for kind 2 of that parameter, "3:" for a notice without one.
class CRecorder : public CNfParameterCallback {
public:
    void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) override {
        std::string note = std::to_string(kind) + ":" + (parameter ? parameter->key : "");
        if (kind == NfKind::Command && data) note += "=" + std::string(static_cast<const char*>(data));
        const std::lock_guard guard(lock_);
        notes_.push_back(note);
    }
    std::vector<std::string> Take() {
        const std::lock_guard guard(lock_);
        return std::exchange(notes_, {});
    }

private:
    std::mutex lock_;
    std::vector<std::string> notes_;
};
