#include <random>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "nfcommonlib/archive/ZipReader.h"
#include "nfcommonlib/archive/ZipWriter.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "support/TempFolder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::span<const std::byte> BytesOf(const std::string& text) {
    return std::as_bytes(std::span(text));
}

std::span<const uint8_t> InputOf(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::span<uint8_t> BufferOf(std::string& text) {
    return {reinterpret_cast<uint8_t*>(text.data()), text.size()};
}

std::string MakeNoise(size_t bytes) {
    std::mt19937 random(1);
    std::string out(bytes, '\0');
    for (char& c : out) c = static_cast<char>(random());
    return out;
}

struct Item {
    std::string name;
    std::string content;
    bool operator==(const Item&) const = default;
};

void PrintTo(const Item& item, std::ostream* out) {
    *out << item.name << " (" << item.content.size() << " bytes)";
}

class Zip : public CTempFolderTest {
protected:
    // Its output, or what went wrong.
    std::string Run(std::vector<std::string> arguments) {
        platform::CProcess process;
        if (!process.Start({.arguments = std::move(arguments), .workingFolder = folder_, .captureOutput = true})) {
            return "not started";
        }
        std::string output;
        for (std::string piece; process.ReadOutput(piece, 10000);) output += piece;
        const int status = process.Wait(60000).value_or(-1);
        return status == 0 ? output : "status " + std::to_string(status) + ": " + output;
    }

    // Entries that could be read whole.
    static std::vector<Item> ReadItems(const ZipInput& input) {
        ZipHandle zip = ZipReaderOpen(input);
        ZipItemInfo info;
        std::vector<Item> items;
        if (ZipReaderGetItem(zip, -1, info) != ZipResult::Ok) return items;
        const int count = info.number;
        for (int i = 0; i < count; ++i) {
            // Nobody should reserve what a stranger claims.
            if (ZipReaderGetItem(zip, i, info) != ZipResult::Ok || info.uncompressedSize > 10'000'000) continue;
            std::string content(static_cast<size_t>(info.uncompressedSize), '\0');
            if (ZipReaderExtract(zip, i, BufferOf(content)) == ZipResult::Ok) items.push_back({info.name, content});
        }
        EXPECT_EQ(ZipReaderClose(zip), ZipResult::Ok);
        return items;
    }

    static std::string Finish(ZipHandle& zip) {
        std::span<const uint8_t> bytes;
        EXPECT_EQ(ZipWriterGetMemory(zip, bytes), ZipResult::Ok);
        const std::string archive(bytes.begin(), bytes.end());
        EXPECT_EQ(ZipWriterClose(zip), ZipResult::Ok);
        return archive;
    }

    static std::string MakeArchive(const std::vector<Item>& items) {
        ZipHandle zip = ZipWriterOpen(ZipMemory{100});
        for (const Item& item : items) EXPECT_EQ(ZipWriterAdd(zip, item.name, BytesOf(item.content)), ZipResult::Ok);
        return Finish(zip);
    }
};

TEST_F(Zip, OthersReadWhatWeWrite) {
    const std::string text(300'000, 't'), noise = MakeNoise(200'000);
    ASSERT_TRUE(platform::WriteWholeFile("noise.bin", noise));
    ZipHandle zip = ZipWriterOpen(ZipFileName{"ours.zip"});
    EXPECT_EQ(ZipWriterAdd(zip, "conf\\text.ini", BytesOf(text)), ZipResult::Ok);
    EXPECT_EQ(ZipWriterAdd(zip, "missing", ZipFileName{"missing"}), ZipResult::FileError);
    EXPECT_EQ(ZipWriterAdd(zip, "noise.bin", ZipFileName{"noise.bin"}), ZipResult::Ok);
    EXPECT_EQ(ZipWriterAdd(zip, "old.TGZ", BytesOf(text)), ZipResult::Ok);
    EXPECT_EQ(ZipWriterAdd(zip, "presets", ZipFolder{}), ZipResult::Ok);
    EXPECT_EQ(ZipWriterClose(zip), ZipResult::Ok);

    EXPECT_THAT(Run({"unzip", "-t", "ours.zip"}), HasSubstr("No errors detected"));
    const std::string script =
        "import zipfile\n"
        "for i in zipfile.ZipFile('ours.zip').infolist():\n"
        "    print(i.filename, i.file_size, i.compress_type, i.flag_bits, hex(i.external_attr), i.create_system,\n"
        "          i.create_version, i.extract_version, i.extra[:5].hex(), len(i.extra))\n";
    EXPECT_EQ(Run({"python3", "-c", script}),
              "conf/text.ini 300000 8 2 0x80000000 11 23 20 5554050007 9\n"
              "noise.bin 200000 8 2 0x81800020 11 23 20 5554050007 9\n"
              "old.TGZ 300000 0 0 0x80000000 11 23 20 5554050007 9\n"
              "presets/ 0 0 0 0x41c00010 11 23 20 5554050007 9\n");
    EXPECT_THAT(ReadItems(ZipFileName{"ours.zip"}), ElementsAre(Item{"conf/text.ini", text}, Item{"noise.bin", noise},
                                                                Item{"old.TGZ", text}, Item{"presets/", ""}));
}

TEST_F(Zip, WritesIntoAPipe) {
    const std::string text(100'000, 'p');
    ASSERT_EQ(mkfifo(platform::NativePath("pipe").c_str(), 0600), 0);
    std::thread reader([] { EXPECT_TRUE(platform::WriteWholeFile("piped.zip", *platform::ReadWholeFile("pipe"))); });
    {
        platform::CFile pipe;
        ASSERT_TRUE(pipe.Open("pipe", platform::CFile::Mode::Write));
        ZipHandle zip = ZipWriterOpen(ZipStream{pipe});
        EXPECT_EQ(ZipWriterAdd(zip, "a.txt", BytesOf(text)), ZipResult::Ok);
        EXPECT_EQ(ZipWriterAdd(zip, "b.zip", BytesOf(text)), ZipResult::Ok);
        EXPECT_EQ(ZipWriterClose(zip), ZipResult::Ok);
    }
    reader.join();
    EXPECT_THAT(Run({"unzip", "-t", "piped.zip"}), HasSubstr("No errors detected"));
    EXPECT_THAT(Run({"zipinfo", "-v", "piped.zip"}), HasSubstr("extended local header:                          yes"));
    EXPECT_THAT(ReadItems(ZipFileName{"piped.zip"}), ElementsAre(Item{"a.txt", text}, Item{"b.zip", text}));
}

TEST_F(Zip, WeReadWhatOthersWrite) {
    const std::string text(50'000, 'o'), noise = MakeNoise(70'000);
    ASSERT_TRUE(platform::MakeFolders("sub"));
    ASSERT_TRUE(platform::WriteWholeFile("sub/text", text));
    ASSERT_TRUE(platform::WriteWholeFile("noise", noise));
    ASSERT_TRUE(platform::SetFileTimes("noise", 133'542'867'090'000'000));
    Run({"zip", "-q", "-r", "plain.zip", "noise", "sub"});
    Run({"zip", "-q", "-0", "stored.zip", "noise"});
    Run({"sh", "-c", "zip -q - noise | cat > streamed.zip; echo remark | zip -q -z plain.zip"});
    Run({"sh", "-c", "cat sub/text streamed.zip > behind_data.zip"});
    EXPECT_THAT(ReadItems(ZipFileName{"plain.zip"}),
                ElementsAre(Item{"noise", noise}, Item{"sub/", ""}, Item{"sub/text", text}));
    for (const char* const name : {"stored.zip", "streamed.zip", "behind_data.zip"}) {
        EXPECT_THAT(ReadItems(ZipFileName{name}), ElementsAre(Item{"noise", noise})) << name;
    }
    ZipHandle zip = ZipReaderOpen(ZipFileName{"plain.zip"});
    ZipItemInfo info;
    EXPECT_EQ(ZipReaderGetItem(zip, 0, info), ZipResult::Ok);
    EXPECT_EQ(info.writeTime, 133'542'867'090'000'000);
}

TEST_F(Zip, ExtractsInPieces) {
    std::string text;
    for (int i = 0; i < 20000; ++i) text += std::to_string(i % 977);
    text.resize(50000);
    const std::string archive = MakeArchive({{"a.txt", text}, {"a.gz", text}});
    ZipHandle zip = ZipReaderOpen(InputOf(archive));
    for (int entry = 0; entry < 2; ++entry) {
        for (const size_t pieceBytes : {size_t{1}, size_t{7}, size_t{20000}, size_t{49999}}) {
            std::string all, piece(pieceBytes, '\0');
            ZipResult result = ZipResult::MoreData;
            while ((result = ZipReaderExtract(zip, entry, BufferOf(piece))) == ZipResult::MoreData) {
                all += piece.substr(0, text.size() - all.size());
            }
            EXPECT_EQ(result, ZipResult::Ok);
            EXPECT_TRUE(all == text) << pieceBytes;
        }
    }
}

TEST_F(Zip, DamageIsNoticedEverywhere) {
    const std::vector<Item> items = {{"text", std::string(500, 't') + "end"}, {"noise.gz", MakeNoise(300)}};
    const std::string whole = MakeArchive(items);
    EXPECT_EQ(ReadItems(InputOf(whole)), items);
    for (size_t i = 0; i < whole.size(); ++i) {
        for (const char damage : {'\x01', '\x80', '\xFF'}) {
            std::string archive = whole;
            archive[i] = static_cast<char>(archive[i] ^ damage);
            for (const Item& item : ReadItems(InputOf(archive))) {
                const bool isGood = item.content == items[0].content || item.content == items[1].content;
                EXPECT_TRUE(isGood) << "byte " << i;
            }
        }
        EXPECT_TRUE(ReadItems(InputOf(whole.substr(0, i))).empty()) << i;
    }
}

TEST_F(Zip, NamesCannotLeaveTheHomeFolder) {
    ASSERT_TRUE(platform::MakeFolders("home"));
    ASSERT_TRUE(platform::MakeFolders("outside"));
    platform::SetHomeFolder(folder_ + "/home");
    Run({"ln", "-s", "../outside", "home/link"});
    const std::string absolute = folder_ + "/outside/absolute";
    ZipHandle writer = ZipWriterOpen(ZipMemory{100});
    for (const std::string& name : {std::string("../outside/up"), std::string("a/..\\..\\outside/up"), absolute,
                                    std::string("link/evil"), std::string("good/../x"), std::string("good/file")}) {
        EXPECT_EQ(ZipWriterAdd(writer, name, BytesOf("x")), ZipResult::Ok);
    }
    EXPECT_EQ(ZipWriterAdd(writer, "../outside/folder", ZipFolder{}), ZipResult::Ok);
    EXPECT_EQ(ZipWriterAdd(writer, "link/folder", ZipFolder{}), ZipResult::Ok);
    const std::string archive = Finish(writer);

    ZipHandle reader = ZipReaderOpen(InputOf(archive));
    std::vector<ZipResult> results;
    for (int i = 0; i < 8; ++i) {
        ZipItemInfo info;
        EXPECT_EQ(ZipReaderGetItem(reader, i, info), ZipResult::Ok);
        results.push_back(ZipReaderExtract(reader, i, ZipFileName{info.name}));
    }
    constexpr ZipResult kRefused = ZipResult::BadArgs, kOk = ZipResult::Ok;
    EXPECT_THAT(results, ElementsAre(kRefused, kRefused, kRefused, kRefused, kRefused, kOk, kOk, kOk));
    EXPECT_TRUE(platform::ListFolder(folder_ + "/outside").empty());
    EXPECT_TRUE(platform::FileExists("good/file"));
    // The caller may choose any place.
    EXPECT_EQ(ZipReaderExtract(reader, 0, ZipFileName{absolute}), kOk);
    EXPECT_EQ(platform::ReadWholeFile(absolute), "x");
}

TEST_F(Zip, TellsWhatIsWrong) {
    EXPECT_EQ(ZipWriterOpen(ZipFileName{"no folder/x.zip"}), nullptr);
    EXPECT_EQ(ZipWriterOpen(ZipMemory{}), nullptr);
    ZipHandle none;
    EXPECT_EQ(ZipWriterAdd(none, "a", BytesOf("x")), ZipResult::BadArgs);

    ZipHandle zip = ZipWriterOpen(ZipMemory{1});
    EXPECT_EQ(ZipWriterAdd(zip, "", BytesOf("x")), ZipResult::BadArgs);
    EXPECT_EQ(ZipWriterAdd(zip, std::string(260, 'n'), BytesOf("x")), ZipResult::BadArgs);
    EXPECT_EQ(ZipReaderClose(zip), ZipResult::WrongMode);
    EXPECT_FALSE(ZipIsReader(zip));
    std::span<const uint8_t> bytes;
    EXPECT_EQ(ZipWriterGetMemory(zip, bytes), ZipResult::Ok);
    EXPECT_EQ(bytes.size(), 22u);
    EXPECT_EQ(ZipReaderOpen(bytes), nullptr);
    EXPECT_EQ(ZipWriterAdd(zip, "a", BytesOf("x")), ZipResult::AlreadyEnded);

    platform::CFile fullDisk;
    ASSERT_TRUE(fullDisk.Open("/dev/full", platform::CFile::Mode::Write));
    zip = ZipWriterOpen(ZipStream{fullDisk});
    EXPECT_EQ(ZipWriterAdd(zip, "a", BytesOf("x")), ZipResult::WriteError);
    EXPECT_EQ(ZipWriterGetMemory(zip, bytes), ZipResult::NotInMemory);
    EXPECT_EQ(ZipWriterClose(zip), ZipResult::WriteError);
}

}  // namespace
