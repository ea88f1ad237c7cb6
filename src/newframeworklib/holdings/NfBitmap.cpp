#include "newframeworklib/holdings/NfBitmap.h"

#include <utility>

#include "nfdraw/ReadPNG.h"

nfdraw::CBitmapDC CNfBitmap::GetBitmap() const {
    nfdraw::CReadPNG reader;
    return reader.LoadFromMemory(png) ? std::move(reader.GetBitmap()) : nfdraw::CBitmapDC();
}
