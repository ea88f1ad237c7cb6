#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

class CNfHttp;
struct CNfHttpHandlers;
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
//
//     class CStudioPage final : public CNfHttpCustomHandler {
//     public:
//         explicit CStudioPage(CNfHttp* http) { registration_.Enter(http, *this); }
//         bool NfHttp_HandleRequest(CNfHttpRequest& request) override;
//     private:
//         CNfHttpRegistration registration_;  // the last member: no request is inside when the others go
//     };
//
// `request.front->AppendPageHeader` and `AppendPageFooter` give the body the look of the other pages.
class CNfHttpCustomHandler {
public:
    virtual ~CNfHttpCustomHandler() = default;
    virtual bool NfHttp_HandleRequest(CNfHttpRequest& request) = 0;  // true when the request was its own
    // True when the main page shall link to it.
    virtual bool NfHttp_GetMenuLink(std::string& /*title*/, std::string& /*path*/) { return false; }
};

// Has a page served for as long as it lives. It may outlive the front.
class CNfHttpRegistration {
public:
    CNfHttpRegistration() = default;
    ~CNfHttpRegistration() { Leave(); }
    CNfHttpRegistration(const CNfHttpRegistration&) = delete;
    CNfHttpRegistration& operator=(const CNfHttpRegistration&) = delete;

    void Enter(CNfHttp* front, CNfHttpCustomHandler& page);  // null: there are no web pages
    void Leave();                                            // returns when no request is inside the page any more

private:
    std::shared_ptr<CNfHttpHandlers> handlers_;
    CNfHttpCustomHandler* page_ = nullptr;
};
