#include "platform/idle/MappedImage.h"

#include <cerrno>
#include <cstring>
#include <optional>

#include <dlfcn.h>
#include <elf.h>
#include <strings.h>
#include <sys/mman.h>
#include <unistd.h>

#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

using Image = std::span<const uint8_t>;

template <class Record>
std::optional<Record> ReadRecord(Image image, uint64_t table, uint64_t index) {
    if (table > image.size() || index >= (image.size() - table) / sizeof(Record)) return {};
    Record record;
    std::memcpy(&record, image.data() + table + index * sizeof record, sizeof record);
    return record;
}

std::string ReadName(Image image, uint64_t offset) {
    std::string name;
    for (; offset < image.size() && image[offset] != 0; ++offset) name += static_cast<char>(image[offset]);
    return name;
}

// None for an image that is cut, which the system's loader would crash on: the table of sections comes last.
std::optional<std::vector<std::string>> ListExports(Image image, const Elf64_Ehdr& header) {
    std::vector<std::string> names;
    for (unsigned i = 0; i < header.e_shnum; ++i) {
        const auto section = ReadRecord<Elf64_Shdr>(image, header.e_shoff, i);
        if (!section) return {};
        if (section->sh_type != SHT_DYNSYM) continue;
        const auto texts = ReadRecord<Elf64_Shdr>(image, header.e_shoff, section->sh_link);
        for (uint64_t k = 0; k < section->sh_size / sizeof(Elf64_Sym); ++k) {
            const auto symbol = ReadRecord<Elf64_Sym>(image, section->sh_offset, k);
            if (!symbol || !texts) return {};
            if (symbol->st_shndx != SHN_UNDEF) names.push_back(ReadName(image, texts->sh_offset + symbol->st_name));
        }
    }
    return names;
}

std::nullptr_t Fail(int error) {
    SetLastError(error);
    return nullptr;
}

}  // namespace

std::unique_ptr<MappedImage> MappedImage::Map(Image image) {
    const auto header = ReadRecord<Elf64_Ehdr>(image, 0, 0);
    if (!header) return Fail(kErrorInvalidData);
    const bool isElf64 = std::memcmp(header->e_ident, ELFMAG, SELFMAG) == 0 && header->e_ident[EI_CLASS] == ELFCLASS64;
    if (!isElf64 || header->e_type != ET_DYN || header->e_shnum == 0) return Fail(kErrorBadFormat);
    auto exports = ListExports(image, *header);
    if (!exports) return Fail(kErrorInvalidData);

    std::unique_ptr<MappedImage> mapped(new MappedImage);
    mapped->exports_ = std::move(*exports);
    mapped->fd_ = memfd_create("image", MFD_CLOEXEC);
    if (write(mapped->fd_, image.data(), image.size()) != std::ssize(image)) return Fail(ErrorFromErrno(errno));
    mapped->handle_ = LoadSystemLibrary(mapped->GetPath());
    if (!mapped->handle_) return nullptr;
    return mapped;
}

// The loader knows a library by its path. While another image holds this one, its descriptor must not be given to a
// third, which would be taken for it.
MappedImage::~MappedImage() {
    if (handle_) dlclose(handle_);
    if (void* const stillThere = handle_ ? FindLoadedSystemLibrary(GetPath()) : nullptr)
        dlclose(stillThere);
    else if (fd_ >= 0)
        close(fd_);
}

std::string MappedImage::GetPath() const {
    return "/proc/self/fd/" + std::to_string(fd_);
}

void* MappedImage::FindExport(std::string_view name) const {
    for (const std::string& known : exports_) {
        if (strcasecmp(known.c_str(), std::string(name).c_str()) == 0) return FindSystemExport(handle_, known.c_str());
    }
    return Fail(kErrorProcNotFound);
}

void* LoadSystemLibrary(const std::string& name) {
    void* const library = dlopen(Utf8FromText(name).c_str(), RTLD_NOW | RTLD_LOCAL);
    return library ? library : Fail(kErrorModuleNotFound);
}

void* FindLoadedSystemLibrary(const std::string& name) {
    return dlopen(Utf8FromText(name).c_str(), RTLD_NOW | RTLD_NOLOAD);
}

void* FindSystemExport(void* library, const char* name) {
    void* const address = library ? dlsym(library, name) : nullptr;
    return address ? address : Fail(MappedImage::kErrorProcNotFound);
}

void FreeSystemLibrary(void* library) {
    if (library) dlclose(library);
}

}  // namespace platform
