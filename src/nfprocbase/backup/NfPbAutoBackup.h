#pragma once

#include <cstdint>
#include <string>

class CNfPbBackupStore;
struct CNfPbProcess;

// Keeps the configurations with which the engine has run for an hour, a day, a week and a month. Recovery mode offers
// them. They hold no passwords.
class CNfPbAutoBackup {
public:
    CNfPbAutoBackup(const CNfPbProcess& process, CNfPbBackupStore& store) : process_(process), store_(store) {}

    static std::string GetFolder(const CNfPbProcess& process);

    void AutoBackupTick(int64_t uptimeSeconds);  // on a thread that may wait for disks

private:
    void TakeBackup(const char* label);

    const CNfPbProcess& process_;
    CNfPbBackupStore& store_;
    int64_t lastBackupCheck_ = 0;  // uptime in seconds
};
