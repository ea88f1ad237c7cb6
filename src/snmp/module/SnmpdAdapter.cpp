// Joins the agent to snmpd. Everything here runs on snmpd's only thread; its library must not be called from ours.

#include <vector>

#include "platform/threads/Event.h"
#include "snmp/module/Exports.h"

// These work only in this order.
// clang-format off
#include <net-snmp/net-snmp-config.h>
#include <net-snmp/net-snmp-includes.h>
#include <net-snmp/agent/net-snmp-agent-includes.h>
// clang-format on

namespace {

constexpr timeval kTickInterval = {.tv_sec = 0, .tv_usec = 100000};
constexpr int kTrapsPerTick = 50;  // so that snmpd still answers during a flood

struct Adapter {
    unsigned alarm = 0;
    platform::CEvent* trapEvent = nullptr;  // null until the agent is set up
    netsnmp_handler_registration* registration = nullptr;
};
Adapter adapter;

std::vector<oid> ToNative(const snmp::Oid& name) {
    return {name.begin(), name.end()};
}

void SetValue(netsnmp_variable_list& variable, const snmp::Value& value) {
    if (const auto* const integer = std::get_if<int32_t>(&value)) {
        snmp_set_var_typed_integer(&variable, ASN_INTEGER, *integer);
    } else if (const auto* const text = std::get_if<std::string>(&value)) {
        snmp_set_var_typed_value(&variable, ASN_OCTET_STR, text->data(), text->size());
    }
}

void Answer(netsnmp_agent_request_info& info, netsnmp_request_info& request) {
    netsnmp_variable_list& variable = *request.requestvb;
    const bool isNext = info.mode == MODE_GETNEXT;
    snmp::Binding binding{.name = snmp::Oid(variable.name, variable.name + variable.name_length)};
    snmp::QueryResult result;
    if (!SnmpExtensionQuery(isNext ? snmp::PduType::GetNext : snmp::PduType::Get, {&binding, 1}, result)) return;

    if (result.status == snmp::ErrorStatus::NoError) {
        const std::vector<oid> name = ToNative(binding.name);
        snmp_set_var_objid(&variable, name.data(), name.size());
        SetValue(variable, binding.value);
    } else if (!isNext) {  // an unanswered GETNEXT goes on to whatever follows our region
        // "Resource unavailable" is allowed only in answers to a SET.
        const bool isUnknown = result.status == snmp::ErrorStatus::NoSuchName;
        netsnmp_set_request_error(&info, &request, isUnknown ? SNMP_NOSUCHOBJECT : SNMP_ERR_GENERR);
    }
}

// The region is registered read-only, so snmpd refuses SET itself. It also turns GETBULK into GETNEXT.
int HandleRequests(netsnmp_mib_handler*, netsnmp_handler_registration*, netsnmp_agent_request_info* info,
                   netsnmp_request_info* requests) {
    for (netsnmp_request_info* request = requests; request; request = request->next) {
        if (!request->processed) Answer(*info, *request);
    }
    return SNMP_ERR_NOERROR;
}

// snmpd stamps the trap with its own uptime, which is the one that managers compare it with.
void SendTrap(const snmp::TrapMessage& trap) {
    netsnmp_variable_list* variables = nullptr;
    for (const snmp::Binding& binding : trap.bindings) {
        const std::vector<oid> name = ToNative(binding.name);
        auto* const variable = snmp_varlist_add_variable(&variables, name.data(), name.size(), ASN_NULL, nullptr, 0);
        if (variable) SetValue(*variable, binding.value);
    }
    const std::vector<oid> enterprise = ToNative(trap.enterprise);
    send_enterprise_trap_vars(trap.genericTrap, trap.specificTrap, enterprise.data(),
                              static_cast<int>(enterprise.size()), variables);
    snmp_free_varbind(variables);
}

void SendTraps() {
    if (!adapter.trapEvent->Wait(0)) return;
    snmp::TrapMessage trap;
    for (int sent = 0; sent < kTrapsPerTick; ++sent) {
        if (!SnmpExtensionTrap(trap)) return;
        SendTrap(trap);
    }
    adapter.trapEvent->Set();
}

void StartAgent() {
    snmp::Oid region;
    SnmpExtensionInit(adapter.trapEvent, region);
    if (region.empty()) {
        snmp_log(LOG_ERR, "Mibwright: the item file is missing, is damaged or names no root OID\n");
        return;
    }
    const std::vector<oid> root = ToNative(region);
    auto* const registration =
        netsnmp_create_handler_registration("mibwright", HandleRequests, root.data(), root.size(), HANDLER_CAN_RONLY);
    if (registration && netsnmp_register_handler(registration) == MIB_REGISTERED_OK) {
        adapter.registration = registration;
    } else {
        snmp_log(LOG_ERR, "Mibwright: cannot register %s\n", snmp::FormatOid(region).c_str());
    }
}

// The agent starts at the first tick, not when it is loaded: in between snmpd may fork, which no thread survives.
void OnTick(unsigned, void*) {
    if (!adapter.trapEvent) StartAgent();
    SendTraps();
}

}  // namespace

// snmpd finds these by the name in its "dlmod" line, and calls both again whenever it reads its settings anew.
extern "C" [[gnu::visibility("default")]] void init_mibwright() {
    if (adapter.alarm == 0) adapter.alarm = snmp_alarm_register_hr(kTickInterval, SA_REPEAT, OnTick, nullptr);
}

extern "C" [[gnu::visibility("default")]] void deinit_mibwright() {
    if (adapter.alarm != 0) snmp_alarm_unregister(adapter.alarm);
    if (adapter.registration) netsnmp_unregister_handler(adapter.registration);
    SnmpExtensionClose();
    adapter = {};
}
