#include "nfguipages/services/picker/SxChList.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {

CStringAbbr CSxChList::Row::GetColumnText(int column) const {
    CStringAbbr text;
    text = source.GetColumnText(column);
    return text;
}

CSxChList::CSxChList() {
    overflow_.source.name = "Too many results.";
}

void CSxChList::CopySourceList(CNfSxSrcList& sources) {
    {
        const CGrabSimpleMutex guard(sources.GetLock(), "CopySourceList");
        rows_.resize(sources.GetCount());
        for (int i = 0; i < std::ssize(rows_); ++i) rows_[i].source = *sources.GetItem(i);
    }
    ApplyFilter();
}

void CSxChList::SetSearchText(const std::string& text) {
    searchText_ = text;
    words_ = SplitString(text, ' ', {.unquote = true, .keepEmpty = true});
    for (std::string& word : words_) word = MakeKeyText(word);
    ApplyFilter();
}

bool CSxChList::Matches(const CNfSxSrcItem& source) const {
    return std::ranges::all_of(words_, [&](const std::string& word) {
        return std::ranges::any_of(source.searchTerms,
                                   [&](const std::string& term) { return term.find(word) != std::string::npos; });
    });
}

void CSxChList::ApplyFilter() {
    shown_.clear();
    hasOverflow_ = false;
    for (auto row = rows_.begin(); row != rows_.end() && !hasOverflow_; ++row) {
        if (Matches(row->source)) shown_.push_back(&*row);
        hasOverflow_ = IsFiltered() && shown_.size() == kMostMatches;
    }
}

const CNfSxSrcItem* CSxChList::GetSource(int index) const {
    return index >= 0 && index < std::ssize(shown_) ? &shown_[index]->source : nullptr;
}

uint32_t CSxChList::GetChannel(int index) const {
    const CNfSxSrcItem* const source = GetSource(index);
    return source ? source->channel : 0;
}

int CSxChList::FindIndexByChannel(uint32_t channel, bool nearest) const {
    const auto place =
        std::ranges::lower_bound(shown_, channel, {}, [](const Row* row) { return row->source.channel; });
    const bool isFound = place != shown_.end() && (nearest || (*place)->source.channel == channel);
    return isFound ? static_cast<int>(place - shown_.begin()) : -1;
}

CListControlItem_Interface* CSxChList::GetItem(int index) {
    if (GetSource(index)) return shown_[index];
    return hasOverflow_ && index == std::ssize(shown_) ? &overflow_ : nullptr;
}

}  // namespace nfgui
