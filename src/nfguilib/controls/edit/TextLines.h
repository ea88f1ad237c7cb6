#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

// A text cut into the lines of an edit box. It translates between positions in the text and pixels along a line.
class CTextLines {
public:
    struct Format {
        const CTypeFace* typeFace = nullptr;
        int width = 0;
        bool wraps = false;  // else there is one line, whatever the text holds
        HorizontalAlign align = HorizontalAlign::Left;
    };
    struct Line {
        int start = 0;
        int end = 0;  // before its line break; a wrapped line keeps its last spaces, and ends where the next starts
    };

    void Break(std::string text, const Format& format);

    int GetCount() const { return static_cast<int>(lines_.size()); }  // at least 1
    const Line& GetLine(int line) const { return lines_[static_cast<size_t>(line)]; }
    std::string_view GetText(int line) const { return Slice(GetLine(line).start, GetLine(line).end); }
    int FindLine(int position) const;  // the later one where a line is wrapped

    int GetX(int line, int position) const;   // of the nearest position that the line has
    int FindPosition(int line, int x) const;  // the nearest

private:
    std::string_view Slice(int start, int end) const;
    int Measure(int start, int end) const;
    int Next(int position) const;  // behind the character there
    int FindLastFitting(int start, int end, int width) const;
    int FindWrap(int start, int end) const;

    std::string text_;
    Format format_;
    std::vector<Line> lines_ = {Line{}};
};

}  // namespace nfgui
