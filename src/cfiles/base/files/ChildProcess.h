// ChildProcess: another program, started without a shell, with our end of its standard input and output.
//
//   ChildProcess post;
//   QX_TRY(post.Start({process_ProgramPath("QXPostC"), definition, input, output}));
//   QX_TRY(post.ReadToEnd(console));
//   QX_TRY(post.Wait(exitCode));
//
// Whatever waits for the child polls appsup_CheckAbort, and gives Aborted on cancel. The child runs on then, until
// Kill or the end of this object; so an early return leaves nothing behind. A helper may stay for many requests, each a
// Write and a Read.
#pragma once

#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "cfiles/base/status.h"

// Where the child's standard error stream goes; never to the user's terminal.
enum class ChildErrors { Dropped, WithOutput };

class ChildProcess {
 public:
  ChildProcess() = default;
  ~ChildProcess() { Kill(); }
  ChildProcess(const ChildProcess &) = delete;
  ChildProcess &operator=(const ChildProcess &) = delete;

  // The program, which is looked for in PATH unless it has a '/', and its arguments. Ends an earlier child.
  // CannotOpenFile when it can't be started.
  Status Start(const std::vector<std::string> &command, ChildErrors errors = ChildErrors::Dropped);
  // From Start until Wait has succeeded, or Kill.
  bool IsStarted() const { return id != 0; }
  int ProcessId() const { return id; }

  // Against a child that hangs: once it has used so much more processor time, waiting for it gives Interrupted.
  void AllowProcessorSeconds(double seconds);

  // WriteFailed when the child has ended. It must read a request before it answers at length.
  Status Write(std::string_view bytes);
  // The child reads the end of its input.
  void EndInput();

  // Exactly so many bytes, or ReadFailed. Memory is taken only as they come, so the count may be one that it sent.
  Status Read(std::size_t count, std::string &bytes);
  Status ReadToEnd(std::string &bytes);

  // Without waiting: whether it has closed its output, so that ReadToEnd returns at once.
  bool HasClosedOutput() const;

  // Until it ends; what it still writes is dropped. The code is 128 + N after signal N.
  Status Wait(int &exitCode);
  void Kill();

 private:
  double UsedSeconds() const;
  Status CheckPatience() const;
  Status AwaitChannel(short event) const;
  Status ReadMore(bool &atEnd);

  int id = 0;
  int channel = -1;
  std::string received;
  std::size_t taken = 0;  // of `received`
  double allowedSeconds = std::numeric_limits<double>::infinity();
};

// Starts a program that lives on by itself, such as an editor. CannotOpenFile.
Status process_StartDetached(const std::vector<std::string> &command);

// Of one of our own programs: beside the running one, else in the folder bin next to the running one's folder.
std::string process_ProgramPath(std::string_view name);
