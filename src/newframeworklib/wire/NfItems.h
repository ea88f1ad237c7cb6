#pragma once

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
