#pragma once

#include <string_view>
#include <vector>

// Growable text that keeps its memory. Given enough capacity at first, it never allocates again and may be filled on an
// audio thread.
class RdsString {
public:
    explicit RdsString(size_t capacity) { characters_.reserve(capacity); }

    void Clear() { characters_.clear(); }
    void Assign(std::string_view text) { characters_.assign(text.begin(), text.end()); }
    void Append(char character) { characters_.push_back(character); }
    void Append(std::string_view text) { characters_.insert(characters_.end(), text.begin(), text.end()); }

    std::string_view Text() const { return {characters_.data(), characters_.size()}; }
    int Length() const { return static_cast<int>(characters_.size()); }

private:
    std::vector<char> characters_;
};
