#include "nfprocbase/software/NfPbDevUpload.h"

#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/start/StartSteps.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "platform/system/SystemControl.h"
#include "update/Package.h"

namespace {

constexpr std::string_view kPath = "/dev_upload";

}  // namespace

bool CNfPbDevUpload::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (!EqualNoCase(request.path.substr(0, kPath.size()), kPath)) return false;
    if (!EqualNoCase(request.method, "POST")) {
        process_.log->Log(kLogInfo, "HTTP dev update invalid request (method %s not POST)", request.method.c_str());
        request.status = 400;
        request.body = "Invalid Request";
        return true;
    }
    const std::scoped_lock lock(oneAtATime_);
    const std::string path = process_.homeFolder + "update/nfpb_dev_upload_http.tmp";
    Refusal refusal = CheckSender(request);
    if (!refusal) refusal = HandleUpload(request, path);
    (void)platform::DeleteFile(path);
    if (refusal) {
        process_.log->Log(kLogInfo, "HTTP dev update rejected (%i): %s", refusal->httpStatus, refusal->text.c_str());
        request.status = refusal->httpStatus;
        request.body = "Unable to upload dev file - " + refusal->text;
    }
    return true;
}

CNfPbDevUpload::Refusal CNfPbDevUpload::CheckSender(const CNfHttpRequest& request) const {
    if (request.MayChange() && request.front->IsAdministrator(*request.connection)) return std::nullopt;
    return update::Refusal{"Access denied", 403};
}

CNfPbDevUpload::Refusal CNfPbDevUpload::HandleUpload(CNfHttpRequest& request, const std::string& path) {
    std::vector<CNfHttpFormItem> items;
    const CNfHttpFormResult form = CNfHttp::ReadRequestFormData(request, update::kMaxFileBytes, items);
    if (!form.error.empty()) return update::Refusal{"Error uploading file: " + form.error};
    if (items.size() != 1) {
        process_.log->Log(kLogInfo, "Rejecting dev upload, %i items received", form.count);
        process_.log->Log(kLogDebug, "Content-Type was: %s", request.GetHeader("Content-Type").c_str());
        process_.log->Log(kLogDebug, "Content-Length was: %s", request.GetHeader("Content-Length").c_str());
        return update::Refusal{};
    }
    std::string_view file = items.front().data;
    if (file.ends_with("\r\n")) file.remove_suffix(2);  // belongs to the boundary
    if (std::string error; !update::StoreIfSigned(file, setup_.keyPath, path, error)) return update::Refusal{error};
    if (Refusal refusal = update::CompareProgramFiles(path, setup_.programPath)) return refusal;
    if (Refusal refusal = CheckIdentity(path)) return refusal;
    if (!platform::ReplaceProgram(path)) {
        process_.log->Log(kLogWarning, "HTTP dev update rename failed");
        return update::Refusal{"The program file cannot be replaced", 500};
    }

    process_.log->Log(kLogInfo, "HTTP dev update OK, restarting now.");
    setup_.restartSoon();
    CGetFileVersion version;
    (void)version.Load(path);
    request.contentType = "text/plain";
    request.body =
        FormatString("Dev upload OK, %s %s x64 %s -> %s", process_.setup->productName.GetLongestText().c_str(),
                     process_.startedByService ? "Svc" : "App", process_.setup->version.c_str(),
                     version.GetString("ProductVersion").c_str());
    return std::nullopt;
}

CNfPbDevUpload::Refusal CNfPbDevUpload::CheckIdentity(const std::string& path) const {
    constexpr uint64_t kLongestIdentity = 1024;
    const std::string answerPath = path + ".identity";
    const bool hasRun = update::RunToIdentify(path, "run", "identify=" + answerPath);
    const std::string identity = platform::ReadWholeFile(answerPath, kLongestIdentity).value_or("");
    (void)platform::DeleteFile(answerPath);
    if (!hasRun) return update::Refusal{"Error (Code 11)", 500};
    const std::string own = GetIdentityText(*process_.setup);
    if (identity == own) return std::nullopt;
    process_.log->Log(kLogWarning, "HTTP dev update rejected (PBI): %s!=%s", identity.c_str(), own.c_str());
    return update::Refusal{"Error (Code 12)", 412};
}
