#pragma once

#include <cstdint>
#include <optional>
#include <string>

class CNfHttp;
class CWebConnection;

// A request for which the web front has no page of its own, and the answer that a custom handler gives.
struct CNfHttpRequest {
    CNfHttp* front = nullptr;
    std::string path;        // decoded
    std::string hostPrefix;  // "http://studio-1:7380"; empty when the client named no host: links are relative then
    std::optional<std::string> query;
    std::string method;

    std::string contentType = "text/html";
    std::string body;          // the page, or the text of an error
    std::string extraHeaders;  // whole lines, each with its "\r\n"
    int32_t status = 0;        // 0: the body is sent; else an error answer with this status
    bool answered = false;     // the handler wrote everything itself

    CWebConnection* connection = nullptr;
    std::string GetHeader(const char* name) const;  // empty when it is missing

    // False when another site's page sent the browser here: such a request may show, but change nothing.
    bool MayChange() const;
};

// A page that others add to the web front. Called on the server's threads, also several at a time.
class CNfHttpCustomHandler {
public:
    virtual ~CNfHttpCustomHandler() = default;
    virtual bool NfHttp_HandleRequest(CNfHttpRequest& request) = 0;  // true when the request was its own
    // True when the main page shall link to it.
    virtual bool NfHttp_GetMenuLink(std::string& /*title*/, std::string& /*path*/) { return false; }
};
