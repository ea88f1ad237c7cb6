#include "newframeworklib/vis/data/NfVisDataSpectrum.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

namespace Tag = NfDataSpectrumTag;

constexpr int kMaxParameters = 256;
constexpr size_t kMaxSchemes = 512;

bool ReadScheme(std::span<const uint8_t> form, NfColourScheme& scheme) {
    return NfForEachItem(form, [&scheme](const CSerialize& in) {
        NfTakeItem(in, Tag::Colour, scheme.colour);
        if (IsBlob(in, Tag::FirstGradient)) return NfReadForm(in, scheme.first);
        return !IsBlob(in, Tag::SecondGradient) || NfReadForm(in, scheme.second);
    });
}

}  // namespace

CNfVisDataSpectrum::CNfVisDataSpectrum(const CStringAbbr& visTitle) : CNfVis(visTitle) {
    AddColourScheme({.first = {{.stripeFactor = 0.8F, .reversed = true}, {{0x18AB00, 0}, {0x4EFF31, 1000}}},
                     .second = {{.stripeFactor = 1.0F, .reversed = true}, {{0x166200, 400}, {0x2A9201, 1000}}},
                     .colour = 0xA6FFCE});
}

const NfColourScheme* CNfVisDataSpectrum::GetColourScheme(int i) const {
    if (schemes_.empty()) return nullptr;
    return &schemes_[i >= 0 && i < std::ssize(schemes_) ? static_cast<size_t>(i) : 0];
}

void CNfVisDataSpectrum::WriteItems(CSerialize& out) {
    CSerialize form;
    out.AddInt32(Tag::ParameterCount, GetParameters()->GetCount());
    for (const CNfParameter* const parameter : *GetParameters()) {
        NfWriteParameter(form, *parameter, 0);
        out.AddSerialize(Tag::Parameter, form);
    }
    for (const NfColourScheme& scheme : schemes_) {
        form.Clear();
        NfAddForm(form, Tag::FirstGradient, scheme.first);
        NfAddForm(form, Tag::SecondGradient, scheme.second);
        form.AddInt32(Tag::Colour, static_cast<int>(scheme.colour));
        out.AddSerialize(Tag::Scheme, form);
    }
}

void CNfVisDataSpectrum::ResetItems() {
    announcedParameters_ = 0;
    schemes_.clear();
}

bool CNfVisDataSpectrum::ReadParameter(const CSerialize& in) {
    auto parameter = CNfParameter::Create(nullptr);
    if (GetParameters()->GetCount() >= kMaxParameters) return false;
    if (!NfReadParameter(in.GetBlobData(), in.GetBlobLength(), *parameter, nullptr)) return false;
    AddParameter(std::move(parameter));
    return true;
}

bool CNfVisDataSpectrum::ReadItem(CSerialize& in) {
    NfTakeItem(in, Tag::ParameterCount, announcedParameters_);
    if (IsBlob(in, Tag::Parameter)) {
        if (!ReadParameter(in)) in.SetError();
    } else if (IsBlob(in, Tag::Scheme)) {
        if (schemes_.size() >= kMaxSchemes || !ReadScheme(in.GetBlob(), schemes_.emplace_back())) in.SetError();
    }
    return in.GetId() >= Tag::ParameterCount && in.GetId() <= Tag::Scheme;
}
