#include "nfcommonlib/text/StringAbbr.h"

#include <algorithm>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <functional>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/text/Format.h"

namespace {

// Each element of the serialised form ends with its kind and this mark.
constexpr char kElementEnd = '\xB6';
enum ElementKind : char { kVariant = 'a', kIdentifier = 'b', kFirstValue = 'c', kSecondValue = 'd' };

bool HasOneLine(const std::string& text) {
    return text.find('\n') == std::string::npos;
}

}  // namespace

CStringAbbr::CStringAbbr(const CStringAbbr& other) {
    CGrabSimpleCritSec grab(other.Lock, "CStringAbbr::Copy Constructor Source");
    CopyFrom(other);
}

void CStringAbbr::CopyFrom(const CStringAbbr& other) {
    Variants = other.Variants;
    Value1 = other.Value1;
    Value2 = other.Value2;
    UserData = other.UserData;
    Identifier = other.Identifier;
}

CStringAbbr& CStringAbbr::operator=(const CStringAbbr& other) {
    if (this == &other) return *this;
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::operator= CStringAbbr Dest");
    CGrabSimpleCritSec grabSource(other.Lock, "CStringAbbr::operator= CStringAbbr Source");
    CopyFrom(other);
    return *this;
}

CStringAbbr& CStringAbbr::operator=(const char* text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::operator= const char *");
    if (text && *text)
        ReplaceBy({text});
    else
        ClearStrings();
    return *this;
}

CStringAbbr& CStringAbbr::operator=(const std::string& text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::operator= std::string");
    return *this = text.c_str();
}

CStringAbbr& CStringAbbr::operator+=(const CStringAbbr& other) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::operator+=");
    const std::vector<std::string> added = other.Variants;
    Variants.insert(Variants.end(), added.begin(), added.end());
    return *this;
}

void CStringAbbr::CopyIfNotEmpty(const CStringAbbr& other) {
    if (!other.IsEmpty()) *this = other;
}

bool CStringAbbr::operator==(const CStringAbbr& other) const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::operator==");
    CGrabSimpleCritSec grabOther(other.Lock, "CStringAbbr::operator==");
    // Owners that fill a variant through SinglePtr may leave zeros behind its end.
    const auto sameText = [](const std::string& a, const std::string& b) { return strcmp(a.c_str(), b.c_str()) == 0; };
    return Value1 == other.Value1 && Value2 == other.Value2 && UserData == other.UserData &&
           std::ranges::equal(Variants, other.Variants, sameText);
}

void CStringAbbr::ReplaceBy(std::vector<std::string> variants) {
    Clear();
    Variants = std::move(variants);
}

void CStringAbbr::SetTexts(int n, std::initializer_list<const char*> texts) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SetN");
    std::vector<std::string> variants;
    for (const char* text : texts) {
        if (n < 0 ? text == nullptr : variants.size() >= static_cast<size_t>(n)) break;
        variants.emplace_back(text ? text : "");
    }
    ReplaceBy(std::move(variants));
}

void CStringAbbr::Add(const std::string& text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::Add");
    Variants.push_back(text);
}

void CStringAbbr::AddIfReplaced(std::string& text, const char* find, const char* replacement, int count, int start) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::AddIfReplaced");
    if (::SearchReplace(text, find, replacement, count, start)) Variants.push_back(text);
}

void CStringAbbr::AppendToAll(const std::string& text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::AppendToAll");
    const std::string added = text;
    for (std::string& variant : Variants) variant += added;
}

void CStringAbbr::PrependToAll(const std::string& text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::PrependToAll");
    const std::string added = text;
    for (std::string& variant : Variants) variant.insert(0, added);
}

void CStringAbbr::SearchReplace(const char* find, const char* replacement) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SearchReplace");
    const std::string from = find, to = replacement;
    for (std::string& variant : Variants) ::SearchReplace(variant, from, to);
}

void CStringAbbr::Clear() {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::Clear");
    ClearStrings();
    Value1 = 0;
    Value2 = 0;
    UserData = 0;
}

void CStringAbbr::ClearStrings() {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::ClearStrings");
    Variants.clear();
    Identifier.clear();
}

std::string* CStringAbbr::SinglePtr() {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SinglePtr");
    Variants.resize(1);
    return &Variants.front();
}

void CStringAbbr::sprintf(const char* format, ...) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::sprintf");
    va_list arguments;
    va_start(arguments, format);
    std::string text = platform::FormatTextV(format, arguments);
    va_end(arguments);
    ReplaceBy({std::move(text)});
}

void CStringAbbr::sprintf_add(const char* format, ...) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::sprintf_add");
    va_list arguments;
    va_start(arguments, format);
    Variants.push_back(platform::FormatTextV(format, arguments));
    va_end(arguments);
}

void CStringAbbr::SortByLength() {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SortByLength");
    std::ranges::stable_sort(Variants, std::greater(), &std::string::size);
}

std::string CStringAbbr::Get(int i) const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::Get");
    return i >= 0 && static_cast<size_t>(i) < Variants.size() ? Variants[i] : std::string();
}

std::string CStringAbbr::GetByLength(int width) const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::GetByLength");
    for (const std::string& variant : Variants)
        if (static_cast<int>(variant.size()) <= width && HasOneLine(variant)) return variant;
    return GetShortest();
}

std::string CStringAbbr::GetShortest() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::GetShortest");
    if (Variants.empty()) return {};
    const auto shortest = std::find_if(Variants.rbegin(), Variants.rend(), HasOneLine);
    return shortest != Variants.rend() ? *shortest : Variants.back();
}

std::string CStringAbbr::GetIdentifier() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::GetIdentifier");
    return Identifier.empty() ? GetShortest() : Identifier;
}

std::string CStringAbbr::GetIdentifierSafeName() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::GetIdentifier");
    return Identifier.empty() ? MakeSafeFileName(Get(0)) : Identifier;
}

int CStringAbbr::FindIndexByText(const char* text, int n) const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::FindIndexByText");
    std::string_view wanted = text;
    size_t length = std::string_view::npos;
    if (n >= -1) {
        length = n == -1 ? wanted.size() : static_cast<size_t>(n);
        wanted = wanted.substr(0, length);
    }
    for (size_t i = 0; i < Variants.size(); i++)
        if (EqualNoCase(std::string_view(Variants[i]).substr(0, length), wanted)) return static_cast<int>(i);
    return -1;
}

std::string CStringAbbr::SerializeOutAsString() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SerializeOutAsString");
    std::string out;
    const auto add = [&out](const std::string& content, char kind) { out += content + kind + kElementEnd; };
    for (const std::string& variant : Variants) add(variant, kVariant);
    if (!Identifier.empty()) add(Identifier, kIdentifier);
    if (Value1 != 0) add(FormatString("%X", static_cast<unsigned>(Value1)), kFirstValue);
    if (Value2 != 0) add(FormatString("%X", static_cast<unsigned>(Value2)), kSecondValue);
    return out;
}

void CStringAbbr::SerializeInFromString(std::string_view text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SerializeInFromString");
    const std::string source(text);
    Clear();
    for (size_t start = 0, end = 0; (end = source.find(kElementEnd, start)) != std::string::npos; start = end + 1) {
        if (end == start) continue;
        const std::string content = source.substr(start, end - 1 - start);
        const auto number = static_cast<int32_t>(std::strtoul(content.c_str(), nullptr, 16));
        const char kind = source[end - 1];
        if (kind == kVariant) Variants.push_back(content);
        if (kind == kIdentifier) Identifier = content;
        if (kind == kFirstValue) Value1 = number;
        if (kind == kSecondValue) Value2 = number;
    }
}

CStringAbbr CStringAbbr::SingleLineOnly() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::SingleLineOnly");
    CStringAbbr result(*this);
    std::erase_if(result.Variants, std::not_fn(HasOneLine));
    return result;
}

CStringAbbr CStringAbbr::StringAbbrCat(const CStringAbbr& first, const CStringAbbr* second, const char* separator) {
    CGrabSimpleCritSec grab(first.Lock, "CStringAbbr::StringAbbrFirst");
    CGrabSimpleCritSec grabSecond(second ? second->Lock : nullptr, "CStringAbbr::StringAbbrSecond");
    CStringAbbr result;
    if (!second || second->Variants.empty()) {
        for (const std::string& variant : first.Variants) result.Variants.push_back(variant + separator);
        return result;
    }
    for (const std::string& ending : second->Variants) {
        for (const std::string& beginning : first.Variants) {
            std::string joined = beginning.empty() ? ending : beginning + separator + ending;
            // A title that ends its line keeps the colon before the break.
            if (!beginning.empty()) ::SearchReplace(joined, "\n: ", ":\n");
            result.Variants.push_back(std::move(joined));
        }
    }
    const std::string tightSeparator = TrimmedCopy(separator);
    if (!tightSeparator.empty() && tightSeparator.size() < strlen(separator))
        result.Variants.push_back(first.GetShortest() + tightSeparator + second->GetShortest());
    result.SortByLength();
    return result;
}

void CStringAbbr::StringAbbrCat_IfNotEmpty(const CStringAbbr& other, const char* separator) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::StringAbbrCat_IfNotEmpty");
    if (IsEmpty())
        *this = other;
    else
        *this = StringAbbrCat(*this, &other, separator);
}

// --- Idle: no program switches these on ---

CStringAbbr::CStringAbbr(const CStringAbbr& a, const CStringAbbr& b, const CStringAbbr& c, const CStringAbbr& d,
                         const char* separator) {
    for (const CStringAbbr* part : {&a, &b, &c, &d}) StringAbbrCat_IfNotEmpty(*part, separator);
}

// One lock at a time, so that two threads may copy crosswise.
void CStringAbbr::CopyFromOther_TextOnly(const CStringAbbr& other) {
    std::vector<std::string> variants;
    {
        CGrabSimpleCritSec grab(other.Lock, "CStringAbbr::CopyFromOther_TextOnly_Source");
        variants = other.Variants;
    }
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::CopyFromOther_TextOnly_Dest");
    Variants = std::move(variants);
}

void CStringAbbr::TextFromCommaSeparatedString(std::string_view text) {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::TextFromCommaSeparatedString");
    Variants = SplitCommaList(text);
}

std::string CStringAbbr::GetMiddle() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::GetMiddle");
    const auto found = std::find_if(Variants.begin() + std::ssize(Variants) / 2, Variants.end(), HasOneLine);
    return found != Variants.end() ? *found : GetShortest();
}

bool CStringAbbr::HasLineBreaks() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::HasLineBreaks");
    return !std::ranges::all_of(Variants, HasOneLine);
}

void CStringAbbr::DebugPrint() const {
    CGrabSimpleCritSec grab(Lock, "CStringAbbr::DebugPrint");
    for (size_t i = 0; i < Variants.size(); i++) DebugPrintf("%i: \"%s\"\n", static_cast<int>(i), Variants[i].c_str());
    DebugPrintf("internal_text.c_str()=%s\n", Identifier.c_str());
}
