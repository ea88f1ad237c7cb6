#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// What a client asks of the web server. Texts are bytes as they came, not terminated by anything but their length.
struct WebRequest {
    std::string method;                // "GET"
    std::string path;                  // decoded, without "//" and steps up
    std::string rawPath;               // decoded, otherwise as received
    std::optional<std::string> query;  // what follows the first "?", not decoded
    std::string clientAddress;
    int64_t contentLength = -1;  // of the posted body; -1 when the client does not say
    bool isTls = false;
    bool isBodyHeldBack = false;  // the client sends it when the first Read asks for it ("Expect: 100-continue")

    bool IsHead() const { return method == "HEAD"; }
    // Link checkers and previews send the others to any address that they see.
    bool HasChangingMethod() const { return method == "GET" || method == "POST" || method == "PUT"; }
};

// One request with the way back to its client. Used by one thread.
class CWebConnection {
public:
    virtual ~CWebConnection() = default;

    virtual const WebRequest& GetRequest() const = 0;
    virtual std::optional<std::string> GetHeader(const char* name) const = 0;  // in any case of letters

    // Of the posted body: bytes read, 0 at its end or when the client is gone.
    virtual int Read(std::span<char> buffer) = 0;
    // The rest of it, but no more than this. A client listens to an answer when it has sent everything.
    void SkipBody(int64_t mostBytes);
    virtual bool Write(std::string_view bytes) = 0;

    // --- Whole answers: one for each request -----------------------------------------------------------------------
    // Text is Windows-1252 and says so. A HEAD request gets the headers alone.
    // Extra headers are whole lines, each with its "\r\n".
    void SendMemory(std::string_view contentType, std::string_view body, std::string_view extraHeaders = {},
                    int status = 200);
    // The headers alone; the body follows through Write and ends with the connection.
    void SendStreamHeaders(std::string_view contentType);
    // With the content type of its extension, or as a program for the browser to save under this name. False, and
    // nothing sent, when there is no such file.
    [[nodiscard]] virtual bool SendFile(const std::string& path, const std::string& program = "") = 0;
    // The text is shown, never interpreted.
    void SendError(int status, std::string_view text, std::string_view extraHeaders = {});
    void SendRedirect(std::string_view address, std::string_view extraHeaders);

private:
    void SendHeaders(int status, std::string_view contentType, std::optional<uint64_t> length, std::string_view extra);
};

// "Not Found"
const char* WebStatusText(int status);
