#include <chrono>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "platform/system/DynamicLibrary.h"

// These work only in this order.
// clang-format off
#include <net-snmp/net-snmp-config.h>
#include <net-snmp/net-snmp-includes.h>
#include <net-snmp/agent/net-snmp-agent-includes.h>
// clang-format on

namespace {

constexpr oid kRegion[] = {1, 3, 6, 1, 4, 1, 8072, 9999, 9999, 1};

// Does what snmpd does for its "dlmod" line, for a request, and when it reads its settings again.
TEST(AgentModule, AnswersTheProgramThatLoadsItUntilItIsUnloaded) {
    netsnmp_ds_set_boolean(NETSNMP_DS_LIBRARY_ID, NETSNMP_DS_LIB_ALARM_DONT_USE_SIG, 1);
    ASSERT_EQ(init_agent("agent_module_test"), 0);
    platform::CDynamicLibrary module;
    ASSERT_TRUE(module.Open(AGENT_MODULE));
    const auto call = [&module](const char* function) { reinterpret_cast<void (*)()>(module.Find(function))(); };
    const auto findRegion = [] {
        const netsnmp_subtree* const region = netsnmp_subtree_find(kRegion, std::size(kRegion), nullptr, "");
        return region && region->reginfo->handlerName == std::string("mibwright") ? region->reginfo : nullptr;
    };

    for (int round = 0; round < 2; ++round) {
        call("init_mibwright");
        EXPECT_FALSE(findRegion()) << "threads must not start before snmpd has forked";
        std::this_thread::sleep_for(std::chrono::milliseconds(150));  // its timer ticks every 100 ms
        run_alarms();
        netsnmp_handler_registration* const region = findRegion();
        ASSERT_TRUE(region);

        netsnmp_agent_request_info info{};
        info.mode = MODE_GETNEXT;
        netsnmp_variable_list variable{};
        snmp_set_var_objid(&variable, kRegion, std::size(kRegion));
        netsnmp_request_info request{};
        request.requestvb = &variable;
        EXPECT_EQ(netsnmp_call_handlers(region, &info, &request), SNMP_ERR_NOERROR);
        EXPECT_GT(variable.name_length, std::size(kRegion));
        EXPECT_EQ(variable.type, ASN_INTEGER) << "the state of the link to the engine comes first";
        snmp_reset_var_buffers(&variable);

        call("deinit_mibwright");
        EXPECT_FALSE(findRegion());
    }
}

}  // namespace
