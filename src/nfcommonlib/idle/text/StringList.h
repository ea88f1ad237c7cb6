#pragma once

#include <string>
#include <vector>

// Idle; a std::vector and SortStringList do the same. A list of names or lines.
class CListClass {
public:
    virtual ~CListClass() = default;

    int Add(const std::string& text);  // returns the new count
    void Clear() { list_.clear(); }
    int GetCount() const { return static_cast<int>(list_.size()); }
    std::string* GetItem(int index);  // null when there is none; valid until the list changes
    std::vector<std::string>* GetList() { return &list_; }
    void Sort(bool descending);  // without regard to case

private:
    std::vector<std::string> list_;
};
