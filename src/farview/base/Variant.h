#pragma once

#include <string_view>

#include "nfguilib/skins/Skins.h"

namespace farview {

inline constexpr char kVersion[] = FARVIEW_VERSION;  // of the top CMakeLists.txt

// One program serves several products. Which one it is stands in a marker of 30 characters, which can be overwritten in
// the finished file:
//
//     printf 'GL%028d' 0 > marker && objcopy --update-section .farview.variant=marker Farview GlRemote
struct Variant {
    std::string_view marker;  // how it begins
    const char* name;         // in captions, and as the scheme of links
    int defaultPort;
    nfgui::BuildVariant look;
};

const Variant& GetVariant();
bool IsVariantName(std::string_view name);  // of any variant, in any case

}  // namespace farview
