#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The services, devices and driver packages of the system below a root folder, as an installer cleans them up. Nothing
// outside that folder is changed, wherever names and links lead. Paths are given as that system itself knows them.
//
//     etc/systemd/system/NAME.service     a service
//     sys/bus/BUS/devices/NAME            a device; its hardware id is its "modalias"
//     var/lib/driver-inf/NAME.inf         the description of an installed driver package
//     usr/src, var/lib/dkms               its sources and modules, which DKMS looks after
//
// Failures leave their number in LastError.
class CDriverStore {
public:
    struct Device {
        std::string path;
        std::vector<std::string> hardwareIds;
    };
    struct Package {
        std::string name, version;  // as in its dkms.conf
        std::string description;    // path of its .inf file on this computer, beside the sources
    };

    // None when there is no such folder, and for the running system itself unless this program or library is installed.
    static std::optional<CDriverStore> Open(const std::string& root);

    std::string OnThisComputer(std::string_view path) const;

    [[nodiscard]] bool MakeWritable(std::string_view path) const;
    [[nodiscard]] bool Delete(std::string_view path) const;  // a file; of a link only the link

    bool HasServices() const;
    bool HasService(std::string_view name) const;
    [[nodiscard]] bool DeleteService(std::string_view name) const;  // with the links that start it; it is not stopped

    std::optional<std::vector<Device>> ListDevices() const;
    [[nodiscard]] bool RemoveDevice(const Device& device) const;

    std::vector<std::string> ListDescriptions() const;
    [[nodiscard]] bool Install(const Package& package) const;  // in place of the same version
    [[nodiscard]] bool Uninstall(const Package& package) const;

private:
    explicit CDriverStore(std::string root) : root_(std::move(root)) {}

    std::optional<std::string> Resolve(std::string_view path) const;
    std::optional<std::string> MakeFolder(std::string_view path) const;
    bool RunDkms(const std::vector<std::string>& order, const Package& package) const;

    std::string root_;  // UTF-8, without links and without "/" at its end
};

}  // namespace platform
