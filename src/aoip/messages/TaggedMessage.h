#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "aoip/wire/NetworkOrder.h"

// The format of advertisements, allocations and contacts on the network. All numbers have their high byte first.
//
//     datagram   03 00 02 07, sequence (4), eight zeros, message
//     message    code (4), number of items (2), items
//     item       tag (4), type (1), value; values of varying size begin with their length or count (2)

namespace aoip {

struct Tag {
    constexpr Tag(uint32_t number = 0) : value(number) {}
    constexpr Tag(const char (&letters)[5]) {
        for (int i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(letters[i]);
    }
    bool operator==(const Tag&) const = default;
    std::string GetText() const;  // the letters; in hexadecimal when it is not made of such

    uint32_t value = 0;
};

Tag SourceTag(int number);                   // "S001"
std::optional<int> SourceNumberOf(Tag tag);  // none for other tags

enum class ItemType : uint8_t { U32 = 1, Raw, Text, U16List, U32List, Message, U8, U16, U64, U64List };

// A received message. It points into the datagram.
class CTaggedMessage {
public:
    struct Item {
        Tag tag;
        ItemType type;
        Bytes value;  // without its length

        std::optional<uint64_t> GetNumber() const;  // of any width
        std::optional<CTaggedMessage> GetMessage() const;
    };

    // None when even the code is missing. Damage further on ends the list of items.
    static std::optional<CTaggedMessage> Parse(Bytes message);
    static std::optional<CTaggedMessage> ParseDatagram(Bytes datagram);

    // Each takes the first item that fits.
    const Item* Find(Tag tag, std::optional<ItemType> type = std::nullopt) const;
    std::optional<uint64_t> GetNumber(Tag tag, std::optional<ItemType> type = std::nullopt) const;
    std::string GetText(Tag tag, size_t longest) const;  // up to its first zero; control characters become blanks
    std::optional<CTaggedMessage> GetMessage(Tag tag) const;

    std::string Dump(bool withBytes, int depth = 0) const;  // for people

    Tag code;
    std::vector<Item> items;
};

// Builds a message. One that does not fit into a datagram has failed, and must not be sent.
class CTaggedWriter {
public:
    explicit CTaggedWriter(Tag code);

    CTaggedWriter& AddNumber(Tag tag, ItemType type, uint64_t number);
    CTaggedWriter& AddText(Tag tag, std::string_view text, size_t length);  // cut, or filled with zeros
    CTaggedWriter& AddMessage(Tag tag, const CTaggedWriter& nested);

    int GetItemCount() const { return ReadField<uint16_t>(bytes_, sizeof(Tag)); }
    bool HasFailed() const { return hasFailed_; }
    std::vector<uint8_t> MakeDatagram(uint32_t sequence) const;

private:
    CTaggedWriter& Add(Tag tag, ItemType type, Bytes value);

    std::vector<uint8_t> bytes_;
    bool hasFailed_ = false;
};

}  // namespace aoip
