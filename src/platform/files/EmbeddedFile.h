#pragma once

#include <span>
#include <string_view>

namespace platform {

// A file that the build carries inside the program; see corvex_embed in cmake/Modules.cmake.
struct EmbeddedFile {
    std::string_view name;
    std::string_view bytes;
};

}  // namespace platform

// For the sources that the build generates: the file's bytes lie from `symbol` to `symbol_end`.
#define EMBED_FILE(symbol, path)                                                                     \
    asm(".pushsection .rodata\n" #symbol ": .incbin \"" path "\"\n" #symbol "_end:\n.popsection\n"); \
    extern "C" __attribute__((visibility("hidden"))) const char symbol[], symbol##_end[];
