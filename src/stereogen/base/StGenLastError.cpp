#include "stereogen/base/StGenLastError.h"

#include <atomic>
#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <exception>
#include <mutex>

namespace {

std::mutex faultTextMutex;
char faultText[256];

// Either a literal or faultText.
std::atomic<const char*> lastError{nullptr};
std::atomic<bool> errorFlag{false};
std::atomic<bool> failureFlag{false};
std::atomic<int> threadFaults{0};

void AppendExceptionText() {
    if (!std::current_exception()) return;
    try {
        throw;
    } catch (const std::exception& exception) {
        const size_t length = std::strlen(faultText);
        std::snprintf(faultText + length, sizeof(faultText) - length, ": %s", exception.what());
    } catch (...) {
    }
}

}  // namespace

void StGenSetLastError(const char* literal) {
    lastError = literal;
}

std::string StGenLastError() {
    std::lock_guard lock(faultTextMutex);
    const char* text = lastError;
    return text ? text : "";
}

void StGenNoteThreadFault() {
    errorFlag = true;
    ++threadFaults;
}

void StGenFaultFlags() {
    errorFlag = true;
    failureFlag = true;
}

void StGenClearFaultFlags() {
    errorFlag = false;
    failureFlag = false;
}

bool StGenHasFault() {
    return errorFlag;
}

bool StGenHasFailed() {
    return failureFlag;
}

int StGenThreadFaultCount() {
    return threadFaults;
}

int StGenFaultFilter(const char* threadName, const StGenFault& fault) {
    std::lock_guard lock(faultTextMutex);
    if (fault.code == StGenFault::kAccessViolation) {
        std::snprintf(faultText, sizeof(faultText),
                      "%s (Exception 0x%" PRIx32 " at address 0x%" PRIx64 ", read/write=%" PRId64
                      ", r/w location=0x%" PRIx64 "). Offset-info: 0x%x",
                      threadName, fault.code, fault.address, fault.access, fault.location, 0u);
    } else {
        std::snprintf(faultText, sizeof(faultText),
                      "%s (Exception 0x%" PRIx32 " at address 0x%" PRIx64 "). Offset-info: 0x%x", threadName,
                      fault.code, fault.address, 0u);
        AppendExceptionText();
    }
    lastError = faultText;
    return 1;
}

int StGenFaultAddress(const StGenFault& fault, uint64_t& destination) {
    destination = fault.address;
    return 1;
}
