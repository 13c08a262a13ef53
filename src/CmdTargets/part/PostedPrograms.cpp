/*
 * Keeps the list of posted programs in the order of posting, and answers from it what may be
 * replaced and which name to propose. Ownership hangs on `otherWriter` alone: a program without
 * one belongs to this part file. Add puts a program at the end and returns what TakeBack needs to
 * undo it. BeginSaving and NoteOpened compare the new path with `partFile`, change the writers
 * accordingly, and only then take over the path.
 */
#include "CmdTargets/part/PostedPrograms.h"

#include <algorithm>
#include <filesystem>

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/util.h"

namespace {

std::string NameOf(const std::string &path) { return std::filesystem::path(path).stem(); }

// The space matters: for the title "Plate", the names "Plate" and "Plate 2" match, but "Plate2"
// doesn't.
bool IsNamedAfter(const std::string &title, const std::string &program) {
  return program == title || program.starts_with(title + ' ');
}

}  // namespace

bool PostedProgram::HoldsCutOf(const OperationSelection &posted) const {
  std::ptrdiff_t held = 0, cuts = 0;
  for (const MopRecord *op : posted) {
    if (!Holds(*op)) continue;
    ++held;
    cuts += mop_GetCategory(*op) != MopCategory::Setup;
  }
  // If a program holds a Set MCS and a pocket, posting the Set MCS alone gives held = 1, cuts = 0
  // and two operations, so false. If it holds only the Set MCS, 1 == 1 gives true. An empty
  // program gives false, because held must be above 0.
  return cuts > 0 || (held > 0 && held == std::ssize(operations));
}

OperationSelection PostedProgram::OthersThan(const OperationSelection &posted, const OperationRing &all) const {
  OperationSelection others = mop_SelectAll(all);
  ring_RemoveIf([&](const MopRecord *op) { return !Holds(*op) || std::ranges::count(posted, op) > 0; }, others);
  return others;
}

PostedPrograms::PostedPrograms(const OperationRing &operations, const std::string &title) {
  for (const Owned<MopRecord> &op : operations) {
    if (op->outputPath.empty()) continue;
    auto program = std::ranges::find(programs, op->outputPath, &PostedProgram::path);
    if (program == programs.end()) {
      const bool isTyped = !IsNamedAfter(title, NameOf(op->outputPath));
      program = programs.insert(program, PostedProgram{.path = op->outputPath, .isNameTyped = isTyped});
    }
    // An operation without a toolpath still brings its program into the list, but the program
    // doesn't hold it.
    if (op->toolpath) program->operations.push_back(op->birth);
  }
  const auto isInFirst = [&](const Owned<MopRecord> &op) { return op->outputPath == programs.front().path; };
  // The test for an empty list must come first, as isInFirst reads the front. One operation with
  // another path, or with none, is enough to leave wholeJob at 0.
  if (!programs.empty() && std::ranges::all_of(operations, isInFirst)) programs.front().wholeJob = 1;
}

const PostedProgram *PostedPrograms::FindOwn(const std::string &path) const {
  const auto found = std::ranges::find_if(
      programs, [&](const PostedProgram &program) { return program.IsOwn() && file_IsSame(program.path, path); });
  return found == programs.end() ? nullptr : &*found;
}

const PostedProgram *PostedPrograms::FindLast(const std::string &post, const OperationSelection &operations,
                                              const OperationRing &all) const {
  // Compares only the counts, so `operations` must be chosen from `all`, without repeats.
  const bool isAll = std::ranges::distance(operations) == std::ranges::distance(all);
  const auto fitOf = [&](const PostedProgram &program) -> std::ptrdiff_t {
    if (isAll) return program.wholeJob;
    if (!program.OthersThan(operations, all).empty()) return 0;
    return std::ranges::count_if(operations, [&](const MopRecord *op) { return program.Holds(*op); });
  };
  const PostedProgram *best = nullptr;
  std::tuple<bool, bool, std::ptrdiff_t> bestFit;
  for (const PostedProgram &program : programs) {
    const std::ptrdiff_t suits = fitOf(program);
    // Compared from left to right: an own program of this post that holds one operation beats an
    // own one of another post that holds five. On a tie the later program wins, since only a
    // smaller fit is skipped.
    const std::tuple fit(program.IsOwn(), program.IsOwn() && program.post == post, suits);
    if (suits == 0 || fit < bestFit) continue;
    best = &program;
    bestFit = fit;
  }
  return best && (best->IsOwn() || best->isNameTyped) ? best : nullptr;
}

PostedPrograms::Change PostedPrograms::Add(PostedProgram program, bool holdsAll) {
  Change change{.run = program.run};
  int lastWholeJob = 0;
  for (const PostedProgram &other : programs) {
    lastWholeJob = std::max(lastWholeJob, other.wholeJob);
    // A name that was proposed once doesn't count as typed when it is taken again.
    if (NameOf(other.path) == NameOf(program.path)) program.isNameTyped = other.isNameTyped;
  }
  // With 1 and 3 in the list, the new program gets 4, and so becomes the last whole job.
  if (holdsAll) program.wholeJob = lastWholeJob + 1;
  std::erase_if(programs, [&](const PostedProgram &other) {
    if (!file_IsSame(other.path, program.path)) return false;
    // A program that now gets only some operations keeps the rank of the one it replaces, so its
    // name is still proposed for the whole job.
    program.wholeJob = std::max(program.wholeJob, other.wholeJob);
    change.before.push_back(other);
    return true;
  });
  programs.push_back(std::move(program));
  return change;
}

void PostedPrograms::TakeBack(Change change) {
  // Looked up by run, not by path, so a later run to the same path isn't taken back by mistake.
  const auto added = std::ranges::find(programs, change.run, &PostedProgram::run);
  if (added == programs.end()) return;
  const std::optional<PartFileAsLeft> writer = added->otherWriter;  // when the part was saved elsewhere meanwhile
  programs.erase(added);
  for (PostedProgram &program : change.before) {
    if (program.IsOwn()) program.otherWriter = writer;
    programs.push_back(std::move(program));
  }
}

void PostedPrograms::BecomeCopy() {
  // An empty writer: the program is no longer owned, and nothing is known of the file that owns
  // it.
  for (PostedProgram &program : programs) program.otherWriter.emplace();
}

// Saving A as B gives the own programs the writer A, with A's stamp. Saving as A again clears that
// writer if the stamp is still the same, while programs posted from B in between get the writer B.
void PostedPrograms::ChangeWriter(const PartFileAsLeft &before, const PartFileAsLeft &now) {
  for (PostedProgram &program : programs) {
    if (program.IsOwn()) {
      program.otherWriter = before;
    } else if (program.otherWriter->stamp == now.stamp && file_IsSame(program.otherWriter->path, now.path)) {
      program.otherWriter.reset();
    }
  }
}

void PostedPrograms::BeginSaving(const std::string &path) {
  if (!partFile.empty() && !file_IsSame(partFile, path)) {
    // Both stamps must be taken before the file is written. Afterwards the stamp of `path` would
    // be a new one and match no writer.
    ChangeWriter({partFile, file_StampOf(partFile)}, {path, file_StampOf(path)});
  }
  partFile = path;
}

bool PostedPrograms::IsCopyAt(const std::string &path) const {
  if (path.empty()) return true;
  // Without a noted place there is nothing to compare, and the programs stay owned.
  if (partFile.empty() || file_IsSame(partFile, path)) return false;
  return util_FileExists(partFile) || NameOf(partFile) != NameOf(path);
}

void PostedPrograms::NoteOpened(const std::string &path) {
  if (IsCopyAt(path)) BecomeCopy();
  partFile = path;
}
