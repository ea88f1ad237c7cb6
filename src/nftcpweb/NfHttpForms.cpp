#include <algorithm>
#include <array>

#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/server/WebConnection.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr std::string_view kMultipart = "multipart/form-data;", kUrlEncoded = "application/x-www-form-urlencoded";
constexpr std::string_view kDisposition = "Content-Disposition:", kPartType = "Content-Type:";

// At most this many bytes; the memory grows with what really comes.
std::string ReadBody(CWebConnection& connection, int64_t bytes) {
    std::string body;
    std::array<char, 16384> piece;
    while (static_cast<int64_t>(body.size()) < bytes) {
        const int64_t wanted = std::min<int64_t>(bytes - static_cast<int64_t>(body.size()), piece.size());
        const int read = connection.Read({piece.data(), static_cast<size_t>(wanted)});
        if (read <= 0) break;
        body.append(piece.data(), static_cast<size_t>(read));
    }
    return body;
}

bool BeginsWith(std::string_view text, std::string_view start) {
    return EqualNoCase(text.substr(0, start.size()), start);
}

// Of a header such as: form-data; name="uploaded_file"; filename="a b.amx"
std::string HeaderOption(std::string_view header, std::string_view name) {
    for (const std::string& piece : SplitString(header, ';')) {
        const size_t equals = piece.find('=');
        if (equals != piece.npos && EqualNoCase(std::string_view(piece).substr(0, equals), name)) {
            return StripQuotes(std::string_view(piece).substr(equals + 1));
        }
    }
    return {};
}

bool ParsePart(std::string_view part, CNfHttpFormItem& item) {
    while (!part.empty()) {
        const size_t end = part.find('\n');
        if (end == part.npos) return false;
        std::string_view line = part.substr(0, end);
        part.remove_prefix(end + 1);
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (BeginsWith(line, kDisposition)) {
            item.fieldName = HeaderOption(line.substr(kDisposition.size()), "name");
            item.fileName = HeaderOption(line.substr(kDisposition.size()), "filename");
        } else if (BeginsWith(line, kPartType)) {
            item.contentType = TrimmedCopy(CutAtChar(line.substr(kPartType.size()), ';'));
        } else if (line.empty() && !item.fieldName.empty()) {
            item.data = part;
            return true;
        }
    }
    return false;
}

void ParseMultipart(std::string_view body, const std::string& boundary, std::vector<CNfHttpFormItem>& items) {
    if (body.find(boundary + "--") == body.npos) return;
    size_t start = body.find(boundary);
    while (start != body.npos) {
        start += boundary.size();
        const size_t end = body.find(boundary, start);
        CNfHttpFormItem item;
        if (end != body.npos && ParsePart(body.substr(start, end - start), item)) items.push_back(std::move(item));
        start = end;
    }
}

}  // namespace

std::string CNfHttp::BuildUploadForm(std::string_view path, std::string_view hostPrefix, std::string_view label,
                                     std::string_view button) {
    return "<form enctype=\"multipart/form-data\" action=\"" + HtmlText(hostPrefix) + HtmlText(path) +
           "\" method=\"POST\">" + HtmlText(label) + "<input name=\"uploaded_file\" type=\"file\" /><br /><br />" +
           "<input type=\"submit\" value=\"" + HtmlText(button) + "\" /></form>";
}

CNfHttpFormResult CNfHttp::ReadFormData(CWebConnection& connection, int32_t limit,
                                        std::vector<CNfHttpFormItem>& items) {
    CNfHttpFormResult result;
    const int64_t length = connection.GetRequest().contentLength;
    if (length > limit) {
        result.error = FormatString("Maximum size (%i KB) exceeded", limit / 1024);
        if (!connection.GetRequest().isBodyHeldBack) {
            connection.SkipBody(std::max<int64_t>(2 * int64_t{limit}, 1 << 20));
        }
        return result;
    }
    const std::string type = connection.GetHeader("Content-Type").value_or("");
    const size_t before = items.size();
    if (EqualNoCase(TrimmedCopy(CutAtChar(type, ';')), kUrlEncoded)) {
        CNfHttpFormItem item;
        item.data = ReadBody(connection, length);
        if (static_cast<int64_t>(item.data.size()) < length) {
            result.error = FormatString("%i bytes read, expected %i", static_cast<int>(item.data.size()),
                                        static_cast<int>(length));
            return result;
        }
        items.push_back(std::move(item));
    } else if (BeginsWith(type, kMultipart)) {
        const std::string boundary = HeaderOption(type, "boundary");
        const std::string body = ReadBody(connection, length);
        if (!boundary.empty() && static_cast<int64_t>(body.size()) == length) {
            ParseMultipart(body, "--" + boundary, items);
        }
        result.multipart = true;
    }
    result.count = static_cast<int32_t>(items.size() - before);
    return result;
}

CNfHttpFormResult CNfHttp::ReadRequestFormData(CNfHttpRequest& request, int32_t limit,
                                               std::vector<CNfHttpFormItem>& items) {
    return request.connection ? ReadFormData(*request.connection, limit, items) : CNfHttpFormResult();
}

std::string CNfHttp::ReadRequestBody(CNfHttpRequest& request, int32_t limit) {
    if (!request.connection || request.connection->GetRequest().contentLength > limit) return {};
    return ReadBody(*request.connection, request.connection->GetRequest().contentLength);
}

bool CNfHttp::ReadUrlEncodedForm(CNfHttpRequest& request, int32_t limit, FormPairs& pairs) {
    pairs.clear();
    std::string body = ReadRequestBody(request, limit);
    std::replace(body.begin(), body.end(), '+', ' ');
    for (const std::string& piece : SplitString(body, '&')) {
        const size_t equals = piece.find('=');
        if (equals == piece.npos) continue;
        pairs.emplace_back(platform::TextFromOutside(UrlDecode(piece.substr(0, equals))),
                           platform::TextFromOutside(UrlDecode(piece.substr(equals + 1))));
    }
    return !pairs.empty();
}
