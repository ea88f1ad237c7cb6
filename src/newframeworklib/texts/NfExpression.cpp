#include "newframeworklib/texts/NfExpression.h"

#include <cstdlib>
#include <lua.hpp>
#include <mutex>
#include <set>

#include "newframeworklib/NfLog.h"
#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

constexpr int kMaxInstructions = 10000;
constexpr size_t kMaxBytes = 256 * 1024;

void* Allocate(void* userData, void* old, size_t oldSize, size_t newSize) {
    size_t& used = *static_cast<size_t*>(userData);
    if (!old) oldSize = 0;  // then it is a type code
    if (newSize == 0) {
        std::free(old);
        used -= oldSize;
        return nullptr;
    }
    if (newSize > oldSize && used - oldSize + newSize > kMaxBytes) return nullptr;
    void* const block = std::realloc(old, newSize);
    if (block) used += newSize - oldSize;
    return block;
}

void StopRunaway(lua_State* lua, lua_Debug*) {
    luaL_error(lua, "takes too long");
}

// A fresh interpreter for each expression: nothing that one leaves behind can reach another.
class CInterpreter {
public:
    CInterpreter() : lua_(lua_newstate(Allocate, &used_)) {}
    ~CInterpreter() {
        if (lua_) lua_close(lua_);
    }
    CInterpreter(const CInterpreter&) = delete;

    // Leaves the value of the expression on the stack.
    bool Run(const std::string& expression, int32_t x, std::span<const int32_t> arguments) {
        if (!lua_) return false;
        const std::string chunk = "return " + expression;
        Call call{chunk, x, arguments};
        lua_pushcfunction(lua_, &CInterpreter::Protected);
        lua_pushlightuserdata(lua_, &call);
        return lua_pcall(lua_, 1, 1, 0) == LUA_OK;
    }
    lua_State* Get() { return lua_; }

private:
    struct Call {
        const std::string& chunk;
        int32_t x;
        std::span<const int32_t> arguments;
    };

    // Errors leave this function by a jump, so it owns nothing.
    static int Protected(lua_State* lua) {
        const Call& call = *static_cast<const Call*>(lua_touserdata(lua, 1));
        luaL_requiref(lua, "math", luaopen_math, 1);
        luaL_requiref(lua, "string", luaopen_string, 0);
        lua_getfield(lua, -1, "format");
        lua_createtable(lua, 0, 1);
        lua_insert(lua, -2);
        lua_setfield(lua, -2, "format");
        lua_setglobal(lua, "string");
        // Texts would lead to the whole string library through their methods.
        lua_pushliteral(lua, "");
        lua_pushnil(lua);
        lua_setmetatable(lua, -2);
        lua_createtable(lua, static_cast<int>(call.arguments.size()), 0);
        for (size_t i = 0; i < call.arguments.size(); ++i) {
            lua_pushinteger(lua, call.arguments[i]);
            lua_rawseti(lua, -2, static_cast<lua_Integer>(i) + 1);
        }
        lua_setglobal(lua, "a");
        lua_pushinteger(lua, call.x);
        lua_setglobal(lua, "x");

        if (luaL_loadbufferx(lua, call.chunk.data(), call.chunk.size(), "=expression", "t") != LUA_OK)
            return lua_error(lua);
        lua_sethook(lua, StopRunaway, LUA_MASKCOUNT, kMaxInstructions);
        lua_call(lua, 0, 1);
        return 1;
    }

    size_t used_ = 0;
    lua_State* const lua_;
};

struct Reported {
    std::mutex lock;
    std::set<std::string> expressions;
};

void ReportOnce(const std::string& expression, lua_State* lua) {
    static CNeverDestroyed<Reported> reported;
    const std::lock_guard guard(reported.Get().lock);
    if (!reported.Get().expressions.insert(expression).second) return;
    const char* const reason = lua ? lua_tostring(lua, -1) : nullptr;
    NfLog(kLogWarning, "Expression \"%s\" failed: %s", expression.c_str(), reason ? reason : "no memory");
}

}  // namespace

namespace NfExpression {

std::optional<bool> EvaluateCondition(const std::string& expression, std::span<const int32_t> arguments) {
    CInterpreter interpreter;
    if (interpreter.Run(expression, 0, arguments)) return lua_toboolean(interpreter.Get(), -1) != 0;
    ReportOnce(expression, interpreter.Get());
    return std::nullopt;
}

std::optional<std::string> Translate(const std::string& expression, int32_t x, std::span<const int32_t> arguments) {
    CInterpreter interpreter;
    if (interpreter.Run(expression, x, arguments)) {
        if (const char* const text = lua_tostring(interpreter.Get(), -1)) return text;
    }
    ReportOnce(expression, interpreter.Get());
    return std::nullopt;
}

}  // namespace NfExpression
