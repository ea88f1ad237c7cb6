#include "platform/text/ErrorNumbers.h"

#include <array>
#include <cerrno>

#include "platform/text/Format.h"

namespace platform {
namespace {

struct ErrnoEntry {
    int errnoValue;
    int error;
    int socketError;
};

constexpr int kErrorGeneral = 31;
constexpr int kErrorSocketGeneral = 10107;

constexpr std::array kErrnoTable = std::to_array<ErrnoEntry>({
    {0, 0, 0},
    {EPERM, 5, 10013},
    {ENOENT, 2, 10050},
    {ESRCH, 87, 10022},
    {EINTR, 995, 10004},
    {EIO, 1117, 10050},
    {ENXIO, 20, 10050},
    {E2BIG, 206, 10040},
    {ENOEXEC, 193, 10022},
    {EBADF, 6, 10009},
    {ECHILD, 87, 10022},
    {EAGAIN, 10035, 10035},
    {ENOMEM, 8, 10055},
    {EACCES, 5, 10013},
    {EFAULT, 998, 10014},
    {EBUSY, 170, 10035},
    {EEXIST, 183, 10048},
    {EXDEV, 17, 10022},
    {ENODEV, 20, 10049},  // no such network interface
    {ENOTDIR, 3, 10038},
    {EISDIR, 5, 10038},
    {EINVAL, 87, 10022},
    {ENFILE, 4, 10024},
    {EMFILE, 4, 10024},
    {ENOTTY, 1, 10022},
    {ETXTBSY, 32, 10035},
    {EFBIG, 223, 10040},
    {ENOSPC, 112, 10055},
    {ESPIPE, 131, 10022},
    {EROFS, 19, 10013},
    {EMLINK, 1142, 10022},
    {EPIPE, 109, 10053},
    {ENAMETOOLONG, 206, 10063},
    {ENOSYS, 120, 10045},
    {ENOTEMPTY, 145, 10066},
    {ELOOP, 1921, 10062},
    {EOVERFLOW, 534, 10040},
    {EDQUOT, 1295, 10069},
    {ENOTSOCK, 10038, 10038},
    {EDESTADDRREQ, 10039, 10039},
    {EMSGSIZE, 10040, 10040},
    {EPROTOTYPE, 10041, 10041},
    {ENOPROTOOPT, 10042, 10042},
    {EPROTONOSUPPORT, 10043, 10043},
    {ESOCKTNOSUPPORT, 10044, 10044},
    {EOPNOTSUPP, 10045, 10045},
    {EPFNOSUPPORT, 10046, 10046},
    {EAFNOSUPPORT, 10047, 10047},
    {EADDRINUSE, 10048, 10048},
    {EADDRNOTAVAIL, 10049, 10049},
    {ENETDOWN, 10050, 10050},
    {ENETUNREACH, 10051, 10051},
    {ENETRESET, 10052, 10052},
    {ECONNABORTED, 10053, 10053},
    {ECONNRESET, 10054, 10054},
    {ENOBUFS, 10055, 10055},
    {EISCONN, 10056, 10056},
    {ENOTCONN, 10057, 10057},
    {ESHUTDOWN, 10058, 10058},
    {ETIMEDOUT, 10060, 10060},
    {ECONNREFUSED, 10061, 10061},
    {EHOSTDOWN, 10064, 10064},
    {EHOSTUNREACH, 10065, 10065},
    {EALREADY, 10037, 10037},
    {EINPROGRESS, 10036, 10035},  // a connection that is being made
});

struct TextEntry {
    int error;
    const char* text;
};

constexpr std::array kTexts = std::to_array<TextEntry>({
    {0, "The operation completed successfully."},
    {1, "Incorrect function."},
    {2, "The system cannot find the file specified."},
    {3, "The system cannot find the path specified."},
    {4, "The system cannot open the file."},
    {5, "Access is denied."},
    {6, "The handle is invalid."},
    {8, "Not enough memory resources are available to process this command."},
    {17, "The system cannot move the file to a different disk drive."},
    {19, "The media is write protected."},
    {20, "The system cannot find the device specified."},
    {31, "A device attached to the system is not functioning."},
    {32, "The process cannot access the file because it is being used by another process."},
    {80, "The file exists."},
    {87, "The parameter is incorrect."},
    {109, "The pipe has been ended."},
    {112, "There is not enough space on the disk."},
    {120, "This function is not supported on this system."},
    {126, "The specified module could not be found."},
    {127, "The specified procedure could not be found."},
    {131, "An attempt was made to move the file pointer before the beginning of the file."},
    {145, "The directory is not empty."},
    {170, "The requested resource is in use."},
    {183, "Cannot create a file when that file already exists."},
    {193, "The file is not a valid application."},
    {206, "The filename or extension is too long."},
    {223, "The file size exceeds the limit allowed and cannot be saved."},
    {234, "More data is available."},
    {258, "The wait operation timed out."},
    {534, "Arithmetic result exceeded 32 bits."},
    {995, "The I/O operation has been aborted because of either a thread exit or an application request."},
    {998, "Invalid access to memory location."},
    {1117, "The request could not be performed because of an I/O device error."},
    {1142, "An attempt was made to create more links on a file than the file system supports."},
    {1223, "The operation was canceled by the user."},
    {1295, "The disk quota of the user is used up."},
    {1314, "A required privilege is not held by the client."},
    {1326, "The user name or password is incorrect."},
    {1921, "The name of the file cannot be resolved by the system."},
    {10004, "A blocking operation was interrupted."},
    {10009, "The file handle supplied is not valid."},
    {10013, "An attempt was made to access a socket in a way forbidden by its access permissions."},
    {10014, "The system detected an invalid pointer address in attempting to use a pointer argument in a call."},
    {10022, "An invalid argument was supplied."},
    {10024, "Too many open sockets."},
    {10035, "A non-blocking socket operation could not be completed immediately."},
    {10036, "A blocking operation is currently executing."},
    {10037, "An operation was attempted on a non-blocking socket that already had an operation in progress."},
    {10038, "An operation was attempted on something that is not a socket."},
    {10039, "A required address was omitted from an operation on a socket."},
    {10040,
     "A message sent on a datagram socket was larger than the internal message buffer or another network limit."},
    {10041, "A protocol was specified that does not support the semantics of the socket type requested."},
    {10042, "An unknown, invalid, or unsupported option or level was specified for a socket."},
    {10043, "The requested protocol is not supported by this system."},
    {10044, "The specified socket type is not supported in this address family."},
    {10045, "The attempted operation is not supported for the type of object referenced."},
    {10046, "The protocol family is not supported by this system."},
    {10047, "An address incompatible with the requested protocol was used."},
    {10048, "Only one usage of each socket address (protocol/network address/port) is normally permitted."},
    {10049, "The requested address is not valid in its context."},
    {10050, "A socket operation encountered a dead network."},
    {10051, "A socket operation was attempted to an unreachable network."},
    {10052, "The connection has been broken while an operation was in progress."},
    {10053, "An established connection was aborted by the software in your host machine."},
    {10054, "An existing connection was forcibly closed by the remote host."},
    {10055, "The system lacked sufficient buffer space or a queue was full."},
    {10056, "A connect request was made on an already connected socket."},
    {10057, "A request to send or receive data was disallowed because the socket is not connected."},
    {10058, "A request to send or receive data was disallowed because the socket had already been shut down."},
    {10060, "The connected party did not properly respond after a period of time."},
    {10061, "No connection could be made because the target machine actively refused it."},
    {10062, "Cannot translate name."},
    {10063, "Name component or name was too long."},
    {10064, "A socket operation failed because the destination host was down."},
    {10065, "A socket operation was attempted to an unreachable host."},
    {10066, "Cannot remove a directory that is not empty."},
    {10069, "Ran out of disk quota."},
    {10093, "The network was not started by this program."},
    {10107, "A network call that should never fail has failed."},
    {11001, "No such host is known."},
    {11002, "The name server did not answer; the same request may succeed later."},
});

thread_local int lastError = 0;

const ErrnoEntry* FindErrno(int errnoValue) {
    for (const ErrnoEntry& entry : kErrnoTable) {
        if (entry.errnoValue == errnoValue) return &entry;
    }
    return nullptr;
}

}  // namespace

int ErrorFromErrno(int errnoValue) {
    const ErrnoEntry* entry = FindErrno(errnoValue);
    return entry ? entry->error : kErrorGeneral;
}

int SocketErrorFromErrno(int errnoValue) {
    const ErrnoEntry* entry = FindErrno(errnoValue);
    return entry ? entry->socketError : kErrorSocketGeneral;
}

int LastError() {
    return lastError;
}
void SetLastError(int error) {
    lastError = error;
}

std::string ErrorText(int error) {
    for (const TextEntry& entry : kTexts) {
        if (entry.error == error) return entry.text;
    }
    return FormatText("Unknown error %i", error);
}

}  // namespace platform
