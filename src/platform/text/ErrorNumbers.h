#pragma once

#include <string>

// Error numbers as texts, tables and peers of the system name them (2 = file not found, 10061 = refused).
namespace platform {

inline constexpr int kErrorFileNotFound = 2, kErrorPathNotFound = 3, kErrorAccessDenied = 5, kErrorSharing = 32,
                     kErrorFileExists = 80, kErrorInvalidParameter = 87, kErrorDiskFull = 112,
                     kErrorModuleNotFound = 126, kErrorAlreadyExists = 183, kErrorNameTooLong = 206,
                     kErrorMoreData = 234, kWaitTimeout = 258, kErrorCancelled = 1223, kErrorPrivilegeNotHeld = 1314,
                     kErrorLogonFailure = 1326;

// Number of an errno value of this system. A few have another number when a socket reports them ("invalid" is 87, or
// 10022).
int ErrorFromErrno(int errnoValue);
int SocketErrorFromErrno(int errnoValue);

// Number of the last failed call of the platform layer on this thread.
int LastError();
void SetLastError(int error);

// "The system cannot find the file specified." and so on, without a line end; "Unknown error %i" for others.
std::string ErrorText(int error);

}  // namespace platform
