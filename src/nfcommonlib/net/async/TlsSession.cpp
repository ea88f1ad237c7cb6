#include "nfcommonlib/net/async/TlsSession.h"

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/ssl.h>

#include "nfcommonlib/net/AddressTexts.h"
#include "platform/threads/Event.h"

namespace {

// The library reads and writes through the socket class, whose sends never raise a signal.
int WriteSocket(BIO* bio, const char* data, int length) {
    auto* const socket = static_cast<platform::CSocket*>(BIO_get_data(bio));
    BIO_clear_retry_flags(bio);
    const int sent = socket->Send({reinterpret_cast<const uint8_t*>(data), static_cast<size_t>(length)});
    if (sent < 0 && socket->GetLastError() == platform::socket_error::kWouldBlock) BIO_set_retry_write(bio);
    return sent;
}

int ReadSocket(BIO* bio, char* data, int length) {
    auto* const socket = static_cast<platform::CSocket*>(BIO_get_data(bio));
    BIO_clear_retry_flags(bio);
    const int received = socket->Receive({reinterpret_cast<uint8_t*>(data), static_cast<size_t>(length)});
    if (received < 0 && socket->GetLastError() == platform::socket_error::kWouldBlock) BIO_set_retry_read(bio);
    if (received == 0) BIO_set_flags(bio, BIO_FLAGS_IN_EOF);
    return received;
}

long ControlSocket(BIO* bio, int command, long, void*) {
    if (command == BIO_CTRL_EOF) return BIO_test_flags(bio, BIO_FLAGS_IN_EOF) != 0;
    return command == BIO_CTRL_FLUSH;
}

BIO_METHOD* MakeSocketMethod() {
    BIO_METHOD* const method = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket");
    BIO_meth_set_write(method, WriteSocket);
    BIO_meth_set_read(method, ReadSocket);
    BIO_meth_set_ctrl(method, ControlSocket);
    return method;
}

// Made for each connection, so that certificates which the system renews over the years count at once. The folder costs
// nothing until a certificate is looked up in it.
SSL_CTX* MakeContext() {
    SSL_CTX* const context = SSL_CTX_new(TLS_client_method());
    SSL_CTX_set_default_verify_dir(context);
    SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_min_proto_version(context, TLS1_2_VERSION);
    SSL_CTX_set_mode(context, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    // Many servers end a reply by closing without a word.
    SSL_CTX_set_options(context, SSL_OP_IGNORE_UNEXPECTED_EOF);
    return context;
}

}  // namespace

struct CTlsSession::Ssl {
    SSL_CTX* const context = MakeContext();
    SSL* const handle = SSL_new(context);

    Ssl() = default;
    ~Ssl() {
        SSL_free(handle);
        SSL_CTX_free(context);
    }
    Ssl(const Ssl&) = delete;
    Ssl& operator=(const Ssl&) = delete;
};

CTlsSession::CTlsSession(const std::string& host) : ssl_(std::make_unique<Ssl>()), host_(host) {}

CTlsSession::~CTlsSession() = default;

CTlsSession::Result CTlsSession::Handshake(platform::CSocket& socket) {
    if (!isStarted_) {
        static BIO_METHOD* const method = MakeSocketMethod();
        BIO* const bio = BIO_new(method);
        BIO_set_data(bio, &socket);
        BIO_set_init(bio, 1);
        SSL_set_bio(ssl_->handle, bio, bio);
        if (ParseIpAddressMask(host_) != 0) {
            X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(ssl_->handle), host_.c_str());
        } else {
            SSL_set_tlsext_host_name(ssl_->handle, host_.c_str());
            SSL_set1_host(ssl_->handle, host_.c_str());
        }
        isStarted_ = true;
    }
    if (Finish(SSL_connect(ssl_->handle)) > 0) return Result::Done;
    if (wouldBlock_) return Result::Pending;
    const long verdict = SSL_get_verify_result(ssl_->handle);
    const bool isOtherHost = verdict == X509_V_ERR_HOSTNAME_MISMATCH || verdict == X509_V_ERR_IP_ADDRESS_MISMATCH;
    errorText_ = verdict == X509_V_OK ? "no secure connection to host"
                 : isOtherHost        ? "certificate is for another host"
                                      : X509_verify_cert_error_string(verdict);
    return Result::Failed;
}

unsigned CTlsSession::GetInterest() const {
    return SSL_want_write(ssl_->handle) ? platform::kWritable : platform::kReadable;
}

int CTlsSession::Finish(int result) {
    const int error = result > 0 ? SSL_ERROR_NONE : SSL_get_error(ssl_->handle, result);
    wouldBlock_ = error == SSL_ERROR_WANT_READ || error == SSL_ERROR_WANT_WRITE;
    ERR_clear_error();
    if (result > 0) return result;
    return error == SSL_ERROR_ZERO_RETURN ? 0 : -1;
}

int CTlsSession::Send(std::span<const uint8_t> data) {
    return Finish(SSL_write(ssl_->handle, data.data(), static_cast<int>(data.size())));
}

int CTlsSession::Receive(std::span<uint8_t> buffer) {
    return Finish(SSL_read(ssl_->handle, buffer.data(), static_cast<int>(buffer.size())));
}
