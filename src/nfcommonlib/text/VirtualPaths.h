#pragma once

#include <string>
#include <string_view>
#include <vector>

// Paths that a client sends, of web pages and of the FTP server's files.

// Without "\", "//", "." and "..". It never climbs above "/". A trailing slash stays, and ".." leaves one.
std::string NormalizePath(std::string_view path);
std::vector<std::string_view> SplitComponents(std::string_view path);
