#include "nfguilib/controls/keyboard/OskBoard.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

// The tables hold capitals, in UTF-8.
struct LetterLayout {
    const char* name;
    const char* top;
    const char* middle;
    const char* bottom;
    const char* compactMiddle;
    const char* compactBottom;
};
constexpr LetterLayout kLetterLayouts[] = {
    {"EN", "QWERTYUIOP", "ASDFGHJKL;'", "ZXCVBNM,.-", "ASDFGHJKL;-", "ZXCVBNM,.'"},
    {"FR", "AZERTYUIOP", "QSDFGHJKL;'", "WXCVBNM,.-", "QSDFGHJKL-;", "WXCVBNM,.'"},
    {"DE", "QWERTZUIOP", "ASDFGHJKL;'", "YXCVBNM,.-", "ASDFGHJKL-;", "YXCVBNM,.'"},
    {"DV", ".,'PYFGCRL", "AOEUIDHTNS;", "-QJKXBMWVZ", "AOEUIDHTNS;", "-QJKXBMWVZ"},
    {"A-Z", "ABCDEFGHIJ", "KLMNOPQRS;'", "TUVWXYZ,.-", "KLMNOPQRS-;", "TUVWXYZ,.'"},
};

using Characters = std::vector<std::string>;  // row by row

Characters GetCapitals(const OskState& state) {
    if (state.layout == OskLayout::Fitaly) {
        if (state.page == OskPage::Symbols) return {"#£-!12", "$%'?34", "-+.:56", "{<'(78", "}>/)90"};
        if (state.page == OskPage::Accents) return {"ÅÄÖÜÁÀ", "ÂÃÇÑÆÈ", "ÉÊËÌÍÎ", "ÏÐØÒÔÕ", "ÙÚÛÝÞß"};
        return {"ZVCHWK", "FITALY", "NE", "GDORSB", "QJUMPX"};
    }
    if (state.page == OskPage::Numbers) return {"1234567890", "\\!?#.$%()=-", "_~<>@/*\";:"};
    if (state.page == OskPage::Accents) return {"ÅÄÖÜÁÀÂÃÇÑ", "ÆÈÉÊËÌÍÎÏÐ'", "ØÒÔÕÙÚÛÝÞß"};
    const LetterLayout& letters = kLetterLayouts[static_cast<size_t>(state.layout)];
    if (state.isCompact) return {letters.top, letters.compactMiddle, letters.compactBottom};
    return {letters.top, letters.middle, letters.bottom};
}

char ToSmall(char character) {
    const auto code = static_cast<unsigned char>(character);
    const bool isCapital = (code >= 'A' && code <= 'Z') || (code >= 0xC0 && code <= 0xDE);
    return isCapital ? static_cast<char>(code + ('a' - 'A')) : character;
}

Characters GetCharacters(const OskState& state, const COnScreenKeyboardParams& params) {
    const bool isSmall = state.shift == OskShift::Automatic ? !state.isWordStart : state.shift == OskShift::Small;
    Characters rows = GetCapitals(state);
    for (std::string& row : rows) {
        row = platform::TextFromUtf8(row);
        if (isSmall) std::ranges::transform(row, row.begin(), ToSmall);
        if (state.page != OskPage::Letters) continue;
        if (params.colonForApostrophe) std::ranges::replace(row, '\'', ':');
        if (params.backslashForSemicolon) std::ranges::replace(row, ';', '\\');
    }
    return rows;
}

constexpr float kMiddle = 0;  // as an edge width
constexpr float kIconScale = 0.7f;
constexpr float kDoneIconScale = 0.5f;

// Writes a board from left to right and from top to bottom. Widths are fractions of the row.
class CBoardWriter {
public:
    CBoardWriter(const OskState& state, const COnScreenKeyboardParams& params) : state_(state), params_(params) {}

    CBoardWriter& Row() {
        rows.emplace_back();
        return *this;
    }
    CBoardWriter& Gap(float width) { return Key(OSK_GAP, width); }
    CBoardWriter& Key(OskKeyKind kind, float width = kMiddle) {
        rows.back().push_back(MakeKey(kind, width));
        return *this;
    }
    CBoardWriter& Chars(std::string_view characters, float width = kMiddle, int units = 1) {
        for (const char character : characters) {
            rows.back().push_back({.edgeWidth = width, .widthUnits = units});
            rows.back().back().label = std::string(1, character);
        }
        return *this;
    }
    CBoardWriter& SpaceBar() { return Gap(0.01f).Chars(" ").Gap(0.01f); }
    CBoardWriter& AbortIfShown() { return params_.showAbort ? Key(OSK_ABORT, 0.20f) : *this; }

    std::vector<OskRow> rows;

private:
    OskKey MakeKey(OskKeyKind kind, float width) const {
        if (kind == OSK_DONE && params_.hideDone) return {.kind = OSK_GAP, .edgeWidth = width / 2};
        OskKey key{.kind = kind, .edgeWidth = width, .iconId = GetIcon(kind)};
        key.label.Variants = GetLabels(kind);
        if (key.iconId != SkinPicture::None) key.iconScale = kind == OSK_DONE ? kDoneIconScale : kIconScale;
        key.repeats = key.iconId != SkinPicture::None && kind != OSK_DONE && kind != OSK_NEWLINE;
        return key;
    }

    SkinPicture GetIcon(OskKeyKind kind) const {
        constexpr std::pair<OskKeyKind, SkinPicture> kIcons[] = {
            {OSK_BACKSPACE, SkinPicture::Backspace}, {OSK_NEWLINE, SkinPicture::Enter},
            {OSK_LEFT, SkinPicture::ArrowLeft},      {OSK_RIGHT, SkinPicture::ArrowRight},
            {OSK_UP, SkinPicture::ArrowUp},          {OSK_DOWN, SkinPicture::ArrowDown}};
        for (const auto& [each, icon] : kIcons) {
            if (each == kind) return icon;
        }
        return kind == OSK_DONE && params_.doneAsIcon ? SkinPicture::Close : SkinPicture::None;
    }

    std::vector<std::string> GetLabels(OskKeyKind kind) const {
        const bool isFitaly = state_.layout == OskLayout::Fitaly;
        switch (kind) {
            case OSK_LAYOUT:
                if (isFitaly) return {state_.isCompact ? "Fit" : "Fitaly"};
                return {kLetterLayouts[static_cast<size_t>(state_.layout)].name};
            case OSK_SHIFT:
                return {state_.shift == OskShift::Capitals ? "ABC" : state_.shift == OskShift::Small ? "abc" : "Abc"};
            case OSK_NUMBERS:
                return {"123"};
            case OSK_ACCENTS:
                return {"Accent", "Acc"};
            case OSK_SYMBOLS:
                return {state_.isCompact ? "Sym" : "Symbols"};
            case OSK_ABORT:
                return {"Abort"};
            case OSK_DONE:
                if (isFitaly) return {"Done", "Ok"};
                return {"Ok"};
            default:
                return {};
        }
    }

    const OskState& state_;
    const COnScreenKeyboardParams& params_;
};

void WriteStandardBoard(CBoardWriter& board, const Characters& characters, bool isMultiLine) {
    board.Row().Key(OSK_LAYOUT, 0.10f).Chars(characters[0]).Key(OSK_BACKSPACE, isMultiLine ? 0.20f : 0.10f);
    board.Row().Key(OSK_NUMBERS, 0.12f).Chars(characters[1]);
    if (isMultiLine) {
        board.Key(OSK_NEWLINE, 0.10f);
        board.Row().Key(OSK_SHIFT, 0.16f).Chars(characters[2]).Key(OSK_UP, 0.07f).Key(OSK_DONE, 0.07f);
        board.Row().Key(OSK_ACCENTS, 0.15f).SpaceBar().AbortIfShown();
        board.Key(OSK_LEFT, 0.07f).Key(OSK_DOWN, 0.07f).Key(OSK_RIGHT, 0.07f);
    } else {
        board.Row().Key(OSK_SHIFT, 0.16f).Chars(characters[2]).Gap(0.03f);
        board.Row().Key(OSK_ACCENTS, 0.15f).SpaceBar().Key(OSK_LEFT, 0.07f).Key(OSK_RIGHT, 0.07f);
        board.Gap(0.005f).AbortIfShown().Key(OSK_DONE, 0.10f);
    }
}

// The last characters of the rows move to wherever there is room.
void WriteCompactBoard(CBoardWriter& board, const Characters& characters, const COnScreenKeyboardParams& params) {
    const std::string_view middle = characters[1];
    const std::string_view bottom = characters[2];
    board.Row().Key(OSK_LAYOUT).Key(OSK_NUMBERS).Key(OSK_SHIFT).Key(OSK_ACCENTS).Key(OSK_BACKSPACE);
    if (!params.multiLine) {
        board.Row().Chars(characters[0]).Gap(0.04f);
        board.Row().Gap(0.02f).Chars(middle.substr(0, 10));
        board.Row().Gap(0.04f).Chars(bottom);
        board.Row().Chars(middle.substr(10), 0.10f).SpaceBar().Key(OSK_LEFT, 0.08f).Key(OSK_RIGHT, 0.08f);
        board.Gap(0.005f).AbortIfShown().Key(OSK_DONE, 0.10f);
        return;
    }
    board.Row().Chars(characters[0]).Chars(bottom.substr(9), 0.10f);
    board.Row().Gap(0.02f).Chars(middle.substr(0, 10)).Key(OSK_NEWLINE);
    board.Row().Gap(0.04f).Chars(bottom.substr(0, 8)).Key(OSK_UP, 0.09f);
    params.showAbort ? board.Chars(bottom.substr(8, 1), 0.09f) : board.Key(OSK_DONE, 0.10f);
    board.Row().Chars(middle.substr(10), 0.10f).SpaceBar();
    params.showAbort ? board.AbortIfShown().Key(OSK_DONE, 0.10f) : board.Chars(bottom.substr(8, 1), 0.09f);
    board.Key(OSK_LEFT, 0.09f).Key(OSK_DOWN, 0.09f).Key(OSK_RIGHT, 0.09f);
    if (!params.showAbort) board.Gap(0.01f);
}

void WriteFitalyBoard(CBoardWriter& board, const Characters& characters, const OskState& state) {
    constexpr std::array kLeadingKeys = {OSK_LAYOUT, OSK_SYMBOLS, OSK_CHAR, OSK_SHIFT, OSK_ACCENTS};
    constexpr std::array kTrailingKeys = {OSK_BACKSPACE, OSK_NUMBERS, OSK_LEFT, OSK_RIGHT, OSK_DONE};
    const float edge = state.isCompact ? 0.10f : 0.15f;
    const float gap = state.isCompact ? 0.005f : 0.015f;
    const bool hasDigits = state.page == OskPage::Numbers;
    const std::string_view sideKeys = hasDigits ? "1234567890" : "-!,?.:'(/)";
    for (size_t row = 0; row < kLeadingKeys.size(); ++row) {
        board.Row();
        (kLeadingKeys[row] == OSK_CHAR ? board.Chars("+", edge) : board.Key(kLeadingKeys[row], edge)).Gap(gap);
        if (characters[row].size() > 2) {
            board.Chars(characters[row]);
        } else {
            board.Chars(" ", kMiddle, 2).Chars(characters[row]);
            hasDigits ? board.Chars(" .") : board.Chars(" ", kMiddle, 2);
        }
        if (hasDigits || state.page == OskPage::Letters) board.Gap(gap).Chars(sideKeys.substr(2 * row, 2), 0.07f);
        board.Gap(gap).Key(kTrailingKeys[row], edge);
    }
}

// The keys at both ends take their fractions, and those between share the rest.
std::vector<Rect> PlaceRow(const OskRow& row, Rect room, int gap) {
    const auto fullWidth = static_cast<float>(room.width);
    std::vector<Rect> rects(row.size());
    size_t first = 0;
    size_t end = row.size();
    for (; first < end && row[first].edgeWidth != kMiddle; ++first) {
        const RectPair parts = SplitRectAcross(room, static_cast<int>(row[first].edgeWidth * fullWidth), gap);
        rects[first] = parts.first;
        room = parts.second;
    }
    for (; end > first && row[end - 1].edgeWidth != kMiddle; --end) {
        const int restWidth = static_cast<int>(static_cast<float>(room.width) - row[end - 1].edgeWidth * fullWidth);
        const RectPair parts = SplitRectAcross(room, restWidth, gap);
        room = parts.first;
        rects[end - 1] = parts.second;
    }
    int units = 0;
    for (size_t i = first; i < end; ++i) units += row[i].widthUnits;
    const CLayout_SpaceEvenly_Across cells(room, units, gap);
    int unit = 0;
    for (size_t i = first; i < end; unit += row[i++].widthUnits) {
        rects[i] = cells.GetCells(unit, unit + row[i].widthUnits - 1);
    }
    return rects;
}

}  // namespace

std::vector<OskRow> BuildOskRows(const OskState& state, const COnScreenKeyboardParams& params) {
    CBoardWriter board(state, params);
    const Characters characters = GetCharacters(state, params);
    if (state.layout == OskLayout::Fitaly) {
        WriteFitalyBoard(board, characters, state);
    } else if (state.isCompact) {
        WriteCompactBoard(board, characters, params);
    } else {
        WriteStandardBoard(board, characters, params.multiLine);
    }
    return std::move(board.rows);
}

bool IsOskKeyLatched(const OskKey& key, const OskState& state) {
    if (state.page == OskPage::Numbers) return key.kind == OSK_NUMBERS;
    if (state.page == OskPage::Symbols) return key.kind == OSK_SYMBOLS;
    if (key.kind == OSK_SHIFT) return state.shift == OskShift::OneCapital;
    return key.kind == OSK_ACCENTS && state.page == OskPage::Accents;
}

std::vector<Rect> PlaceOskKeys(const std::vector<OskRow>& rows, const Rect& area, int gap) {
    std::vector<Rect> keys;
    CLayout_SpaceEvenly_Down lines(area, static_cast<int>(rows.size()), gap);
    for (const OskRow& row : rows) {
        const std::vector<Rect> rects = PlaceRow(row, lines.NextCell(), gap);
        for (size_t i = 0; i < row.size(); ++i) {
            if (row[i].kind != OSK_GAP) keys.push_back(rects[i]);
        }
    }
    return keys;
}

}  // namespace nfgui
