#pragma once

#include <algorithm>
#include <string>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/NfHttp.h"
#include "platform/files/File.h"
#include "platform/net/Socket.h"
#include "platform/system/Process.h"
#include "support/UniqueName.h"

// A tree with one parameter of each kind that web pages treat in a way of their own.
class CWebTree {
public:
    explicit CWebTree(CNfParameterCallback* owner = nullptr, const char* title = "Input %s") {
        CNfProductInfo info;
        info.productName = "Corvex";
        info.hostName = "studio-1";
        info.version = "3.30.73";
        builder.SetProductInfo(info);
        CNfBuilderContext context = builder.GetContext();
        context.instance = context.core = 0;
        context.instanceTitle = MakeTitle("Instance", "CVX");
        context.coreTitle = MakeTitle("Input and Output", "io");
        builder.SetContext(context);
        builder.SetGroupTitle(MakeTitle("Levels"), "levels");
        const auto add = [&](const char* key, int control, int type) {
            auto parameter = CNfParameter::Create(owner);
            parameter->key = key;
            parameter->title = MakeTitle(FormatString(title, key).c_str());
            parameter->controlType = control;
            parameter->dataType = type;
            return builder.AddParameter(std::move(parameter));
        };
        gain = add("gain", nfslider, nfint);
        gain->SetQuiet(9);
        mute = add("mute", nftoggle, nfint);
        source = add("source", nfmultistring, nfint);
        source->AddMultistringItem(MakeTitle("Device"), 0);
        source->AddMultistringItem(MakeTitle("Network"), 1);
        name = add("name", nfedit, nfstring);
        name->SetQuiet(std::string("Radio <b>\"One\"</b> & 'Two'"));
        command = add("restart", nfcommand, nfint);
        command->AddAutoGrayCondition(NfGray::Equal, gain, 0);
        label = add("state", nftext, nfstring);
        label->SetQuiet(std::string("On"));
        alarm = add("silence", nfalarm, nfint);
        password = add("security_password", nfedit, nfstring);
        password->editStyle = kNfEditPassword;
        password->SetQuiet(std::string("sesame7"));
        level = add("level", nfslider, nffloat);
        level->scale = 10;
        level->SetQuiet(35);
        hidden = add("calibration", nfslider, nfint);
        hidden->accessBits = 1;
        builder.usesVisualisation = false;
        builder.Finalize();
    }

    std::string GetState() const {
        std::string state;
        for (int i = 0; i < builder.GetParameterCount(); ++i) state += builder.GetParameter(i)->GetValueText() + "|";
        return state;
    }

    CNfBuilder builder;
    CNfParameter *gain, *mute, *source, *name, *command, *label, *alarm, *password, *level, *hidden;
};

struct WebAnswer {
    int status = 0;
    std::string headers, body;
};

// Connects and sends the bytes as they are. Closed when nobody listens.
inline platform::CSocket StartRequest(int port, std::string_view bytes, const char* from = "127.0.0.1") {
    constexpr uint32_t kPatienceMs = 30000;
    platform::CSocket socket;
    if (!socket.Open(platform::CSocket::Kind::Tcp) || !socket.Bind({platform::ResolveHost(from).at(0), 0}) ||
        !socket.Connect({0x7F000001, static_cast<uint16_t>(port)}, kPatienceMs)) {
        return {};
    }
    socket.SetTimeouts(kPatienceMs, kPatienceMs);
    socket.Send({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    return socket;
}

// And reads one answer.
inline WebAnswer Exchange(int port, const std::string& bytes, const char* from = "127.0.0.1") {
    platform::CSocket socket = StartRequest(port, bytes, from);
    WebAnswer answer;
    if (!socket.IsOpen()) return answer;
    std::string received;
    uint8_t buffer[8192];
    size_t end = std::string::npos, length = std::string::npos;
    while (end == std::string::npos || received.size() - end - 4 < length) {
        const int n = socket.Receive(buffer);
        if (n <= 0) break;
        received.append(reinterpret_cast<char*>(buffer), static_cast<size_t>(n));
        end = received.find("\r\n\r\n");
        const size_t found = received.find("Content-Length: ");
        if (found < end && end != std::string::npos) length = std::strtoul(received.c_str() + found + 16, nullptr, 10);
        if (bytes.starts_with("HEAD")) length = 0;
    }
    if (end == std::string::npos) return answer;
    answer.headers = received.substr(0, end + 2);
    answer.body = received.substr(end + 4);
    answer.status = std::atoi(answer.headers.c_str() + std::min(answer.headers.find(' '), end));
    return answer;
}

inline WebAnswer Get(int port, const std::string& address, const std::string& headers = "",
                     const char* from = "127.0.0.1") {
    const bool hasHost = ToLowerString(headers).find("host:") != std::string::npos;
    return Exchange(
        port, "GET " + address + " HTTP/1.1\r\n" + (hasHost ? "" : "Host: 127.0.0.1\r\n") + headers + "\r\n", from);
}

// As "curl -d ''" does.
inline WebAnswer Post(int port, const std::string& address, const std::string& headers = "Host: 127.0.0.1\r\n") {
    return Exchange(port, "POST " + address + " HTTP/1.1\r\n" + headers + "Content-Length: 0\r\n\r\n");
}

// What the HTML checker calls errors; empty for a good page.
inline std::string FindPageErrors(const std::string& page) {
    const std::string path = platform::TempFolder() + "/" + UniqueName("page") + ".html";
    platform::CProcess tidy;
    std::string report;
    if (!platform::WriteWholeFile(path, page) ||
        !tidy.Start({.arguments = {"tidy", "-e", "-q", path}, .captureOutput = true})) {
        return "the checker does not run";
    }
    for (std::string more; tidy.ReadOutput(more, 10000);) report += more;
    const bool hasErrors = tidy.Wait(10000).value_or(2) >= 2;
    (void)platform::DeleteFile(path);
    return hasErrors ? report : "";
}
