#include "aoip/sxrp/SxRP_CmdBase.h"

namespace aoip {

bool CSxRP_CmdBase::Command(const Tokens& tokens) {
    constexpr size_t kLongestQueue = 100;
    if (tokens.size() < 2) {
        Subscribe();
        SendPrint();
        return true;
    }
    if (!isInBatch_) return Apply(tokens);
    if (queue_.size() >= kLongestQueue) return false;
    queue_.push_back(tokens);
    return true;
}

bool CSxRP_CmdBase::Apply(const Tokens& tokens) {
    if (NeedsLogin() && !client_.mayWrite) return false;
    if (HandleWhole(tokens)) return true;
    bool isAnyAccepted = false;
    for (size_t i = 1; i < tokens.size(); ++i) {
        if (const std::optional<Attribute> attribute = SplitAttribute(tokens[i])) isAnyAccepted |= SetValue(*attribute);
    }
    return isAnyAccepted;
}

void CSxRP_CmdBase::BatchBegin() {
    isInBatch_ = true;
    queue_.clear();
}

void CSxRP_CmdBase::BatchEnd() {
    isInBatch_ = false;
    queue_.clear();
}

void CSxRP_CmdBase::BatchExecute() {
    for (const Tokens& tokens : queue_) Apply(tokens);
    BatchEnd();
}

}  // namespace aoip
