// The harness that every file reader joins:
//
//   ExpectSurvivesDamage(goodBytes, [](InputFile &file) { Owned<Mesh> mesh; return mesharchive_ReadV3(file, mesh); });
//
// It cuts the good file, changes its bytes, makes its counts and numbers lie and drops and repeats pieces. The reader
// must take the good file, and answer each damaged one with Ok or a status that has a message, within bounded memory
// and processor time. Where it says Ok, let the lambda check with EXPECT_... that the result is sound.
//
// ./test tries a sample; ./test --all tries every damage.
#pragma once

#include <functional>
#include <string>

#include "cfiles/base/files/InputFile.h"

void ExpectSurvivesDamage(const std::string &good, const std::function<Status(InputFile &file)> &read);

// For a reader that opens the file itself; the file is called `name`.
void ExpectSurvivesDamage(const std::string &good, const std::string &name,
                          const std::function<Status(const std::string &path)> &read);
