#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

class CSimpleCritSec;

// One display text in several lengths, longest first by convention, so that each view can show the longest form that
// fits: "Right Surround" / "Right Sur" / "RS". An identifier and three values of the owner travel with it.
//
// A text belongs to one thread at a time unless its owner attaches a lock. Arguments may be parts of the text itself.
class CStringAbbr {
public:
    CStringAbbr() = default;
    CStringAbbr(const CStringAbbr& other);  // everything but the lock
    virtual ~CStringAbbr() = default;

    CStringAbbr& operator=(const CStringAbbr& other);
    // A text resets the values, an empty one keeps them.
    CStringAbbr& operator=(const char* text);
    CStringAbbr& operator=(const std::string& text);
    CStringAbbr& operator+=(const CStringAbbr& other);
    void CopyIfNotEmpty(const CStringAbbr& other);

    // Compares the values and the variants, not the identifier.
    bool operator==(const CStringAbbr& other) const;

    // Replaces the text by the first n arguments; with a negative n, by those before the first null pointer.
    template <class... Texts>
    void SetN(int n, const Texts&... texts) {
        SetTexts(n, {static_cast<const char*>(texts)...});
    }
    void Add(const std::string& text);
    // Replaces in the caller's text, and adds the result when anything was replaced.
    void AddIfReplaced(std::string& text, const char* find, const char* replacement, int count, int start);
    void AppendToAll(const std::string& text);
    void PrependToAll(const std::string& text);
    void SearchReplace(const char* find, const char* replacement);
    virtual void Clear();
    void ClearStrings();  // keeps the values
    // Leaves exactly one variant and returns it for the caller to fill.
    std::string* SinglePtr();
    void sprintf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void sprintf_add(const char* format, ...) __attribute__((format(printf, 2, 3)));  // one more variant
    void SortByLength();  // longest first; texts of equal length keep their order

    std::string Get(int i) const;  // empty when there is no variant i
    // The first variant of one line that has at most this many bytes, else the shortest.
    std::string GetByLength(int width) const;
    std::string GetShortest() const;
    std::string GetLongestText() const { return Get(0); }
    std::string GetIdentifier() const;
    std::string GetIdentifierSafeName() const;
    // Without regard to case: n = -1 finds a variant that begins with the text, n >= 0 compares that many characters,
    // n < -1 the whole text. -1 when none matches.
    int FindIndexByText(const char* text, int n) const;
    bool IsEmpty() const { return Variants.empty() || Variants.front().empty(); }
    CStringAbbr SingleLineOnly() const;

    // All but the user data as one value of a settings file. A pilcrow (byte B6) in a variant does not survive.
    std::string SerializeOutAsString() const;
    void SerializeInFromString(std::string_view text);

    // All variants of the one joined with all of the other, longest first.
    static CStringAbbr StringAbbrCat(const CStringAbbr& first, const CStringAbbr* second, const char* separator);
    void StringAbbrCat_IfNotEmpty(const CStringAbbr& other, const char* separator);

    int32_t Value1 = 0;
    int32_t Value2 = 0;
    int64_t UserData = 0;
    std::string Identifier;
    std::vector<std::string> Variants;
    CSimpleCritSec* Lock = nullptr;  // not owned, never copied

    // --- Idle: no program switches these on ---
    CStringAbbr(const CStringAbbr& a, const CStringAbbr& b, const CStringAbbr& c, const CStringAbbr& d,
                const char* separator);
    void CopyFromOther_TextOnly(const CStringAbbr& other);     // the variants alone
    void TextFromCommaSeparatedString(std::string_view text);  // replaces the variants
    std::string GetMiddle() const;  // the first of one line from the middle on, else the shortest
    bool HasLineBreaks() const;
    void DebugPrint() const;

private:
    void SetTexts(int n, std::initializer_list<const char*> texts);
    void ReplaceBy(std::vector<std::string> variants);
    void CopyFrom(const CStringAbbr& other);
};
