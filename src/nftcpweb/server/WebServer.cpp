#include "nftcpweb/server/WebServer.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <utility>

#include <civetweb.h>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/VirtualPaths.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nftcpweb/server/WebConnection.h"
#include "nftcpweb/server/WebStrangers.h"
#include "platform/files/File.h"
#include "platform/net/Socket.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

namespace {

// A client that has connected keeps a thread until its request is complete, and browsers open connections ahead. So
// there are more threads than pages need, and nobody may be silent for long.
constexpr const char* kSilenceLimitMs = "10000";
constexpr uint32_t kWakeIntervalMs = 10;

std::string TextOf(const char* text) {
    return text ? text : "";
}

class CCivetConnection : public CWebConnection {
public:
    explicit CCivetConnection(mg_connection* connection) : connection_(connection) {
        const mg_request_info& info = *mg_get_request_info(connection);
        request_.method = TextOf(info.request_method);
        request_.rawPath = UrlDecode(TextOf(info.local_uri_raw)).c_str();  // up to a null character, as file names are
        request_.path = NormalizePath(request_.rawPath);                   // "/open/../hidden" is "/hidden"
        if (info.query_string) request_.query = info.query_string;
        request_.clientAddress = info.remote_addr;
        request_.contentLength = info.content_length;
        request_.isTls = info.is_ssl != 0;
        request_.isBodyHeldBack =
            TextOf(info.http_version) == "1.1" && EqualNoCase(GetHeader("Expect").value_or(""), "100-continue");
    }

    const WebRequest& GetRequest() const override { return request_; }

    std::optional<std::string> GetHeader(const char* name) const override {
        const char* const value = mg_get_header(connection_, name);
        return value ? std::optional<std::string>(value) : std::nullopt;
    }

    int Read(std::span<char> buffer) override {
        constexpr std::string_view kContinue = "HTTP/1.1 100 Continue\r\n\r\n";
        if (!hasAnswered_ && std::exchange(request_.isBodyHeldBack, false)) {
            mg_write(connection_, kContinue.data(), kContinue.size());
        }
        return std::max(mg_read(connection_, buffer.data(), buffer.size()), 0);
    }

    bool Write(std::string_view bytes) override {
        hasAnswered_ = true;
        // A client that stops reading gets a part.
        return bytes.empty() || mg_write(connection_, bytes.data(), bytes.size()) == static_cast<int>(bytes.size());
    }

    bool SendFile(const std::string& path, const std::string& program) override {
        if (!platform::FileExists(path)) return false;
        hasAnswered_ = true;
        const std::string saveAs = "Content-Disposition: attachment; filename=\"" + program + "\"\r\n";
        mg_send_mime_file2(connection_, platform::NativePath(path).c_str(),
                           program.empty() ? nullptr : "application/octet-stream",
                           program.empty() ? nullptr : saveAs.c_str());
        return true;
    }

    bool HasAnswered() const { return hasAnswered_; }

private:
    mg_connection* const connection_;
    bool hasAnswered_ = false;
    WebRequest request_;
};

// What the library's callbacks share.
struct Site {
    CWebRequestHandler* handler = nullptr;
    CWebStrangers strangers;
};

Site& SiteOf(const mg_connection* connection) {
    return *static_cast<Site*>(mg_get_user_data(mg_get_context(connection)));
}

int OnConnected(const mg_connection* connection, void** /*data*/) {
    mg_server_port listening = {};
    mg_get_server_ports(mg_get_context(connection), 1, &listening);
    Site& site = SiteOf(connection);
    site.strangers.MakeRoom(listening.port, [&](uint32_t address) { return site.handler->IsListed(address); });
    return 0;
}

int OnBeginRequest(mg_connection* connection) {
    CCivetConnection wrapped(connection);
    const bool isDone = RunGuarded([&] { SiteOf(connection).handler->OnWebRequest(wrapped); });
    if (!isDone && !wrapped.HasAnswered()) wrapped.SendError(500, "This page has failed");
    // 0 would have the library look for a file, and a status wait for the rest of the body, as long as it drips.
    return -1;
}

// The library would write to the standard error output, with texts from outside.
int IgnoreMessage(const mg_connection*, const char*) {
    return 1;
}

// The library starts its threads itself, past the defaults of this program.
void* OnThread(const mg_context*, int /*kind*/) {
    if (const uint64_t mask = GetDefaultThreadAffinity(); mask != 0) {
        (void)platform::SetThreadAffinity(platform::CurrentThreadId(), mask);
    }
    return nullptr;
}

}  // namespace

struct CWebServer::Impl {
    std::mutex lock;  // of a start or stop
    Site site;
    mg_context* context = nullptr;
    platform::NetAddress ownAddress;
    std::atomic<int> port{0};
    platform::CThread stopper;
    platform::CEvent stopped;
};

CWebServer::CWebServer() : impl_(std::make_unique<Impl>()) {}

CWebServer::~CWebServer() {
    Stop();
}

bool CWebServer::Start(const Setup& setup, CWebRequestHandler& handler) {
    Stop();
    const std::lock_guard guard(impl_->lock);
    const std::string portText =
        (setup.address != 0 ? FormatIpAddress(setup.address) + ":" : "") + std::to_string(setup.port);
    const std::string threadsText = std::to_string(setup.threads != 0 ? setup.threads : CWebStrangers::kThreads);
    // From version 1.16 on, the library would take a "+" in a path for a blank.
    const char* options[] = {"decode_url",
                             "no",
                             "listening_ports",
                             portText.c_str(),
                             "authentication_domain",
                             setup.domain,
                             "enable_auth_domain_check",
                             "no",
                             "num_threads",
                             threadsText.c_str(),
                             "request_timeout_ms",
                             kSilenceLimitMs,
                             "static_file_max_age",
                             "0",
                             "access_control_allow_origin",
                             "",
                             nullptr};
    mg_callbacks callbacks = {};
    callbacks.init_thread = OnThread;
    callbacks.init_connection = OnConnected;
    callbacks.begin_request = OnBeginRequest;
    callbacks.log_message = IgnoreMessage;
    impl_->site.handler = &handler;
    impl_->context = mg_start(&callbacks, &impl_->site, options);
    if (!impl_->context) return false;
    mg_server_port listening = {};
    mg_get_server_ports(impl_->context, 1, &listening);
    impl_->port = listening.port;
    impl_->ownAddress = {setup.address != 0 ? setup.address : kLocalhost, static_cast<uint16_t>(listening.port)};
    return true;
}

int CWebServer::GetPort() const {
    return impl_->port;
}

// The library's own stop waits, so a thread does it.
void CWebServer::SignalStop() {
    impl_->port = 0;
    const std::lock_guard guard(impl_->lock);
    if (!impl_->context || impl_->stopper.IsJoinable()) return;
    impl_->stopped.Reset();
    const bool isStarted = impl_->stopper.Start("CWebServer::stopper", [impl = impl_.get(), context = impl_->context] {
        mg_stop(context);
        impl->stopped.Set();
    });
    if (isStarted) impl_->context = nullptr;
}

void CWebServer::Stop() {
    SignalStop();
    const std::lock_guard guard(impl_->lock);
    // The thread that accepts connections looks at its orders every two seconds, or when somebody calls.
    while (impl_->stopper.IsJoinable() && !impl_->stopped.Wait(kWakeIntervalMs)) {
        platform::CSocket caller;
        if (caller.Open(platform::CSocket::Kind::Tcp)) {
            (void)caller.Connect(impl_->ownAddress, kWakeIntervalMs);
        }
    }
    impl_->stopper.Join();
    if (impl_->context) mg_stop(impl_->context);  // there was no room for a thread
    impl_->context = nullptr;
}
