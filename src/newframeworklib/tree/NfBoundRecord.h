#pragma once

#include <functional>
#include <utility>

#include "newframeworklib/params/NfCopyBound.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// When a bound record is applied. Both kinds are also applied once when the settings have been loaded.
enum class NfApply {
    AtOnce,    // by the thread that changed a value, before its call returns
    Together,  // by the tree's maintenance thread a moment later, once for all that changed meanwhile
};

// The way from parameters to a block that processes audio: a record whose fields are bound to parameters, and a
// function that is given a copy of it after every change.
//
//     CNfBoundRecord<Levels> levels_{"CMonitor", [this](const Levels& levels) { handover_.Publish(levels); }};
//     ...
//     levels_.Declarer(tree).Declare(kRows);
//
// Copying and applying happen under one lock, so of several threads that change values at once the last one applies
// all their changes. The function runs on any thread but an audio thread, and must not set parameters of this record.
template <class Record>
class CNfBoundRecord : public CNfParameterCallback {
public:
    using Apply = std::function<void(const Record&)>;

    CNfBoundRecord(const char* name, Apply apply, NfApply when = NfApply::AtOnce)
        : name_(name), apply_(std::move(apply)), when_(when) {}

    // While the tree is built. The listener hears every notice about these parameters, after the record was applied:
    // for commands, and for values that must be answered by setting others.
    CNfTableDeclarer Declarer(CNfBuilder& tree) { return CNfTableDeclarer(tree, this, fields_); }
    Record& GetFields() { return fields_; }  // for initial values, and parameters that no table declares
    void SetListener(CNfParameterCallback* listener) { listener_ = listener; }

    Record GetCopy() const { return NfCopyBound(fields_); }

    // Also for the owner, when something else has changed that its function depends on.
    void ApplyNow() {
        const CGrabSimpleMutex grab(&lock_, "ApplyNow");
        apply_(GetCopy());
    }

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override {
        const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged;
        const bool isDue = parameter ? isChange && when_ == NfApply::AtOnce
                                     : kind == NfKind::Loaded || (isChange && when_ == NfApply::Together);
        if (isDue) ApplyNow();
        if (listener_) listener_->NfParameterCallback(source, parameter, kind, data);
    }
    const char* GetCallbackName() override { return name_; }

private:
    const char* const name_;
    const Apply apply_;
    const NfApply when_;
    CNfParameterCallback* listener_ = nullptr;
    CSimpleMutex lock_{name_};
    Record fields_{};
};
