#pragma once

#include <string>
#include <string_view>

// Texts on their way into web pages and links. Every text that was not written for the page goes through these.

// Shown as it is, whatever it holds; also between quotes.
std::string HtmlText(std::string_view text);

// "<a href=...>" from an address and a text that are not escaped yet; without a text the address is shown.
std::string HtmlLinkTo(std::string_view address, std::string_view text);
std::string HtmlLinkTo(std::string_view address);

// For a page whose own address has changed something: the browser keeps this one, which is escaped already, in its
// place. Else "Back", a reload, or tabs that are opened again would repeat the change.
std::string HtmlKeepAddress(std::string_view address);

// "/CVX/io/gain" as a part of an address: the slashes stay.
std::string UrlPath(std::string_view path);
// A name or value for an address, which is read there as UTF-8 where it can be.
std::string UrlName(std::string_view name);
