#pragma once

#include <span>
#include <string>
#include <type_traits>

#include "nfcommonlib/data/encodings/Serialize.h"

// Hands every item of a run to the call, which answers false for one that makes no sense. False for that, for a damaged
// run and for one that was cut off anywhere.
template <class Read>
[[nodiscard]] bool NfForEachItem(const void* bytes, int size, Read&& read) {
    CSerialize in;
    int end = 0;
    for (in.Parse(bytes, size); in.HasItem(); in.Next()) {
        if (!read(in)) return false;
        end = in.GetPosition();
    }
    return !in.HasError() && end == size;
}

inline bool IsInteger(const CSerialize& in) {
    return in.GetState() == CSerialize::State::Integer;
}
inline bool IsString(const CSerialize& in) {
    return in.GetState() == CSerialize::State::String;
}
inline bool IsBlob(const CSerialize& in) {
    return in.GetState() == CSerialize::State::Blob;
}

template <class Read>
[[nodiscard]] bool NfForEachItem(std::span<const uint8_t> run, Read&& read) {
    return NfForEachItem(run.data(), static_cast<int>(run.size()), read);
}

// The reader stands on an item of this type and number.
inline bool IsInteger(const CSerialize& in, int id) {
    return in.HasItem() && IsInteger(in) && in.GetId() == id;
}
inline bool IsString(const CSerialize& in, int id) {
    return in.HasItem() && IsString(in) && in.GetId() == id;
}
inline bool IsBlob(const CSerialize& in, int id) {
    return in.HasItem() && IsBlob(in) && in.GetId() == id;
}

// Copies the value when the reader stands on the item with this number.
template <class Number>
requires std::is_integral_v<Number>
void NfTakeItem(const CSerialize& in, int id, Number& value) {
    if (IsInteger(in, id)) value = static_cast<Number>(in.GetInteger());
}
inline void NfTakeItem(const CSerialize& in, int id, std::string& text) {
    if (IsString(in, id)) text = in.GetString();
}

inline void NfAddBytes(CSerialize& out, int id, std::span<const uint8_t> bytes) {
    out.AddBinary(id, bytes.data(), static_cast<int>(bytes.size()));
}

// An object that has NfWrite and NfRead, as a blob.
template <class Object>
void NfAddForm(CSerialize& out, int id, const Object& object) {
    CSerialize form;
    NfWrite(form, object);
    out.AddSerialize(id, form);
}
template <class Object>
[[nodiscard]] bool NfReadForm(const CSerialize& in, Object& object) {
    return NfRead(in.GetBlobData(), in.GetBlobLength(), object);
}
