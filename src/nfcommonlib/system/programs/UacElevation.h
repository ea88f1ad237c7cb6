#pragma once

#include <string>

// Administrator rights of this program and its user.
class CUacElevation {
public:
    virtual ~CUacElevation() = default;

    bool IsRunAsAdmin() const;
    bool IsUserInAdminGroup() const;  // could have the rights when asking for them

    // Starts this program again with administrator rights, after the user agreed. Does not wait for its end.
    [[nodiscard]] bool RelaunchElevated(std::string& errorText, const std::string& parameters) const;

    // --- Idle: no program switches these on ---
    bool IsProcessElevated() const;
};
