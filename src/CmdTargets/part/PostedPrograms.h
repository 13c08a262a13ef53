// PostedPrograms: the programs that were posted from the part file, and which operations each holds. This tells posting
// what it may replace without a question, and which name to propose.
//
//   const PostedProgram *own = part.setup.posted.FindOwn(path);
//   if (!own || !own->HoldsCutOf(operations) || !own->OthersThan(operations, all).empty()) Ask();
//
// A program that holds no cut of these operations may be the only copy of its cuts: those of the first side, for
// example, whose operations were deleted since.
//
// A copy of the part file owns none of these programs, and goes on proposing only the names that its user has typed.
// Whoever saves a backup under another name, and then saves under the first name again, owns the programs again, unless
// somebody else has saved the first file meanwhile.
#pragma once

#include "cfiles/base/files/OutputFile.h"
#include "cfiles/machining/mop.h"

struct PartFileAsLeft {
  std::string path;  // empty when nothing is known of it
  FileStamp stamp;
};

struct PostedProgram {
  std::string path;
  std::string post;                           // that wrote it; empty when nobody knows
  std::vector<ObjectId> operations;           // by their births; one that was cut may come back
  bool isNameTyped = false;                   // else it was named after the part
  int wholeJob = 0;                           // above 0 when all operations were posted there; the last has the largest
  std::optional<PartFileAsLeft> otherWriter;  // none: by this part file
  ObjectId run = NextObjectId();              // that wrote it; not stored

  bool IsOwn() const { return !otherWriter; }
  bool Holds(const MopRecord &op) const { return std::ranges::count(operations, op.birth) > 0; }
  // Whether the program holds a cut of these operations, or holds nothing but them. A turn of the table is no cut: it
  // may stay for the next side.
  bool HoldsCutOf(const OperationSelection &posted) const;
  // The operations of the part that this program holds, and that a new program of `posted` would lose.
  OperationSelection OthersThan(const OperationSelection &posted, const OperationRing &all) const;
};

struct PostedPrograms {
  PostedPrograms() = default;
  // For a part file that is older than this list: takes the programs that its operations name. The title is that of the
  // part.
  PostedPrograms(const OperationRing &operations, const std::string &title);

  // The program with this path, if the part file owns it; else null.
  const PostedProgram *FindOwn(const std::string &path) const;
  // The program whose name suits these operations, or null for a new name.
  // - For all operations it is the last program to which all were posted.
  // - For some operations it is the program that holds the most of them, and none of the part's other operations.
  // - The part file's own programs of this post come first, then its own of other posts. Those that it doesn't own come
  //   last, and only if the user has typed their names.
  const PostedProgram *FindLast(const std::string &post, const OperationSelection &operations,
                                const OperationRing &all) const;

  // Call Add when the run begins, and TakeBack if it fails, for the file then still holds the old program.
  struct Change {
    ObjectId run = 0;
    std::vector<PostedProgram> before;
  };
  Change Add(PostedProgram program, bool holdsAll);
  void TakeBack(Change change);

  // Call this before the part is saved under this path. Unless the part is new, a path other than its own makes a copy.
  void BeginSaving(const std::string &path);
  // Call this after a part was opened. A file that isn't where the part was saved is a copy, unless it was moved: then
  // it has kept its name, and nothing is left at the old place. An empty path means another part, which owns none of
  // the programs.
  void NoteOpened(const std::string &path);

  std::vector<PostedProgram> programs;  // the last one comes last
  std::string partFile;                 // absolute; empty for a new part

 private:
  bool IsCopyAt(const std::string &path) const;
  void BecomeCopy();
  void ChangeWriter(const PartFileAsLeft &before, const PartFileAsLeft &now);
};
