#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

class CNfParameter;

// Parameters in an order, with look-ups that ignore case and find the first. Does not own them. Changing a list is for
// one thread at a time; any number may read it afterwards.
class CNfParameterList {
public:
    void Add(CNfParameter* parameter);
    bool Remove(CNfParameter* parameter);  // false when it is not there
    void Clear();

    int GetCount() const { return static_cast<int>(items_.size()); }
    CNfParameter* GetItem(int i) const;  // null out of range
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

    CNfParameter* FindByName(const char* key) const;
    CNfParameter* FindByShortId(const char* id) const;

    int32_t GetInt(const char* key) const;  // 0 when missing

    // --- Idle: no program switches these on ---
    CNfParameter* FindByPath(const char* path) const;  // object path or lookup name
    CNfParameter* FindByPath(int instance, int core, const char* key) const;
    bool ContainsPath(const char* path) const { return FindByPath(path) != nullptr; }
    std::string GetText(const char* key) const;  // empty when missing

private:
    std::vector<CNfParameter*> items_;
    std::unordered_map<std::string, CNfParameter*> byName_;  // lower-case key to the first parameter that has it
};
