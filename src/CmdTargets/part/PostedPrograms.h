// PostedPrograms: the programs that the part file has written, and which operations each holds. By that posting knows
// what it may replace without a question, and which name it proposes.
//
//   const PostedProgram *own = part.setup.posted.FindOwn(path);
//   if (!own || !own->HoldsCutOf(operations) || !own->OthersThan(operations, all).empty()) Ask();
//
// One that holds no cut of them may be the only copy: that of the first side, whose operations are deleted.
//
// A copy of the part file has written none of them. It goes on proposing only the names that its user has typed. Who
// saves a backup and then goes back has his programs again, unless the first file was saved by somebody else meanwhile.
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
  // Or they are all that it holds. A turn of the table doesn't count: it may stay for the next side.
  bool HoldsCutOf(const OperationSelection &posted) const;
  // Those of the part that it holds and a new program of `posted` would not.
  OperationSelection OthersThan(const OperationSelection &posted, const OperationRing &all) const;
};

struct PostedPrograms {
  PostedPrograms() = default;
  // Of a part file from before this list: by what its operations say. The title is that of the part.
  PostedPrograms(const OperationRing &operations, const std::string &title);

  // Null for a file that is none of its own.
  const PostedProgram *FindOwn(const std::string &path) const;
  // The one whose name suits these operations: its own of this post, then its own, then others. For all operations it
  // is the last that all went to; else one that holds no others. Null for a new name.
  const PostedProgram *FindLast(const std::string &post, const OperationSelection &operations,
                                const OperationRing &all) const;

  // When the run begins. If it fails, the program that was there before is still there.
  struct Change {
    ObjectId run = 0;
    std::vector<PostedProgram> before;
  };
  Change Add(PostedProgram program, bool holdsAll);
  void TakeBack(Change change);

  // Before the part is saved there: elsewhere that makes a copy, but for a new part.
  void BeginSaving(const std::string &path);
  // One found elsewhere than where it was saved is a copy, unless it was moved: then it has kept its name, and nothing
  // is left at the old place. Without a path the part is another one.
  void NoteOpened(const std::string &path);

  std::vector<PostedProgram> programs;  // the last one comes last
  std::string partFile;                 // absolute; empty for a new part

 private:
  bool IsCopyAt(const std::string &path) const;
  void BecomeCopy();
  void ChangeWriter(const PartFileAsLeft &before, const PartFileAsLeft &now);
};
