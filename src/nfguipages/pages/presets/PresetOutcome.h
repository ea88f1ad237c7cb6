#pragma once

#include <functional>
#include <optional>
#include <string>

#include "newframeworklib/presets/NfPresetManager.h"
#include "nfcommonlib/timers/GuiTimer.h"
#include "nfguilib/text/TypeFace.h"
#include "nfguipages/base/GuiWatch.h"

namespace nfgui {

TextColour GetUserPresetColour(const CNfPresetEntry& entry);  // in lists

// These are for a core that has presets.
std::string GetCurrentPresetName(const CNfCoreDescriptor& core);  // without the modified mark
// Names that would make the same file are the same preset.
std::optional<CNfPresetEntry> FindPresetEntry(CNfCoreDescriptor& core, const std::string& name);

// Finds out what became of a request to save or delete a preset. The engine does not answer these; it only changes the
// core's preset list and name, and says nothing when it refuses. A new request replaces the last. GUI thread.
class CPresetOutcome : private CGuiTimer_Handler {
public:
    enum class Result { Done, Failed, NoAnswer };
    using Handler = std::function<void(Result)>;

    static constexpr const char* kNoAnswerText = "No answer from the engine";

    CPresetOutcome();

    void AwaitSaved(CNfCoreDescriptor& core, const std::string& name, Handler handler);
    void AwaitDeleted(CNfCoreDescriptor& core, const std::string& name, Handler handler);

private:
    void Await(CNfCoreDescriptor& core, std::function<bool()> isDone, Handler handler);
    void OnNameNotice(const CNfParameter& name, int kind);
    void OnGuiTimer(CGuiTimer* timer) override;
    void Finish(Result result);

    std::function<bool()> isDone_;
    Handler handler_;
    CGuiTimer limit_;
    CGuiParameterWatch nameWatch_;
    CGuiCoreWatch coreWatch_;
};

}  // namespace nfgui
