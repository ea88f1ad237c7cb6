#include "newframeworklib/holdings/NfOnlineHelp.h"

#include <cstdlib>
#include <sstream>
#include <utility>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/EmbeddedFile.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr int kMaxTextBytes = 16 << 20;
constexpr std::string_view kIdDirective = "%id=", kAssignDirective = "%assign_id=", kAudioSetPrefix = "ppid_";
constexpr const char* kLineEnd = "\r\n";

std::string WithoutNumbers(const std::string& key) {
    std::string out;
    for (const char c : key) {
        if (!IsDigit(c) || !out.ends_with('#')) out += IsDigit(c) ? '#' : c;
    }
    return out;
}

}  // namespace

void CNfOnlineHelpMgr::LoadText(const std::string& text) {
    CNfOnlineHelpEntry open;
    const auto close = [&] {
        TrimRight(open.text, kLineEnd);
        SetEntry(open.id, open.text);
        open = {};
    };
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        TrimRight(line, "\r");
        if (line.starts_with(';')) continue;
        if (!line.starts_with('%')) {
            open.text += line + kLineEnd;
            continue;
        }
        close();
        if (line.starts_with(kIdDirective)) open.id = TrimmedCopy(line.substr(kIdDirective.size()));
        if (line.starts_with(kAssignDirective)) ReadAssignment(line.substr(kAssignDirective.size()));
    }
    close();
}

void CNfOnlineHelpMgr::LoadFiles(std::span<const platform::EmbeddedFile> files) {
    for (const platform::EmbeddedFile& file : files) LoadText(platform::TextFromUtf8(file.bytes));
}

bool CNfOnlineHelpMgr::LoadCompressed(const void* data, int size) {
    ZlibUtility zlib;
    zlib.SetMaxOutput(kMaxTextBytes);
    if (!zlib.Decompress(data, size)) return false;
    LoadText(std::string(zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength()));
    return true;
}

void CNfOnlineHelpMgr::SetEntry(const std::string& id, const std::string& text) {
    if (id.empty()) return;
    const auto [position, isNew] = positions_.try_emplace(ToLowerString(id), entries_.size());
    if (isNew) entries_.emplace_back();
    entries_[position->second] = {id, text};
}

void CNfOnlineHelpMgr::ReadAssignment(std::string_view arguments) {
    const std::vector<std::string> fields = SplitCommaList(arguments);
    if (fields.size() < 2) return;
    assignments_.push_back({fields[0], fields[1], fields.size() > 2 ? std::atoi(fields[2].c_str()) : 0});
}

void CNfOnlineHelpMgr::ApplyAssignments(CNfObjectMgr& tree) {
    for (const Assignment& assignment : std::exchange(assignments_, {})) {
        const char* const target = assignment.target.c_str();
        if (assignment.target.starts_with(kAudioSetPrefix)) {
            CNfAudioSet* const set = tree.GetMasterAudioList()->FindAudioSet(target + kAudioSetPrefix.size());
            if (set) set->helpId = assignment.helpId;
        } else if (CNfParameter* const parameter = tree.FindParameterByPath(target)) {
            parameter->helpId = assignment.helpId;
            parameter->helpSubIndex = assignment.subIndex;
        }
    }
}

const CNfOnlineHelpEntry* CNfOnlineHelpMgr::Find(const std::string& id) {
    if (id.empty()) return nullptr;
    AppendRecordLine(std::string(kIdDirective) + id);
    auto found = positions_.find(ToLowerString(id));
    if (found == positions_.end()) found = positions_.find(WithoutNumbers(ToLowerString(id)));
    return found != positions_.end() ? &entries_[found->second] : nullptr;
}

void CNfOnlineHelpMgr::AppendRecordLine(const std::string& line) {
    if (isRecording_) record_ += line + kLineEnd;
}
