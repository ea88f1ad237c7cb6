#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "aoip/wire/NetworkOrder.h"

namespace aoip {

class CSxChBase;
class CSxRP_session;
struct CSxRemoteSource;

// What the routing protocol asks of the engine, and the fields of the request that it uses.
enum class SxQuery {
    MaySave,  // result
    Save,
    PurgeSources,     // the advertisement daemon has ended
    DeleteTerminals,  // terminals; argument: they have fallen silent
    AddSource,        // source; result: there was room
    DeviceName,       // text, as the next three
    Product,
    Model,
    Version,
    WebPort,  // result, as the next three
    DestinationCount,
    SourceCount,
    HasDhcp,
    Address,  // text, as the next
    HostName,
    IsDhcpOn,  // result, as the next two
    Link,
    HasNetwork,
    SetDhcp,     // argument
    SetAddress,  // text, as the next three
    SetNetmask,
    SetGateway,
    SetHostName,
    ApplyNetwork,
    GpoName,  // text, with the port's index as the argument; as the next three
    SetGpoName,
    GpoSource,
    SetGpoSource,
    Icon,  // data
};

struct CSxRPQueryRequest {
    // True, for Query to return.
    bool Answer(int32_t number) {
        result = number;
        return true;
    }
    bool Answer(const std::string& answer) {
        text = answer;
        return true;
    }

    int32_t argument = 0, result = 0;
    std::string text;
    const CSxRemoteSource* source = nullptr;
    std::span<const uint32_t> terminals;  // their addresses
    Bytes data;                           // a PNG file
};

// The engine, as the routing protocol sees it. Called by the server's, the daemons' and the web answer's threads.
class CSxRP_callback {
public:
    // The context is the session that asks, or null. False when the kind is unknown.
    virtual bool Query(CSxRP_session* context, SxQuery kind, CSxRPQueryRequest& request) = 0;
    virtual CSxChBase* GetChannel(bool receive, int index) = 0;  // null outside the list

protected:
    ~CSxRP_callback() = default;
};

// Queries in one line. What is not answered reads as 0 or as an empty text.
class CSxRPQuery {
public:
    explicit CSxRPQuery(CSxRP_callback& callback, CSxRP_session* context = nullptr)
        : callback_(callback), context_(context) {}

    CSxRPQueryRequest Call(SxQuery kind, CSxRPQueryRequest request = {}) const {
        return callback_.Query(context_, kind, request) ? request : CSxRPQueryRequest{};
    }
    std::string GetText(SxQuery kind) const { return Call(kind).text; }
    std::string GetIndexedText(SxQuery kind, int index) const { return Call(kind, {.argument = index}).text; }
    int32_t GetInt(SxQuery kind) const { return Call(kind).result; }
    int32_t SetInt(SxQuery kind, int32_t value) const { return Call(kind, {.argument = value}).result; }
    bool SetText(SxQuery kind, const std::string& text) const { return SetIndexedText(kind, 0, text); }
    bool SetIndexedText(SxQuery kind, int index, const std::string& text) const {
        return Call(kind, {.argument = index, .text = text}).result != 0;
    }

private:
    CSxRP_callback& callback_;
    CSxRP_session* const context_;
};

}  // namespace aoip
