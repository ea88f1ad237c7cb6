#pragma once

#include <initializer_list>

#include "aoip/sxrp/CommandObjects.h"
#include "nfcommonlib/net/ProtocolCheck.h"
#include "nfcommonlib/net/TcpConsole.h"

namespace aoip {

// A batch is framed for all clients, so that each sees its changes as one.
class CSxRP_broadcast {
public:
    virtual void BroadcastBegin() = 0;
    virtual void BroadcastEnd() = 0;  // ticks every session first

protected:
    ~CSxRP_broadcast() = default;
};

// One client's dialogue in the routing protocol: bytes in, bytes out. Anybody may read and subscribe. This machine may
// write, and so may an address on the whitelist after its LOGIN. A setting that succeeds is not answered; subscribers
// see the new line. For the server's thread.
class CSxRP_session {
public:
    static constexpr size_t kLongestLine = 4096;

    struct Setup {
        CSxRP_callback& engine;
        CSxGPIO* gpio;
        CSxRP_broadcast& server;
        uint32_t peer;
        bool isOwnAddress = false;  // the peer is where the server listens, and so may be one of its daemons
    };

    explicit CSxRP_session(const Setup& setup);

    [[nodiscard]] bool Feed(std::string_view bytes, TickMs now);  // false: the connection must be closed
    void Tick(TickMs now);
    void SampleMeters();
    void Send(std::string_view text) { client_.Send(text); }
    std::string TakeOutput();  // as it goes onto the wire

private:
    using List = CCommandObjects::List;

    void RecogniseDaemon(const std::string& line);
    bool Dispatch(std::string_view line);
    void EchoOutput();

    // False: "bad command". Each gets the word in capitals, and what follows its blank.
    bool OnVersion(std::string_view word, std::string_view arguments);
    bool OnChannel(std::string_view word, std::string_view arguments);
    bool OnNetwork(std::string_view word, std::string_view arguments);
    bool OnBatch(std::string_view word, std::string_view arguments);
    bool OnMeter(std::string_view word, std::string_view arguments);
    bool OnLevel(std::string_view word, std::string_view arguments);
    bool OnLogin(std::string_view word, std::string_view arguments);
    bool OnPassword(std::string_view word, std::string_view arguments);
    bool OnSave(std::string_view word, std::string_view arguments);
    bool OnGpio(std::string_view word, std::string_view arguments);
    bool OnSet(std::string_view word, std::string_view arguments);
    bool OnStatistics(std::string_view word, std::string_view arguments);
    bool OnHelp(std::string_view word, std::string_view arguments);

    template <class Object>
    Object* FindOrRefuse(const std::vector<Object*>& list, std::string_view number);
    void SendAll(std::initializer_list<const List*> lists);
    void SendOne(const List& list, std::string_view number);

    const Setup setup_;
    SxRPClient client_;
    CCommandObjects objects_;
    CTcpConsole console_;
    size_t echoedBytes_ = 0;  // of the output, which the console has seen
    CLineBuffer input_{"\n", kLongestLine};
    bool speaksUtf8_ = false;  // gets its answers in it; others get Windows-1252
    Tokens firstLines_;
    CProtocolCheck check_;
    bool isDaemon_ = false, usesMeters_ = false;
};

}  // namespace aoip
