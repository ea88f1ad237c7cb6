#include "nfguilib/idle/BufferViewClient.h"

#include "platform/files/File.h"

namespace nfgui {
namespace {

constexpr uint32_t kTag = 0x73747374;
constexpr uint32_t kHeaderBytes = 20;
constexpr uint32_t kAnswerLimitMs = 1000;

}  // namespace

std::string CBufferViewClient::GetPicturePath() {
    return platform::TempFolder() + "/BufferView.bin";
}

int32_t CBufferViewClient::Send(const CBitmapDC& bitmap) {
    if (!platform::IsWindow(viewer_)) viewer_ = platform::FindWindowByTitle("BufferView");
    if (viewer_ == 0) return 0;

    const uint32_t size = kHeaderBytes + sizeof(Pixel) * bitmap.GetPixelCount();
    std::string bytes;
    bytes.reserve(size);
    const auto add = [&bytes](uint32_t word) {
        for (int shift = 0; shift < 32; shift += 8) bytes.push_back(static_cast<char>(word >> shift));
    };
    add(kTag);
    add(size);
    for (const int number : {bitmap.GetPixelCount(), bitmap.GetWidth(), bitmap.GetHeight()}) add(number);
    for (const Pixel pixel : bitmap.GetBits()) add(pixel);

    platform::CFile file;
    const bool isWritten = file.Open(GetPicturePath(), platform::CFile::Mode::Write) && file.Write(bytes);
    file.Close();
    const platform::WindowMessage message = {kMessage, static_cast<int32_t>(size)};
    const int32_t answer = isWritten ? platform::SendWindowMessage(viewer_, message, kAnswerLimitMs).value_or(0) : 0;
    (void)platform::DeleteFile(GetPicturePath());
    return answer;
}

}  // namespace nfgui
