#include "nfguilib/skins/SkinBase.h"

#include <utility>

namespace nfgui {
namespace {

// Each kind of typeface with the next smaller one of its family.
constexpr std::pair<int, int> kSmallerKinds[] = {
    {2, 8},   {3, 4},   {4, 5},   {5, 6},   {6, 7},   {7, 2},   {8, 9},   {12, 10}, {13, 12}, {16, 13}, {18, 19},
    {19, 20}, {20, 21}, {21, 22}, {22, 23}, {23, 24}, {24, 25}, {25, 26}, {26, 28}, {27, 28}, {28, 48}, {29, 32},
    {31, 30}, {32, 33}, {34, 29}, {35, 34}, {36, 35}, {37, 36}, {38, 37}, {39, 40}, {40, 41}, {48, 49}, {49, 50},
};

}  // namespace

const CControlBitmapLib& CSkinBase::GetFrame(Element, Size) const {
    static const CControlBitmapLib kNoFrame;
    return kNoFrame;
}

const CTypeFace* CSkinBase::GetSmallerTypeFace(const CTypeFace* typeFace) const {
    if (!typeFace) return nullptr;
    for (const auto& [kind, smaller] : kSmallerKinds)
        if (kind == typeFace->GetKind()) return GetTypeFace(smaller);
    return nullptr;
}

}  // namespace nfgui
