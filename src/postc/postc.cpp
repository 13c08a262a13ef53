/*
 * Runs one translation from the command line and tells its outcome on the console. postc_Main
 * prints what Run returns; Run checks the number of arguments, lets Translate fill a context and
 * start the work, and prints reasons and notes before the closing message is made.
 */
#include "postc/postc.h"

#include <cstdio>
#include <cstdlib>

namespace {

// Positions in the argument list. The listing is optional, so its position is checked before use.
enum Argument { kDefinition, kInput, kOutput, kIgnored, kListing };

PostResult Translate(std::span<const std::string> arguments) {
  const Owned<PostRunContext> context = postc_CreateContext();
  context->definitionPath = arguments[kDefinition];
  array_Append(arguments[kInput], context->inputPaths);
  context->outputPath = arguments[kOutput];
  if (arguments.size() > kListing) context->listingPath = arguments[kListing];
  if (const char *character = std::getenv("QXPOST_DOT_CHAR")) post_SetDecimalChar(character);
  return post_Translate(*context);
}

std::string Message(const PostResult &result, std::span<const std::string> arguments) {
  switch (result.failure) {
    case PostResult::CannotReadDefinition: return "Cannot read SPM file : \n     " + arguments[kDefinition];
    case PostResult::CannotReadCl: return "Cannot read CLS file : \n     " + arguments[kInput];
    case PostResult::CannotWriteNc: return "Cannot wirte NC file : \n     " + arguments[kOutput];
    // Also reached when no file failed, so a run without errors reports 0 variables.
    default: return std::to_string(result.errors) + " variables are failed to translate.";
  }
}

std::string Run(std::span<const std::string> arguments) {
  // Four arguments are the least, the ignored one included.
  if (arguments.size() <= kIgnored) return "The usage is wrong.";
  std::puts("\nNow Translating...\n");
  PostResult result;
  const Status status = status_Guard([&] {
    result = Translate(arguments);
    return Status::Ok;
  });
  for (const std::string &reason : result.reasons) std::fprintf(stderr, "%s\n", reason.c_str());
  for (const std::string &note : result.notes) std::printf("Note: %s\n", note.c_str());
  // `result` means something only if the guarded call came through; any other status gets this one
  // text.
  return status == Status::Ok ? Message(result, arguments) : "Memory allocation error.";
}

}  // namespace

int postc_Main(std::span<const std::string> arguments) {
  std::puts(Run(arguments).c_str());
  return 0;
}
