#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

// Short Lua expressions that come with parameters. They see the arguments a[1], a[2] ..., the raw value x, math and
// string.format, and nothing else; they are stopped when they run long or need much memory. One that fails gives no
// value and is reported once. Any thread but an audio thread.
namespace NfExpression {

std::optional<bool> EvaluateCondition(const std::string& expression, std::span<const int32_t> arguments);
std::optional<std::string> Translate(const std::string& expression, int32_t x, std::span<const int32_t> arguments);

}  // namespace NfExpression
