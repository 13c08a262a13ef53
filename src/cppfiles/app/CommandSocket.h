// CommandSocket: lets other programs of this user hand the running one a command line.
//
// A client connects to the local socket and sends the kind (int32, 1024), a length (int32, at most 4096) and so many
// bytes of text. When the work is done it is sent an int32, the exit code. What is no such request gets 2.
#pragma once

#include <QObject>
#include <QStringList>
#include <functional>
#include <list>
#include <string>

class QSocketNotifier;

class CommandSocket {
 public:
  // Does nothing while another program has the socket; one that a dead program has left is replaced.
  explicit CommandSocket(std::string socketPath);
  ~CommandSocket();
  CommandSocket(const CommandSocket &) = delete;
  CommandSocket &operator=(const CommandSocket &) = delete;

  bool HasRequest() const { return !waiting.empty(); }
  // Calls `run` with the words of the oldest request, and answers with its result.
  void Serve(const std::function<int(const QStringList &words)> &run);

 private:
  struct Client;

  void Accept();
  void Receive(std::list<Client>::iterator client);

  const std::string path;
  int listener = -1;
  std::unique_ptr<QSocketNotifier> knocks;
  std::list<Client> sending, waiting;
};
