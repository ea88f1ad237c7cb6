#include "nfcommonlib/idle/text/StringList.h"

#include "nfcommonlib/text/StringHelpers.h"

int CListClass::Add(const std::string& text) {
    list_.push_back(text);
    return GetCount();
}

std::string* CListClass::GetItem(int index) {
    return index >= 0 && index < GetCount() ? &list_[index] : nullptr;
}

void CListClass::Sort(bool descending) {
    SortStringList(list_, descending);
}
