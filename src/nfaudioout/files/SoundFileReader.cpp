#include "nfaudioout/files/SoundFileReader.h"

#include <cstring>

#include "nfaudioout/files/FlacReader.h"
#include "nfaudioout/files/WavReader.h"

namespace {

template <class Reader>
std::unique_ptr<CSoundFileReader> OpenWith(std::string_view path) {
    auto reader = std::make_unique<Reader>();
    if (!reader->Open(path)) return nullptr;
    return reader;
}

}  // namespace

std::unique_ptr<CSoundFileReader> OpenSoundFile(std::string_view path) {
    platform::CFile file;
    uint8_t start[4] = {};
    if (!file.Open(path, platform::CFile::Mode::Read) || file.Read(start) != sizeof start) return nullptr;
    const bool isFlac = memcmp(start, "fLaC", 4) == 0 || memcmp(start, "ID3", 3) == 0;
    return isFlac ? OpenWith<CFlacReader>(path) : OpenWith<CWavReader>(path);
}
