#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

constexpr size_t kMaxVariants = 32;

void AddText(CSerialize& out, const CStringAbbr& text) {
    out.AddInt32(NfTitleTag::Value1, text.Value1);
    out.AddInt32(NfTitleTag::Value2, text.Value2);
    if (!text.Identifier.empty()) out.AddString(NfTitleTag::Identifier, text.Identifier);
    for (const std::string& variant : text.Variants) out.AddString(NfTitleTag::Variant, variant);
}

bool ReadTextItem(const CSerialize& in, CStringAbbr& text) {
    if (IsInteger(in) && in.GetId() == NfTitleTag::Value1) text.Value1 = in.GetInteger();
    if (IsInteger(in) && in.GetId() == NfTitleTag::Value2) text.Value2 = in.GetInteger();
    if (IsString(in) && in.GetId() == NfTitleTag::Identifier) text.Identifier = in.GetString();
    if (IsString(in) && in.GetId() == NfTitleTag::Variant) text.Variants.push_back(in.GetString());
    return text.Variants.size() <= kMaxVariants;
}

}  // namespace

void NfWrite(CSerialize& out, const CStringAbbr& text) {
    out.Clear();
    AddText(out, text);
}

void NfWrite(CSerialize& out, const CNfTitle& title) {
    CSerialize second;
    if (!title.second.IsEmpty()) NfWrite(second, title.second);
    out.Clear();
    AddText(out, title.first);
    if (!title.second.IsEmpty()) out.AddSerialize(NfTitleTag::Second, second);
}

bool NfRead(const void* bytes, int size, CStringAbbr& text) {
    CStringAbbr read;
    if (!NfForEachItem(bytes, size, [&](const CSerialize& in) { return ReadTextItem(in, read); })) return false;
    text = read;
    return true;
}

bool NfRead(const void* bytes, int size, CNfTitle& title) {
    CNfTitle read;
    const bool isSound = NfForEachItem(bytes, size, [&](const CSerialize& in) {
        if (IsBlob(in) && in.GetId() == NfTitleTag::Second) {
            return NfRead(in.GetBlobData(), in.GetBlobLength(), read.second);
        }
        return ReadTextItem(in, read.first);
    });
    if (isSound) title = read;
    return isSound;
}
