/*
 * Runs the post-processor in memory for the tests. ReadPost loads a definition, ChangeDefinition
 * finds a key by its section and name and lets Setter write the value, and Post turns CL text into
 * a program, a listing, counts and notes. Post works in a fixed order: read the text, set the
 * options, prepare the values, translate, finish, and only then collect the results. Failures to
 * read and unknown keys throw, so a test can't go on with half a setup.
 */
#include "ppg/posting.h"

#include <stdexcept>

#include "ppg/MStr.h"
#include "ppg/PostKeys.h"
#include "ppg/engine/PostRecords.h"
#include "ppg/ppgfile.h"
#include "support/files.h"

namespace {

// std::visit picks the overload by the kind of the key, so a new kind won't compile until it has
// one here.
struct Setter {
  PostDefinition &definition;
  std::string_view value;

  void operator()(const PostIntKey &key) const { definition.*key.member = MStr_LeadingInt(value); }
  void operator()(const PostRealKey &key) const { definition.*key.member = MStr_LeadingReal(value); }
  void operator()(const PostTextKey &key) const { definition.*key.member = value; }
  // Replaces all lines of the macro; an empty value leaves it without any.
  void operator()(const PostBlockKey &key) const { (definition.*key.member).elements = Split(value, " | "); }
};

}  // namespace

std::string ShippedPostPath(std::string_view name) { return SourcePath("data/Posts/").append(name).append(".spm"); }

Owned<PostDefinition> ReadPost(const std::string &path) {
  Owned<PostDefinition> definition = ppg_CreateDefinition();
  // The defaults go in first, and the file is read over them.
  ppg_SetDefaults(*definition);
  const bool isWhole = ppg_CheckFile(path).Passed();
  // Only a file of the current versions will do; one that would need an upgrade throws like a
  // broken one.
  if (isWhole && ppg_ReadDefinition(path, true, *definition) == PostReadResult::Current) return definition;
  throw std::runtime_error("can't read " + path);
}

Owned<PostDefinition> ShippedPost(std::string_view name) { return ReadPost(ShippedPostPath(name)); }

void ChangeDefinition(PostDefinition &definition, std::string_view setting) {
  std::string_view name, value, sectionName;
  MStr_SplitAt(setting, '=', name, value);
  // "GENERAL_Mode = 1" was split at the equals sign, and its name now into the section GENERAL and
  // the key Mode. The old `name` is passed as a view by value, so it may be overwritten here.
  MStr_SplitAt(MStr_Trimmed(name), '_', sectionName, name);
  const PostSection *section = ppg_FindSection(sectionName);
  const PostKey *key = section ? ppg_FindKey(*section, name) : nullptr;
  if (!key) throw std::runtime_error("no such key: " + std::string(setting));
  std::visit(Setter{definition, MStr_Trimmed(value)}, key->kind);
}

// "A | B" gives "A" and "B". Empty pieces in the middle are kept, but an empty text gives no piece
// at all, and a separator at the end adds none.
std::vector<std::string> Split(std::string_view text, std::string_view separator) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const std::size_t length = std::min(text.find(separator), text.size());
    pieces.emplace_back(text.substr(0, length));
    // The last piece has no separator behind it, and the limit keeps the step from going past the
    // end.
    text.remove_prefix(std::min(length + separator.size(), text.size()));
  }
  return pieces;
}

Posted Post(PostDefinition &definition, const std::string &cl, const PostOptions &options) {
  InputFile text(cl);
  Owned<PostClProgram> program;
  if (postcl_ReadClText(text, program) != Status::Ok) throw std::runtime_error("can't read the CL text");
  OutputFile nc, listing;
  PostRun run(definition, nc, &listing);
  run.options = options;
  PpgTabUtil_PrepareValues(definition, PostPhase::FileStart, run.table);
  post_TranslateProgram(run, *program);
  post_FinishRun(run);
  return {nc.Bytes(), listing.Bytes(), run.Int(PostSlot::TransError), run.Int(PostSlot::TransWarning), run.notes};
}
