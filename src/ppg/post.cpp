/*
 * Runs a whole translation: reads the definition, settles the output and listing names, sends the
 * CL files in order through one PostRun, writes the end code and commits the files. The run, with
 * its variable table, counts and reasons, is shared by all inputs, so what one file leaves behind
 * can reach the next. Names are settled before anything is opened, since the checks against
 * overwriting compare final names. Both files take effect with their Commit at the end.
 */
#include "ppg/post.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "cfiles/base/text/text.h"
#include "ppg/MStr.h"
#include "ppg/engine/PostRecords.h"
#include "ppg/engine/PostWords.h"
#include "ppg/ppgfile.h"

namespace {

// A scale that is no number would flatten the program to Z 0, so it counts as not set.
PostOptions OptionsFromEnvironment() {
  const auto variable = [](const char *name) { return std::string_view(std::getenv(name) ? std::getenv(name) : ""); };
  std::string_view zScale = variable("QXPOST_ZSCALEFACTOR"), tolerance = variable("LINTOL");
  // Any leading integer other than 0 turns the second option on. A tolerance that is no number
  // stays without a value instead of becoming 0.
  return {text_TakeDouble(zScale).value_or(1), MStr_LeadingInt(variable("QXPOST_ANGLE_MODAL")) != 0,
          text_TakeDouble(tolerance)};
}

// Defaults come first because the file replaces only the keys it holds. A definition of an old
// version counts as read; only CannotRead is a failure.
PostResult ReadDefinition(const std::string &path, PostDefinition &definition) {
  ppg_SetDefaults(definition);
  const PostFileCheck check = ppg_CheckFile(path);
  if (check.Passed() && ppg_ReadDefinition(path, true, definition) != PostReadResult::CannotRead) return {};
  PostResult result{.failure = PostResult::CannotReadDefinition};
  if (check.cutShort) result.reasons = {"The definition is cut short, or one of its macros has no end line."};
  return result;
}

bool IsInput(const PostRunContext &context, const std::string &path) {
  const auto isIt = [&](const std::string &input) { return file_IsSame(input, path); };
  return isIt(context.definitionPath) || std::ranges::any_of(context.inputPaths, isIt);
}

// The output is also compared by name without regard to case, so a listing called PART.NC is
// turned away from the output part.nc.
bool IsTaken(const PostRunContext &context, const std::string &path) {
  return MStr_EqualNoCase(path, context.outputPath) || file_IsSame(path, context.outputPath) || IsInput(context, path);
}

void AddExtension(std::string &path, const PostDefinition &definition) {
  std::string extension;
  // Only the name after the folder is searched, so the point in "out.d/part" is not taken for an
  // extension. With the extension "nc" it becomes "out.d/part.nc", "part." becomes "part.nc", and
  // "part.tap" stays.
  MStr_SuffixAfterLast(path.substr(bs_DirPartLength(path)), '.', extension);
  if (extension.empty()) path += (path.ends_with('.') ? "" : ".") + text_Cp1252ToUtf8(definition.GENERAL_Extension);
}

bool OpenListing(PostRunContext &context, OutputFile &listing) {
  if (context.listingPath.empty()) return false;
  // A loop, since the longer name may itself belong to an input. The new name stays in the
  // context, where the caller can see it.
  while (IsTaken(context, context.listingPath)) {
    context.listingPath += ".lis";
    std::printf("Change the list file name into %s\n", context.listingPath.c_str());
  }
  return listing.Open(context.listingPath) == Status::Ok;
}

void ListUnreadable(OutputFile &listing, const std::string &path) {
  const std::string message = "!!!     " + text_Utf8ToCp1252(path) + " cannot be read.    !!!";
  for (const std::string &line : {std::string(), std::string(), message, std::string()}) listing.WriteLine(line);
}

// Counts an error if the program has no move, as when G-code was given in the place of CL text. Moves that were lost
// are counted anyway.
void CheckForMoves(PostRun &run, const PostClProgram &program) {
  const auto moves = [](const PostClRecord &record) {
    using enum PostClKind;
    return record.kind == Goto || record.kind == GotoAxis || record.kind == Goto5Ax || record.kind == Rotabl;
  };
  // Lost moves show that the file did hold moves, so it is not reported as having none.
  if (program.lostMoves > 0 || std::ranges::any_of(program.records, moves)) return;
  run.CountError("The CL file has no move.");
}

// Gives the number of those that could be read.
int TranslateInputs(PostRun &run, const PostRunContext &context) {
  int read = 0;
  PpgTab_SetPostName(run, context.definitionPath);
  // Stands only until the first input, since post_TranslateClFile sets the name anew for each
  // file.
  PpgTab_SetInputFileName(run, context.outputPath);
  for (const std::string &path : context.inputPaths) read += post_TranslateClFile(run, path) == Status::Ok;
  // Runs even if no input could be read, so the end code and the counts are still produced.
  post_FinishRun(run);
  return read;
}

bool IsFile(const std::string &path) {
  // With an error code the query does not throw; a path that can't be examined counts as no file.
  std::error_code unknown;
  return std::filesystem::is_regular_file(path, unknown);
}

}  // namespace

PostResult post_Translate(PostRunContext &context) {
  const Owned<PostDefinition> definition = ppg_CreateDefinition();
  if (const PostResult read = ReadDefinition(context.definitionPath, *definition); read.failure) return read;
  AddExtension(context.outputPath, *definition);
  // Must follow AddExtension: "part" may be harmless while "part.nc" is one of the inputs.
  if (IsInput(context, context.outputPath)) {
    return {.failure = PostResult::CannotWriteNc,
            .reasons = {"The program would replace the CL file or the definition."}};
  }
  OutputFile nc, listing;
  if (nc.Open(context.outputPath) != Status::Ok) return {PostResult::CannotWriteNc};
  const bool listed = OpenListing(context, listing);
  PostRun run(*definition, nc, listed ? &listing : nullptr);
  const int read = TranslateInputs(run, context);
  // If two of three files are read, the failure is CannotReadCl, yet the program made from those
  // two is still committed below.
  const PostResult result{.failure = read < context.inputPaths.size() ? PostResult::CannotReadCl : PostResult::None,
                          .errors = run.Int(PostSlot::TransError),
                          .reasons = run.reasons,
                          .notes = run.notes};
  // Committed before the early return, so that the listing can tell which CL files were unreadable
  // even when no program is written.
  if (listed) static_cast<void>(ErrorHook(listing.Commit()));
  if (read == 0 && IsFile(context.outputPath)) return result;
  return nc.Commit() == Status::Ok ? result : PostResult{PostResult::CannotWriteNc};
}

Status post_TranslateClFile(PostRun &run, const std::string &path) {
  // Comes before the read, so the table is prepared for this file even if reading fails.
  PpgTabUtil_PrepareValues(run.definition, PostPhase::FileStart, run.table);
  PpgTab_SetInputFileName(run, path);
  Owned<PostClProgram> program;
  const Status status = postcl_ReadClFile(path, program);
  // Has to stand before QX_TRY, which leaves the function on a bad status.
  if (status != Status::Ok && run.listing) ListUnreadable(*run.listing, path);
  QX_TRY(status);
  run.options = OptionsFromEnvironment();
  CheckForMoves(run, *program);
  post_TranslateProgram(run, *program);
  return Status::Ok;
}

// The end code first, so that its errors are counted too.
void post_FinishRun(PostRun &run) {
  PpgTabUtil_PrepareValues(run.definition, PostPhase::RunEnd, run.table);
  post_WriteEndCode(run);
  const int errors = run.Int(PostSlot::TransError), warnings = run.Int(PostSlot::TransWarning);
  // The error count goes to the listing alone, the warning count through Remark, with or without a
  // listing. A count of 0 writes nothing.
  if (errors > 0 && run.listing) run.listing->WriteLine(text_Format("# of error is %d", errors));
  if (warnings > 0) run.Remark(text_Format("# of warning is %d", warnings));
}
