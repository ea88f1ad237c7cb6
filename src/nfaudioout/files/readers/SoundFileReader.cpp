#include "nfaudioout/files/readers/SoundFileReader.h"

#include <string>

#include "nfaudioout/files/readers/FlacReader.h"
#include "nfaudioout/files/readers/WavReader.h"
#include "nfaudioout/mpeg/MpegReader.h"

namespace {

template <class Reader, class... More>
std::unique_ptr<CSoundFileReader> OpenWith(std::string_view path, More... more) {
    auto reader = std::make_unique<Reader>();
    if (!reader->Open(path, more...)) return nullptr;
    return reader;
}

}  // namespace

std::unique_ptr<CSoundFileReader> OpenSoundFile(std::string_view path) {
    platform::CFile file;
    uint8_t bytes[4] = {};
    if (!file.Open(path, platform::CFile::Mode::Read) || file.Read(bytes) != sizeof bytes) return nullptr;
    const std::string start(std::begin(bytes), std::end(bytes));
    if (start == "RIFF" || start == "RF64") return OpenWith<CWavReader>(path);
    if (start == "FORM") return OpenWith<CWavReader>(path, SoundFile::Type::Aiff);
    if (start == "fLaC") return OpenWith<CFlacReader>(path);
    auto reader = OpenWith<CMpegReader>(path);
    if (!reader && start.starts_with("ID3")) reader = OpenWith<CFlacReader>(path);  // both may begin with a tag
    return reader;
}
