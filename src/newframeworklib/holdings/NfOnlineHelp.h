#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CNfObjectMgr;
namespace platform {
struct EmbeddedFile;
}  // namespace platform

struct CNfOnlineHelpEntry {
    std::string id, text;
};

// Help texts by their id, which ignores case. It is filled before anyone reads and has no lock; in a client it belongs
// to the GUI thread. The text form:
//
//     ; a comment
//     %id=agc_attack
//     The lines up to the next directive are the help text.
//     %assign_id="/i0/c1/agc.atk","agc_attack",0
//     %assign_id="ppid_mpx_output","composite"
//
// An assignment gives a parameter (by object path) or an audio set ("ppid_" and its key) its help id. Bands and slots
// can share a text: "rds_af#" stands for every id that has a number in that place.
class CNfOnlineHelpMgr {
public:
    void LoadText(const std::string& text);                         // a known id gets the new text
    void LoadFiles(std::span<const platform::EmbeddedFile> files);  // that the program carries, in UTF-8
    void SetEntry(const std::string& id, const std::string& text);
    // The tree calls it when it is finalised. Targets that it doesn't have are dropped.
    void ApplyAssignments(CNfObjectMgr& tree);

    const CNfOnlineHelpEntry* Find(const std::string& id);  // null when there is none
    const std::deque<CNfOnlineHelpEntry>& GetEntries() const { return entries_; }

    // For the authors of help texts: notes every id that is looked up, in the text form.
    void SetRecording(bool on) { isRecording_ = on; }
    void AppendRecordLine(const std::string& line);
    std::string GetRecord() const { return record_; }
    void ClearRecord() { record_.clear(); }

    // --- Idle: no program switches these on ---
    [[nodiscard]] bool LoadCompressed(const void* data, int size);  // a zlib stream; false loads nothing
    void SetWanted(bool on) { isWanted_ = on; }                     // the operator has switched help on
    bool IsWanted() const { return isWanted_; }

private:
    struct Assignment {
        std::string target, helpId;
        int subIndex = 0;
    };
    void ReadAssignment(std::string_view arguments);

    std::deque<CNfOnlineHelpEntry> entries_;
    std::unordered_map<std::string, size_t> positions_;  // by lower-case id
    std::vector<Assignment> assignments_;
    std::string record_;
    bool isRecording_ = false;
    bool isWanted_ = false;
};
