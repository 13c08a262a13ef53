/*
 * Keeps rollback data as byte strings in a table whose places, counted from 1, are the keys. A
 * delta goes from Missing to Writing, then to Closed, and from there to Reading and back as often
 * as wanted; deleting a closed one makes it Missing again. Each function checks the key's range
 * first and then the state, so a call out of turn is printed and refused before it changes
 * anything. Starting and stopping both replace the whole table.
 */
#include "psbridge/files/deltas.h"

#include <algorithm>
#include <cstdio>
#include <new>
#include <string>
#include <vector>

namespace {

constexpr int kOutOfMemory = 901, kWrongKeyOrState = 565, kBeyondTheEnd = 1082;
constexpr std::size_t kFirstTableSize = 10;

enum class State { Missing, Closed, Writing, Reading };

struct Delta {
  State state = State::Missing;
  std::string data;
  std::size_t position = 0;  // of reading
};

bool running = false;
std::vector<Delta> deltas;  // a key is the place plus 1

// The code defaults to the one for a wrong key or state. FRU__delta_init passes 0 instead, because
// its result is 1 for success and 0 for failure.
int Fail(const char *function, const std::string &text, int code = kWrongKeyOrState) {
  std::printf("*** %s(): %s\n", function, text.c_str());
  return code;
}

// The size is taken signed, so that a negative key compares correctly. With an empty table no key
// is in range.
bool IsInRange(int key) { return key >= 1 && key <= std::ssize(deltas); }

std::string OutOfRange(int key) { return "Key value " + std::to_string(key) + " out of range!"; }
std::string Named(int key) { return "Delta " + std::to_string(key); }

// Fails with what is wrong about the delta's state. Writing and reading need it open in their own way.
int FailForState(const char *function, int key) {
  switch (deltas[key - 1].state) {
    case State::Missing: return Fail(function, Named(key) + " does not exist.");
    case State::Closed: return Fail(function, Named(key) + " is not open.");
    case State::Writing: return Fail(function, Named(key) + " is open for writing");
    case State::Reading: break;
  }
  return Fail(function, Named(key) + " is open for reading");
}

}  // namespace

int FRU__delta_init(int action) {
  const bool isStart = action == kStartDeltas;
  if (!isStart && action != kStopDeltas) {
    return Fail(__func__, "Invalid argument: " + std::to_string(action) + ".", 0);
  }
  if (isStart == running) {
    return Fail(__func__, running ? "Attempt to start when running!" : "Attempt to stop when not running!", 0);
  }
  running = isStart;
  // Whatever the old table held is dropped here. A start gives ten Missing places, a stop none.
  deltas = std::vector<Delta>(running ? kFirstTableSize : 0);
  return 1;
}

int FRU_delta_open_for_write(int, int *key) {
  // The lowest Missing place wins, so the key of a deleted delta is handed out again.
  auto place = std::ranges::find(deltas, State::Missing, &Delta::state);
  if (place == deltas.end()) {
    const std::size_t size = deltas.size();
    *key = 0;
    try {
      // Ten full places become twenty, and the new delta gets place 10, which is key 11. The
      // maximum matters for an empty table, where doubling would add nothing. If memory runs out,
      // the old table stays as it was and the key is 0.
      deltas.resize(std::max(2 * size, kFirstTableSize));
    } catch (const std::bad_alloc &) {
      return Fail(__func__, "Failed to enlarge delta array!", kOutOfMemory);
    }
    place = deltas.begin() + size;
  }
  place->state = State::Writing;
  *key = static_cast<int>(place - deltas.begin()) + 1;
  return 0;
}

int FRU_delta_open_for_read(int key) {
  if (!IsInRange(key)) return Fail(__func__, OutOfRange(key));
  Delta &delta = deltas[key - 1];
  if (delta.state == State::Missing) return Fail(__func__, Named(key) + " does not exist");
  if (delta.state != State::Closed) return Fail(__func__, Named(key) + " is already open");
  delta.state = State::Reading;
  delta.position = 0;
  return 0;
}

int FRU_delta_write(int key, int length, const char *data) {
  if (!IsInRange(key)) {
    Fail(__func__, OutOfRange(key));
    return Fail(__func__, "n_deltas_g = " + std::to_string(deltas.size()) + ' ');
  }
  Delta &delta = deltas[key - 1];
  if (delta.state != State::Writing) return FailForState(__func__, key);
  try {
    // Writes add to the end. A negative length counts as 0, and a failed append leaves the earlier
    // bytes whole.
    delta.data.append(data, std::max(length, 0));
  } catch (const std::bad_alloc &) {
    const char *text = delta.data.empty() ? "Can't allocate block" : "Couldn't allocate following block.";
    return Fail(__func__, text, kOutOfMemory);
  }
  return 0;
}

int FRU_delta_read(int key, int length, char *buffer) {
  if (!IsInRange(key)) return Fail(__func__, OutOfRange(key));
  Delta &delta = deltas[key - 1];
  if (delta.state != State::Reading) return FailForState(__func__, key);
  const std::size_t count = std::max(length, 0);
  // The position never passes the size, so this subtraction can't wrap. With 10 bytes and position
  // 8, a request for 3 fails and moves nothing, while one for 2 reaches the end.
  if (count > delta.data.size() - delta.position) {
    return Fail(__func__, "Attempt to read beyond end of delta.", kBeyondTheEnd);
  }
  if (buffer) delta.data.copy(buffer, count, delta.position);
  delta.position += count;
  return 0;
}

int FRU_delta_close(int key) {
  if (!IsInRange(key)) return Fail(__func__, OutOfRange(key));
  Delta &delta = deltas[key - 1];
  if (delta.state == State::Missing) return Fail(__func__, Named(key) + " does not exist.");
  if (delta.state == State::Closed) return Fail(__func__, Named(key) + " is not open");
  // Unread data is only reported; the delta is closed all the same and the result is 0.
  if (delta.state == State::Reading && delta.position < delta.data.size()) {
    Fail(__func__, Named(key) + " closed with data unread");
  }
  delta.state = State::Closed;
  return 0;
}

int FRU_delta_delete(int key) {
  if (!IsInRange(key)) return Fail(__func__, OutOfRange(key));
  Delta &delta = deltas[key - 1];
  if (delta.state == State::Missing) return Fail(__func__, Named(key) + " does not exist.");
  if (delta.state != State::Closed) return Fail(__func__, Named(key) + " is open.");
  delta = {};
  return 0;
}
