#include <gtest/gtest.h>

#include "nfguilib/idle/BufferViewClient.h"
#include "platform/files/File.h"

namespace nfgui {
namespace {

TEST(BufferViewClient, HandsItsPictureToAViewer) {
    CBitmapDC bitmap({2, 1});
    bitmap.Clear(0x44332211);
    CBufferViewClient client;
    EXPECT_EQ(client.Send(bitmap), 0);

    std::optional<std::string> received;
    platform::CMessageWindow viewer;
    ASSERT_TRUE(viewer.Create("BufferView", [&](const platform::WindowMessage& message) {
        received = platform::ReadWholeFile(CBufferViewClient::GetPicturePath());
        return message.wParam;
    }));
    EXPECT_EQ(client.Send(bitmap), 28);
    EXPECT_EQ(received, std::string("tsts\x1C\0\0\0\2\0\0\0\2\0\0\0\1\0\0\0\x11\x22\x33\x44\x11\x22\x33\x44", 28));
}

}  // namespace
}  // namespace nfgui
