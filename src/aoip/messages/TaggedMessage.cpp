#include "aoip/messages/TaggedMessage.h"

#include <algorithm>

#include "aoip/messages/ProtocolText.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr size_t kDatagramHeaderBytes = 16, kMessageHeaderBytes = 6, kItemHeaderBytes = 5, kCountBytes = 2;
constexpr uint32_t kDatagramMark = 0x03000207;

struct Shape {
    bool isCounted;
    size_t unitBytes;
};
// By type, from 1.
constexpr Shape kShapes[] = {{false, 4}, {true, 1},  {true, 1},  {true, 2},  {true, 4},
                             {true, 1},  {false, 1}, {false, 2}, {false, 8}, {true, 8}};

constexpr Shape ShapeOf(ItemType type) {
    return kShapes[static_cast<size_t>(type) - 1];
}

void Append(std::vector<uint8_t>& bytes, uint64_t number, size_t width) {
    while (width-- > 0) bytes.push_back(static_cast<uint8_t>(number >> 8 * width));
}

std::optional<CTaggedMessage::Item> TakeItem(Bytes& rest) {
    if (rest.size() < kItemHeaderBytes) return std::nullopt;
    const uint8_t typeNumber = rest[sizeof(Tag)];
    if (typeNumber == 0 || typeNumber > std::size(kShapes)) return std::nullopt;
    const ItemType type{typeNumber};
    const Shape shape = ShapeOf(type);
    const size_t start = kItemHeaderBytes + (shape.isCounted ? kCountBytes : 0);
    if (rest.size() < start) return std::nullopt;
    const size_t length = shape.unitBytes * (shape.isCounted ? ReadField<uint16_t>(rest, kItemHeaderBytes) : 1);
    if (rest.size() - start < length) return std::nullopt;
    const CTaggedMessage::Item item{ReadField<uint32_t>(rest, 0), type, rest.subspan(start, length)};
    rest = rest.subspan(start + length);
    return item;
}

std::string TextOf(Bytes value) {
    return WithoutControls(std::string(value.begin(), std::ranges::find(value, 0)));
}

}  // namespace

std::string Tag::GetText() const {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(value >> shift);
    const bool isReadable = std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; });
    return isReadable ? text : FormatString("%08X", value);
}

Tag SourceTag(int number) {
    return Tag("S000").value + (number / 100 << 16 | number / 10 % 10 << 8 | number % 10);
}

std::optional<int> SourceNumberOf(Tag tag) {
    if (tag.value >> 24 != 'S') return std::nullopt;
    int number = 0;
    for (int shift = 16; shift >= 0; shift -= 8) {
        const auto digit = static_cast<char>(tag.value >> shift);
        if (!IsDigit(digit)) return std::nullopt;
        number = 10 * number + digit - '0';
    }
    return number;
}

// --- Reading ---

std::optional<uint64_t> CTaggedMessage::Item::GetNumber() const {
    if (ShapeOf(type).isCounted) return std::nullopt;
    uint64_t number = 0;
    for (const uint8_t byte : value) number = number << 8 | byte;
    return number;
}

std::optional<CTaggedMessage> CTaggedMessage::Item::GetMessage() const {
    return type == ItemType::Message ? Parse(value) : std::nullopt;
}

std::optional<CTaggedMessage> CTaggedMessage::Parse(Bytes message) {
    if (message.size() < kMessageHeaderBytes) return std::nullopt;
    CTaggedMessage parsed{ReadField<uint32_t>(message, 0), {}};
    Bytes rest = message.subspan(kMessageHeaderBytes);
    for (int count = ReadField<uint16_t>(message, sizeof(Tag)); count > 0; --count) {
        const std::optional<Item> item = TakeItem(rest);
        if (!item) break;
        parsed.items.push_back(*item);
    }
    return parsed;
}

std::optional<CTaggedMessage> CTaggedMessage::ParseDatagram(Bytes datagram) {
    return Parse(datagram.subspan(std::min(datagram.size(), kDatagramHeaderBytes)));
}

const CTaggedMessage::Item* CTaggedMessage::Find(Tag tag, std::optional<ItemType> type) const {
    const auto found = std::ranges::find_if(
        items, [&](const Item& item) { return item.tag == tag && item.type == type.value_or(item.type); });
    return found == items.end() ? nullptr : &*found;
}

std::optional<uint64_t> CTaggedMessage::GetNumber(Tag tag, std::optional<ItemType> type) const {
    const Item* const item = Find(tag, type);
    return item ? item->GetNumber() : std::nullopt;
}

std::string CTaggedMessage::GetText(Tag tag, size_t longest) const {
    const Item* const item = Find(tag, ItemType::Text);
    return item ? TextOf(item->value).substr(0, longest) : "";
}

std::optional<CTaggedMessage> CTaggedMessage::GetMessage(Tag tag) const {
    const Item* const item = Find(tag, ItemType::Message);
    return item ? item->GetMessage() : std::nullopt;
}

std::string CTaggedMessage::Dump(bool withBytes, int depth) const {
    constexpr int kDeepest = 4;
    std::string text = code.GetText() + "\n";
    for (const Item& item : items) {
        text += std::string(2 * (depth + 1), ' ') + item.tag.GetText() + " ";
        if (const auto nested = depth < kDeepest ? item.GetMessage() : std::nullopt) {
            text += nested->Dump(withBytes, depth + 1);
            continue;
        }
        const std::optional<uint64_t> number = item.GetNumber();
        const bool isText = item.type == ItemType::Text;
        text += number ? std::to_string(*number) : isText ? '"' + TextOf(item.value) + '"' : "";
        if (withBytes || (!number && !isText)) {
            for (const uint8_t byte : item.value) AppendFormat(text, " %02X", byte);
        }
        text += '\n';
    }
    return text;
}

// --- Writing ---

CTaggedWriter::CTaggedWriter(Tag code) {
    Append(bytes_, code.value, sizeof(Tag));
    Append(bytes_, 0, kCountBytes);
}

CTaggedWriter& CTaggedWriter::AddNumber(Tag tag, ItemType type, uint64_t number) {
    std::vector<uint8_t> value;
    Append(value, number, ShapeOf(type).unitBytes);
    return Add(tag, type, value);
}

CTaggedWriter& CTaggedWriter::AddText(Tag tag, std::string_view text, size_t length) {
    std::vector<uint8_t> value(text.begin(), text.end());
    value.resize(length);
    return Add(tag, ItemType::Text, value);
}

CTaggedWriter& CTaggedWriter::AddMessage(Tag tag, const CTaggedWriter& nested) {
    hasFailed_ |= nested.hasFailed_;
    return Add(tag, ItemType::Message, nested.bytes_);
}

CTaggedWriter& CTaggedWriter::Add(Tag tag, ItemType type, Bytes value) {
    const size_t countBytes = ShapeOf(type).isCounted ? kCountBytes : 0;
    hasFailed_ |=
        kDatagramHeaderBytes + bytes_.size() + kItemHeaderBytes + countBytes + value.size() > kMaxDatagramBytes;
    if (hasFailed_) return *this;
    Append(bytes_, tag.value, sizeof(Tag));
    bytes_.push_back(static_cast<uint8_t>(type));
    Append(bytes_, value.size(), countBytes);
    bytes_.insert(bytes_.end(), value.begin(), value.end());
    WriteField<uint16_t>(bytes_, sizeof(Tag), GetItemCount() + 1);
    return *this;
}

std::vector<uint8_t> CTaggedWriter::MakeDatagram(uint32_t sequence) const {
    std::vector<uint8_t> datagram(kDatagramHeaderBytes + bytes_.size());
    WriteField<uint32_t>(datagram, 0, kDatagramMark);
    WriteField<uint32_t>(datagram, sizeof kDatagramMark, sequence);
    std::ranges::copy(bytes_, datagram.begin() + kDatagramHeaderBytes);
    return datagram;
}

}  // namespace aoip
