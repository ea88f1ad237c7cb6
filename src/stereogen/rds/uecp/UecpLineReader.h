#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

// Command lines out of what a connection brings, wherever that is cut. A line ends at CR, LF or a zero; empty
// ones don't count. Some clients send no line ends, but each command by itself: there the next one ends it.
class UecpLineReader {
public:
    using Take = std::function<void(std::string_view line)>;

    void Read(std::span<const uint8_t> bytes, const Take& take);

    // After a long pause, and at the end of a connection, what is left is a line.
    void End(const Take& take, bool hasLineEnd = false);
    bool HasRest() const { return !rest_.empty(); }

private:
    std::string rest_;
    bool hasLineEnds_ = false;  // the line before had one, also on another connection: many open one for each title
};
