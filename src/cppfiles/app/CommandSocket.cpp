/*
 * Takes command lines from other processes over a local stream socket, driven by the event loop.
 * Listen makes the listener, and an accepted connection becomes a Client in `sending`, where
 * Receive gathers its bytes until head and text are there. The client then moves to `waiting`, in
 * order of completion, until the owner calls Serve, which runs the text and answers. Serve needs a
 * request in `waiting`.
 */
#include "cppfiles/app/CommandSocket.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <QProcess>
#include <QSocketNotifier>
#include <QtEndian>

namespace {

constexpr std::int32_t kCommandLineKind = 1024, kLongestText = 4096, kBadRequest = 2;
constexpr int kHeadBytes = 8, kBacklog = 8;

int NewSocket() { return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0); }

bool IsDead(const sockaddr_un &address) {
  const int probe = NewSocket();
  // Only a refusal proves that nobody listens any more. A living listener sees the probe connect
  // and close without a byte, which Receive drops as a client that has gone.
  const bool refused =
      connect(probe, reinterpret_cast<const sockaddr *>(&address), sizeof address) != 0 && errno == ECONNREFUSED;
  close(probe);
  return refused;
}

// -1 when the socket can't be had.
int Listen(const std::string &path) {
  sockaddr_un address{.sun_family = AF_UNIX};
  // The path must leave room for its closing zero, which the initialiser has put there.
  if (path.size() >= sizeof address.sun_path) return -1;
  path.copy(address.sun_path, path.size());
  if (IsDead(address)) unlink(path.c_str());
  const int listener = NewSocket();
  const bool bound = bind(listener, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0;
  if (bound && listen(listener, kBacklog) == 0) return listener;
  close(listener);
  return -1;
}

}  // namespace

struct CommandSocket::Client {
  explicit Client(int channel) : notifier(new QSocketNotifier(channel, QSocketNotifier::Read)) {}
  // The notifier may be the one that is signalling.
  ~Client() {
    notifier->setEnabled(false);
    close(notifier->socket());
    notifier->deleteLater();
  }

  std::int32_t Field(int index) const { return qFromLittleEndian<std::int32_t>(bytes.data() + 4 * index); }
  bool HasHead() const { return bytes.size() >= kHeadBytes; }
  bool IsBad() const { return HasHead() && (Field(0) != kCommandLineKind || Field(1) < 0 || Field(1) > kLongestText); }
  // Relies on IsBad having checked the length. A text of 5 bytes is complete at 8 + 5 = 13 bytes.
  bool IsComplete() const { return HasHead() && bytes.size() >= kHeadBytes + Field(1); }
  QString Text() const { return QString::fromUtf8(bytes.mid(kHeadBytes, Field(1)).constData()); }

  // False when the client has gone.
  bool Read() {
    char block[2 * kLongestText];
    const ssize_t count = recv(notifier->socket(), block, sizeof block, 0);
    if (count > 0) bytes.append(block, count);
    return count > 0 || (count < 0 && errno == EAGAIN);
  }

  void Answer(std::int32_t code) const {
    const std::int32_t field = qToLittleEndian(code);
    send(notifier->socket(), &field, sizeof field, MSG_NOSIGNAL);
  }

  QSocketNotifier *notifier;
  QByteArray bytes;
};

CommandSocket::CommandSocket(std::string socketPath) : path(std::move(socketPath)), listener(Listen(path)) {
  if (listener < 0) return;
  knocks = std::make_unique<QSocketNotifier>(listener, QSocketNotifier::Read);
  QObject::connect(knocks.get(), &QSocketNotifier::activated, [this] { Accept(); });
}

CommandSocket::~CommandSocket() {
  // Without a listener the path may belong to another program, so it must not be unlinked.
  if (listener < 0) return;
  sending.clear();
  waiting.clear();
  knocks.reset();
  unlink(path.c_str());
  close(listener);
}

void CommandSocket::Accept() {
  const int channel = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
  if (channel < 0) return;
  const auto client = sending.emplace(sending.end(), channel);
  client->notifier->setParent(knocks.get());
  QObject::connect(client->notifier, &QSocketNotifier::activated, [this, client] { Receive(client); });
}

void CommandSocket::Receive(std::list<Client>::iterator client) {
  if (!client->Read() || client->IsBad()) {
    client->Answer(kBadRequest);
    sending.erase(client);
  } else if (client->IsComplete()) {
    // A later signal, such as the client closing, would make Receive erase from `sending` a client
    // that is now in `waiting`. The captured iterator stays valid through the splice.
    client->notifier->setEnabled(false);
    waiting.splice(waiting.end(), sending, client);
  }
}

void CommandSocket::Serve(const std::function<int(const QStringList &)> &run) {
  std::list<Client> served;
  // Leaves `waiting` before `run` starts, so HasRequest no longer counts it if `run` lets events
  // in. The connection closes on return.
  served.splice(served.end(), waiting, waiting.begin());
  served.front().Answer(run(QProcess::splitCommand(served.front().Text())));
}
