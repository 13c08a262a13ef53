/*
 * Serves the kernel's file callbacks from a string in memory. Opening calls the reader for the
 * document's data, reading hands them out piece by piece from `position`, and closing drops them.
 * Reader, data and position are shared by the whole process, so one document can be open at a
 * time. document_Receive registers these callbacks for one receive and puts the former ones back.
 */
#include "psbridge/DocumentFrustrum.h"

#include <algorithm>
#include <optional>

#include "psbridge/files/frustrum.h"

namespace {

constexpr int kDone = 0, kDocumentFile = 64;

DocumentReader reader;
// The data of the document that is open; there is one at a time.
std::optional<std::string> data;
// Never beyond the end of the data: opening sets it within them, and Read adds only what it
// copied.
std::size_t position = 0;

const char *ReasonOf(Status status) {
  switch (status) {
    case Status::CannotOpenFile: return "The file can't be opened.";
    case Status::NoValidData: return kPkReasonNoBody;
    default: return "The file is damaged.";
  }
}

// Where the data begin behind their text header, if they have one.
std::size_t EndOfHeader(std::string_view text) {
  if (!text.starts_with("**")) return 0;
  // The search for the line's end starts one further on, since the match begins with the line feed
  // before it. If the last line isn't there, npos passes through and the result is the size of the
  // text, so nothing is left to read.
  const std::size_t lastLine = text.find("\n**END_OF_HEADER");
  return std::min(text.find('\n', lastLine == text.npos ? lastLine : lastLine + 1), text.size() - 1) + 1;
}

int OpenDocument(const std::string &path, bool skipHeader) {
  if (data || !reader) return kPkIfailNotOpened;
  std::string read;
  const Status status = status_Guard([&] { return reader(path, read); });
  if (status != Status::Ok) {
    PK_ERROR_explain(ReasonOf(status));
    return kPkIfailNotOpened;
  }
  // Has to look at the text before it is moved away. A failed reader never gets here, so `data`
  // stays empty and the next open is possible.
  position = skipHeader ? EndOfHeader(read) : 0;
  data = std::move(read);
  return kDone;
}

void OpenRead(int kind, int form, const char *key, int keyLength, int skipHeader, int *file, int *ifail) {
  if (kind == kPkSchemaFile) return fru_Callbacks().openRead(kind, form, key, keyLength, skipHeader, file, ifail);
  *ifail = OpenDocument(std::string(key, keyLength), skipHeader);
  if (*ifail == kDone) *file = kDocumentFile;
}

void Read(int kind, int file, int maxLength, char *buffer, int *length, int *ifail) {
  if (kind == kPkSchemaFile) return fru_Callbacks().read(kind, file, maxLength, buffer, length, ifail);
  *length = 0;
  *ifail = kPkIfailRefused;
  if (!data || file != kDocumentFile || maxLength < 0) return;
  *length = static_cast<int>(data->copy(buffer, maxLength, position));
  // With 10 bytes left and a maxLength of 4, the calls give 4, 4, 2 and then 0; the end is a
  // length of 0 without an error.
  position += *length;
  *ifail = kDone;
}

void Close(int kind, int file, int action, int *ifail) {
  if (kind == kPkSchemaFile) return fru_Callbacks().close(kind, file, action, ifail);
  if (file == kDocumentFile) data.reset();
  *ifail = kDone;
}

void OpenWrite(int, int, const char *, int, const char *, int, int *, int *ifail) { *ifail = kPkIfailRefused; }
void Write(int, int, int, const char *, int *ifail) { *ifail = kPkIfailRefused; }

}  // namespace

PkFrustrum document_Frustrum(const PkFrustrum &current, DocumentReader chosen) {
  // Replaces the reader for callbacks that were handed out earlier too.
  reader = std::move(chosen);
  PkFrustrum frustrum{};
  frustrum.allocate = current.allocate;
  frustrum.free = current.free;
  frustrum.openRead = OpenRead;
  frustrum.openWrite = OpenWrite;
  frustrum.close = Close;
  frustrum.read = Read;
  frustrum.write = Write;
  return frustrum;
}

int document_Receive(DocumentReader chosen, const std::function<int()> &receive) {
  // A document still open from before would make OpenDocument refuse this one.
  data.reset();
  PkFrustrum usual{};
  if (const int error = PK_SESSION_ask_frustrum(&usual); error != kPkOk) return error;
  const PkFrustrum frustrum = document_Frustrum(usual, std::move(chosen));
  if (const int error = PK_SESSION_register_frustrum(&frustrum); error != kPkOk) return error;
  const int error = receive();
  // The former callbacks come back even if the receive failed; its error then takes precedence
  // over one from here.
  const int restoring = PK_SESSION_register_frustrum(&usual);
  data.reset();
  // A reader may refer to the caller's local variables, so it must not stay behind.
  reader = nullptr;
  return error != kPkOk ? error : restoring;
}
