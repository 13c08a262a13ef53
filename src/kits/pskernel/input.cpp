/*
 * Reads transmit data into a string, from a file or from the application's memory, through
 * callbacks registered with the session. kernel_Read picks the stream by the form asked for, opens
 * it, and lets ReadFrom add blocks until it has the bytes wanted or a block adds nothing, which is
 * how either stream tells its end. Each stream copies its callbacks when it is made and closes in
 * its destructor what it opened, so closing also happens after a failure or a cancelled read.
 */
#include "cfiles/base/host/appsup.h"
#include "kits/pskernel/KernelInput.h"
#include "kits/pskernel/KernelSession.h"

namespace {

constexpr int kBlock = 1 << 16;
constexpr std::size_t kMostBytes = 1 << 30;

// A file that is open for reading.
class Stream {
 public:
  virtual ~Stream() = default;
  virtual PkCode Open(const KernelInput &input) = 0;
  // Adds a block; nothing more at the end.
  virtual PkCode Read(std::string &bytes) = 0;

 protected:
  std::string block = std::string(kBlock, '\0');
};

class FileStream : public Stream {
 public:
  ~FileStream() override {
    int ignored = 0;
    // The number is still 0 when Open failed or was not called, as for the stream that kernel_Read
    // replaces, and nothing is closed then.
    if (file != 0) frustrum.close(kind, file, 0, &ignored);
  }

  PkCode Open(const KernelInput &input) override {
    if (!frustrum.openRead || !frustrum.read || !frustrum.close) return kPkBadArgument;
    kind = input.kind;
    int ifail = 0, opened = 0;
    frustrum.openRead(kind, input.form == kPkText ? kPkTextFile : kPkBinaryFile, input.key,
                      static_cast<int>(std::strlen(input.key)), 1, &opened, &ifail);
    if (ifail != 0 || opened <= 0) return ifail == kPkIfailNoMemory ? kPkNoMemory : kPkCannotOpen;
    file = opened;
    return kPkOk;
  }

  PkCode Read(std::string &bytes) override {
    int length = 0, ifail = 0;
    frustrum.read(kind, file, kBlock, block.data(), &length, &ifail);
    if (ifail == kPkIfailEndOfFile) return kPkOk;
    // append would quietly cut a wrong length down to the block, so it is refused here.
    if (ifail != 0 || length < 0 || length > kBlock) return kPkReadFailed;
    bytes.append(block, 0, length);
    return kPkOk;
  }

 private:
  // The one that opens the file also closes it.
  const PkFrustrum frustrum = kernel_Session().frustrum;
  PkFileKind kind{};
  int file = 0;
};

// Reads through the caller's callbacks, which give all that was asked for or nothing, and don't say how much is left.
class ApplioStream : public Stream {
 public:
  ~ApplioStream() override {
    if (isOpen) applio.close(stream);
  }

  PkCode Open(const KernelInput &input) override {
    if (!applio.openRead || !applio.readBytes || !applio.close) return kPkBadArgument;
    isOpen = applio.openRead(input.key, &stream) == 0;
    return isOpen ? kPkOk : kPkCannotOpen;
  }

  PkCode Read(std::string &bytes) override {
    // The smaller size is kept for later calls, since a refusal means that less is left. Of 100000
    // bytes it takes 65536, then 32768, 1024, 512, 128 and 32; after that `asked` falls to 0 and
    // nothing is added.
    while (asked > 0 && applio.readBytes(stream, asked, reinterpret_cast<unsigned char *>(block.data())) != 0)
      asked /= 2;
    bytes.append(block, 0, asked);
    return kPkOk;
  }

 private:
  const PkApplio applio = kernel_Session().applio;
  int stream = 0;
  bool isOpen = false;
  int asked = kBlock;
};

// Whether the bytes begin like a text header, text, or one of the binary forms.
bool MayBeTransmitData(const std::string &bytes) {
  return bytes.starts_with("**") || bytes.starts_with('T') || bytes.starts_with("PS") || bytes.starts_with('B');
}

PkCode ReadFrom(Stream &stream, std::size_t wanted, std::string &bytes) {
  for (std::size_t before = 0; bytes.size() < wanted; before = bytes.size()) {
    if (appsup_CheckAbort()) return kPkCancelled;
    if (const PkCode code = stream.Read(bytes); code != kPkOk) return code;
    if (bytes.size() == before) break;
    // The first block already shows whether the form is a known one, so a foreign file is refused
    // before more is read.
    if (!MayBeTransmitData(bytes) || bytes.size() > kMostBytes) return kPkDamaged;
  }
  return bytes.empty() ? kPkDamaged : kPkOk;
}

}  // namespace

PkCode kernel_Read(const KernelInput &input, std::size_t wanted, std::string &bytes) {
  if (!input.key) return kPkBadArgument;
  std::unique_ptr<Stream> stream = std::make_unique<FileStream>();
  if (input.form == kPkApplioPartition) stream = std::make_unique<ApplioStream>();
  if (const PkCode code = stream->Open(input); code != kPkOk) return code;
  return ReadFrom(*stream, wanted, bytes);
}
