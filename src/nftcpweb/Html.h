#pragma once

#include <string>
#include <string_view>

// Texts on their way into web pages and links. Every text that was not written for the page goes through these.

// Shown as it is, whatever it holds; also between quotes.
std::string HtmlText(std::string_view text);

// "<a href=...>" from an address and a text that are not escaped yet; without a text the address is shown.
std::string HtmlLinkTo(std::string_view address, std::string_view text);
std::string HtmlLinkTo(std::string_view address);

// "/CVX/io/gain" as a part of an address: the slashes stay.
std::string UrlPath(std::string_view path);

// A value that a browser or a script has sent, decoded: their texts are UTF-8, old scripts send Windows-1252.
std::string TextFromWeb(const std::string& bytes);
