/*
 * Joins a status's own text and a detail into one error message and logs its number first; without
 * a detail, appsup_ReportError does all the work.
 */
#include "CmdTargets/part/report.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/usermessage.h"

std::string report_Text(Status code) {
  const StatusMessage message = status_Message(code);
  return appsup_Text({message.id, message.text});
}

Status report_Error(Status code, const std::string &detail) {
  if (detail.empty()) return appsup_ReportError(code);
  appsup_LogWrite("User Toolkit Error Message: " + std::to_string(appsup_ErrorMessageId(code)));
  appsup_ShowMessage({0, "%1\n%2", {report_Text(code), detail}}, MessageIcon::Error);
  return code;
}
