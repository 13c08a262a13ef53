// OperationBuffer: the operations that were cut or copied last, until they are pasted; and the other changes that the
// user makes to the order and the names of the operations. All tell the views.
//
// While they wait they let go of a tool that leaves the part, and don't come back as up to date when geometry, stock or
// machine have changed meanwhile. A deleted curve may come back, too, until they are pasted.
#pragma once

#include "CmdTargets/part/PartModel.h"

class OperationBuffer : private PartView {
 public:
  explicit OperationBuffer(PartModel &model) : PartView(model), part(model) {}

  bool IsEmpty() const { return waiting.empty(); }
  void Cut(const std::vector<MopRecord *> &operations);
  void Copy(const std::vector<MopRecord *> &operations);
  // In their order behind `after`, or at the front for null, under names that are free. It must not be empty, and is
  // afterwards. Gives the last one.
  MopRecord &Paste(const MopRecord *after);

  void Move(const MopRecord &op, const MopRecord *after);
  // False when the name is empty, or some operation has it.
  bool Rename(MopRecord &op, const std::string &name);

 private:
  struct Passage {
    std::vector<std::pair<MopRecord *, ObjectId>> unconcerned;  // with their ids
    bool losesCuts = false;
  };
  Passage PassageOf(const MopRecord &op, const MopRecord *after) const;
  void Note();
  MopRecord &Place(Owned<MopRecord> op, const MopRecord *after);
  bool IsUnderOtherFrame(const MopRecord &op) const;
  bool IsNameTaken(const std::string &name) const;
  void LetGoOfTools();
  void LetGoOfCurves(MopRecord &op) const;
  void OnUpdate(const Update &update) override;

  PartModel &part;
  std::vector<Owned<MopRecord>> waiting;
  ObjectId geometryStamp = 0;
  UnitMode units{};
};
