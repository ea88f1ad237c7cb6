#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What servers say about a stream and what it plays.
namespace bassstreaming {

struct StreamHeaders {
    int bitrateKbps = 0;       // as announced; 0 when unknown
    int metadataInterval = 0;  // bytes of audio between two blocks of metadata; 0 without any
    // A web server sends a file as fast as it is taken, and can begin anywhere in it. A length alone is no sign of one:
    // live streams may have it too, and would be late if they were taken for files.
    bool isFile = false;
    std::string stationName, server;
    std::string contentType;  // in lower case
};
StreamHeaders ReadStreamHeaders(const std::vector<std::string>& lines);

// None where the text says nothing about the title; the last one then still holds.
std::optional<std::string> TitleFromIcyMetadata(std::string_view metadata);
std::optional<std::string> TitleFromComments(const std::vector<std::string>& comments);  // "key=value"

// A server's text as ours: trimmed, without control characters, and converted when it is UTF-8.
std::string CleanServerText(std::string_view text);

// The number at its beginning, after any blanks; 0 when there is none.
int LeadingNumber(std::string_view text);

}  // namespace bassstreaming
