#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/threads/Clock.h"
#include "stereogen/rds/text/RdsString.h"
#include "stereogen/rds/text/RtPlusTag.h"

// Text scripts. A script is a row of items between slashes: "2s:NEWS/2s:AT/2s:NINE". What stands before the first colon
// of an item says how long its pages are shown (RdsTextSlot.h). "<" and ">" scroll the text, "|" and "||" split it into
// pages. A backslash makes the next character plain text or starts one of
//   \T2h \T02m \T02s   local time: h or u (12 hours), m, s, a; \D2d \D2m \D4y  date; the number is the width
//   \R"file" \F"file"  the text of a file, as it is or as script; \r and \f keep its small letters
//   \+04 ... \-        marks the content type for RadioText Plus; also TI, AR, UR, WW

inline constexpr int kRdsScriptLength = 8192;

// A script under way. Files that it names as script are put into the text.
struct RdsScriptCursor {
    RdsString text{kRdsScriptLength};
    int position = 0;  // where the next item begins
    bool moreItems = false;
    bool usedFiles = false;

    bool IsAtEnd() const { return position >= text.Length(); }
};

struct RdsScriptItem {
    RdsString timing{kRdsScriptLength};
    RdsString text{kRdsScriptLength};
    int scrollCount = 0;  // positive: to the left
    int barCount = 0;
    bool isWholeScript = false;  // the only item, and without files
    bool hasTags = false;
    RtPlusTags tags;  // those found

    void Clear();
};

// At most maxBytes of a text file; empty when it cannot be read.
using RdsFileReader = std::function<std::string(const std::string& path, int maxBytes)>;

enum class RdsExpandResult { Done, NeedsFile };

// Expands the item at the cursor and moves on behind it. Without a reader it stops at the first file command: item and
// cursor must then be restored and expanded again with one.
RdsExpandResult RdsExpandItem(RdsScriptCursor& cursor, RdsScriptItem& item, const platform::SystemTime& localTime,
                              bool collectTags, const RdsFileReader* reader);

// Puts a backslash before each of the characters, so that a text from outside stays text within a script.
std::string RdsEscapeText(std::string_view text, std::string_view characters);
inline constexpr std::string_view kRdsScriptCharacters = "/:<>\\|";

// A script from outside without its file commands.
std::string RdsDropFileCommands(std::string_view script);
