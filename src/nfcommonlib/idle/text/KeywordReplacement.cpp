#include "nfcommonlib/idle/text/KeywordReplacement.h"

void CKeywordReplacement::SetCallback(CKeywordReplacement_Callback* callback, int32_t callerValue) {
    callback_ = callback;
    callerValue_ = callerValue;
}

void CKeywordReplacement::Replace(std::string& text) {
    if (!callback_) return;
    for (size_t start = 0; (start = text.find('<', start)) != std::string::npos;) {
        const size_t end = text.find('>', start);
        if (end == std::string::npos) return;
        std::string output;
        if (callback_->OnKeyword(*this, callerValue_, text.substr(start + 1, end - start - 1), output)) {
            text.replace(start, end - start + 1, output);
            start += output.size();
        } else {
            start = end;
        }
    }
}
