// The post definition file, *.spm: 8-bit text with the keys of PostKeys.h.
//
//   //This file is Quarrix Post-Processor Macro File
//   GENERAL_Units = 1                 // a value; the blank before the "=" is needed
//   END_ProgramCodeStart              // a macro, up to its end line or the end of the file
//   M30
//   END_ProgramCodeEnd
//
// Sections and keys may come in any order or be missing; what the reader doesn't know it passes over. Of two values the
// later holds, two macros of one name are joined. Comments survive writing only inside macros.
#pragma once

#include <string>
#include <string_view>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "ppg/ppg.h"

inline constexpr double kPostFileVersion = 3.0, kPostMacroVersion = 1.02;

// Whether a plain file can be opened for reading.
bool ppg_CanOpenFile(const std::string &path);
inline bool ppg_FileExists(const std::string &path) { return ppg_CanOpenFile(path); }

// What speaks against a file. Check before reading: the reader itself takes any text.
struct PostFileCheck {
  bool notFound = true, notReadable = true;
  bool badHeader = true;  // also for a file above 16 MB
  // The file ends inside a macro or before its first key; or the generator wrote it, which always writes an end code,
  // and the file has none. An editor may still open the file, to mend it.
  bool cutShort = false;

  bool Passed() const { return !notFound && !notReadable && !badHeader && !cutShort; }
};
PostFileCheck ppg_CheckFile(const std::string &path);

enum class PostReadResult { Current = 1, CannotRead = 0, OldFile = -3, OldMacros = -4, OldFileAndMacros = -5 };

// Empties the macros and reads the file over the other members, so set the defaults first. A post run strips the
// comments from macro lines, an editor keeps them. A file before version 1.1 is upgraded, but keeps its versions.
[[nodiscard]] PostReadResult ppg_ReadDefinition(const std::string &path, bool stripComments,
                                                PostDefinition &definition);
[[nodiscard]] PostReadResult ppg_ReadDefinition(InputFile &file, bool stripComments, PostDefinition &definition);

// The three axis variables in a MOTION_Order; none for a number that is no order.
std::string ppg_AxisWords(int order);

// Builds the motion and arc macros from the codes and the axis order by which old files described them.
void ppg_UpgradeOldDefinition(PostDefinition &definition);

// To be called before writing what was read: with its old versions an upgraded definition would be upgraded again.
void ppg_SetCurrentVersions(PostDefinition &definition);

// BadArgument for a definition without a version. After any failure the old file is still there.
Status ppg_WriteDefinition(const std::string &path, const PostDefinition &definition);
Status ppg_WriteDefinition(OutputFile &file, const PostDefinition &definition);

void ppg_WriteBanner(std::string_view title, char fill, OutputFile &file);

// The CYCLES section alone. `rest` is a line after its "CYCLES_", line break included; a macro is read on from `file`.
void ppg_WriteCycles(OutputFile &file, const PostDefinition &definition);
Status ppg_ReadCycles(std::string_view rest, bool stripComments, PostDefinition &definition, InputFile &file);
