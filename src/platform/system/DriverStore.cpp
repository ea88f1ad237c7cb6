#include "platform/system/DriverStore.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <fstream>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr int kErrorInstallFailure = 1603;
constexpr char kUnits[] = "/etc/systemd/system/", kBuses[] = "/sys/bus/", kDescriptions[] = "/var/lib/driver-inf/";
constexpr char kSources[] = "/usr/src/", kDkmsTree[] = "/var/lib/dkms/", kModules[] = "/usr/lib/modules/";

bool Fail(int error) {
    SetLastError(error);
    return false;
}

std::nullopt_t None(int error) {
    SetLastError(error);
    return std::nullopt;
}

bool Check(bool hasSucceeded) {
    return hasSucceeded || Fail(ErrorFromErrno(errno));
}

bool IsPlainName(std::string_view name) {
    return !name.empty() && name.find('/') == name.npos && name[0] != '.' && name[0] != '-';
}

std::vector<std::string> ListNames(const std::optional<std::string>& folder) {
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry(folder.value_or(""), error); !error && entry != end(entry);
         entry.increment(error)) {
        names.push_back(TextFromName(entry->path().filename().native()));
    }
    std::ranges::sort(names);
    return names;
}

std::string SourceFolderOf(const CDriverStore::Package& package) {
    return kSources + package.name + "-" + package.version;
}

std::string DescriptionOf(const CDriverStore::Package& package) {
    return kDescriptions + package.name + "-" + package.version + ".inf";
}

}  // namespace

std::optional<CDriverStore> CDriverStore::Open(const std::string& root) {
    std::error_code error;
    const fs::path folder = fs::canonical(Utf8FromText(root), error);
    if (error || !fs::is_directory(folder, error)) return None(kErrorPathNotFound);
    if (!fs::equivalent(folder, "/", error)) return CDriverStore(folder);
    if (!IsModuleInstalled()) return None(kErrorAccessDenied);
    return CDriverStore("");
}

std::string CDriverStore::OnThisComputer(std::string_view path) const {
    return TextFromName(root_) + std::string(path);
}

// Follows the links in all but the last part, so a path that ends with "/" is followed to its end.
std::optional<std::string> CDriverStore::Resolve(std::string_view path) const {
    const fs::path wanted = root_ + "/" + Utf8FromText(path), name = wanted.filename();
    std::error_code error;
    const fs::path folder = fs::canonical(wanted.parent_path(), error);
    if (error) return None(kErrorPathNotFound);
    const bool isInside = (folder / "").native().starts_with(root_ + "/") && name != "." && name != "..";
    if (!isInside) return None(kErrorAccessDenied);
    return folder / name;
}

// Level by level, so that no link on the way leads outside.
std::optional<std::string> CDriverStore::MakeFolder(std::string_view path) const {
    for (size_t end = path.find('/', 1); end != path.npos; end = path.find('/', end + 1)) {
        if (const auto level = Resolve(path.substr(0, end))) mkdir(level->c_str(), 0755);
    }
    return Resolve(path);
}

// --- Files and services ---

bool CDriverStore::MakeWritable(std::string_view path) const {
    const auto file = Resolve(path);
    struct stat status {};
    if (!file || !Check(lstat(file->c_str(), &status) == 0)) return false;
    const bool mayBeOutside = S_ISLNK(status.st_mode) || status.st_nlink > 1;
    return mayBeOutside || Check(chmod(file->c_str(), status.st_mode | S_IWUSR) == 0);
}

bool CDriverStore::Delete(std::string_view path) const {
    const auto file = Resolve(path);
    return file && Check(unlink(file->c_str()) == 0);
}

bool CDriverStore::HasServices() const {
    const auto folder = Resolve(kUnits);
    return folder && Check(access(folder->c_str(), W_OK) == 0);
}

bool CDriverStore::HasService(std::string_view name) const {
    if (!IsPlainName(name)) return Fail(kErrorInvalidParameter);
    const auto unit = Resolve(kUnits + std::string(name) + ".service");
    return unit && Check(faccessat(AT_FDCWD, unit->c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0);
}

bool CDriverStore::DeleteService(std::string_view name) const {
    if (!HasService(name)) return false;
    const std::string unit = std::string(name) + ".service";
    for (const std::string& folder : ListNames(Resolve(kUnits))) {
        if (folder.ends_with(".wants") || folder.ends_with(".requires")) (void)Delete(kUnits + folder + "/" + unit);
    }
    return Delete(kUnits + unit);
}

// --- Devices ---

std::optional<std::vector<CDriverStore::Device>> CDriverStore::ListDevices() const {
    const auto buses = Resolve(kBuses);
    if (!buses) return {};
    std::vector<Device> devices;
    for (const std::string& bus : ListNames(buses)) {
        const std::string folder = kBuses + bus + "/devices/";
        for (const std::string& name : ListNames(Resolve(folder))) {
            Device& device = devices.emplace_back(Device{folder + name + "/"});
            std::ifstream ids(Resolve(device.path + "modalias").value_or(""));
            for (std::string id; std::getline(ids, id) && !id.empty();) device.hardwareIds.push_back(id);
        }
    }
    return devices;
}

// A USB device bears its ids on its interfaces, and only the whole of it can be removed.
bool CDriverStore::RemoveDevice(const Device& device) const {
    if (!Resolve(device.path)) return LastError() == kErrorPathNotFound;  // it went with one before it
    const bool isUsbInterface =
        device.path.starts_with(std::string(kBuses) + "usb/") && device.path.find(':') != std::string::npos;
    const auto order = Resolve(device.path + (isUsbInterface ? "../remove" : "remove"));
    if (!order) return false;
    const int fd = open(order->c_str(), O_WRONLY | O_NOFOLLOW | O_CLOEXEC);
    if (!Check(fd >= 0)) return false;
    const bool isRemoved = Check(write(fd, "1", 1) == 1);
    close(fd);
    return isRemoved;
}

// --- Driver packages ---

std::vector<std::string> CDriverStore::ListDescriptions() const {
    std::vector<std::string> paths;
    for (const std::string& name : ListNames(Resolve(kDescriptions))) paths.push_back(kDescriptions + name);
    return paths;
}

bool CDriverStore::Install(const Package& package) const {
    if (!IsPlainName(package.name) || !IsPlainName(package.version)) return Fail(kErrorInvalidParameter);
    if (!MakeFolder(kSources) || !MakeFolder(kDescriptions)) return false;
    const auto sources = Resolve(SourceFolderOf(package)), description = Resolve(DescriptionOf(package));
    if (!sources || !description) return false;
    std::error_code error, absent;
    const fs::path original = fs::canonical(NativePath(package.description), error);
    if (!error && !fs::equivalent(original.parent_path(), *sources, absent)) {
        fs::remove_all(*sources, error);
        if (!error)
            fs::copy(original.parent_path(), *sources, fs::copy_options::recursive | fs::copy_options::copy_symlinks,
                     error);
    }
    if (error) return Fail(ErrorFromErrno(error.value()));
    if (!RunDkms({"install", "--force"}, package)) return false;
    unlink(description->c_str());  // it may be a link
    return fs::copy_file(original, *description, error) || Fail(ErrorFromErrno(error.value()));
}

bool CDriverStore::Uninstall(const Package& package) const {
    if (!IsPlainName(package.name) || !IsPlainName(package.version)) return Fail(kErrorInvalidParameter);
    const auto sources = Resolve(SourceFolderOf(package));
    if (!sources || !RunDkms({"remove", "--all"}, package)) return false;
    (void)Delete(DescriptionOf(package));
    std::error_code error;
    fs::remove_all(*sources, error);
    return !error || Fail(ErrorFromErrno(error.value()));
}

bool CDriverStore::RunDkms(const std::vector<std::string>& order, const Package& package) const {
    std::vector<std::string> arguments{"dkms"};
    arguments.insert(arguments.end(), order.begin(), order.end());
    arguments.push_back(package.name + "/" + package.version);
    for (const auto& [option, path] :
         {std::pair{"--sourcetree", kSources}, {"--dkmstree", kDkmsTree}, {"--installtree", kModules}}) {
        const auto folder = MakeFolder(path);
        if (!folder) return false;
        arguments.insert(arguments.end(), {option, TextFromName(fs::path(*folder).parent_path().native())});
    }
    if (!root_.empty()) arguments.emplace_back("--no-depmod");  // it would index the running system's modules
    CProcess dkms;
    return dkms.Start({.arguments = arguments}) && (dkms.Wait() == 0 || Fail(kErrorInstallFailure));
}

}  // namespace platform
