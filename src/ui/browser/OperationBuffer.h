// OperationBuffer: the operation that was cut or copied, until it is pasted; and the other changes that the user makes
// to the order and the names of the operations. All tell the views.
//
// While it waits it lets go of a tool or a curve that leaves the part, and it does not come back as up to date when
// geometry, stock or machine have changed meanwhile.
#pragma once

#include "CmdTargets/part/PartModel.h"

class OperationBuffer : private PartView {
 public:
  explicit OperationBuffer(PartModel &model) : PartView(model), part(model) {}

  bool IsEmpty() const { return !waiting; }
  void Cut(const MopRecord &op);
  void Copy(const MopRecord &op) { Keep(mop_CopyOp(op)); }
  // Behind `after`, or at the front for null, under a name that is free. It must not be empty, and is afterwards.
  MopRecord &Paste(const MopRecord *after);
  void DeleteAll();

  void Move(const MopRecord &op, const MopRecord *after);
  // False when the name is empty, or some operation has it.
  bool Rename(MopRecord &op, const std::string &name);

 private:
  void Keep(Owned<MopRecord> op);
  MopRecord &Place(Owned<MopRecord> op, const MopRecord *after);
  bool IsNameTaken(const std::string &name) const;
  void LetGoOfWhatIsGone();
  void OnUpdate(const Update &update) override;

  PartModel &part;
  Owned<MopRecord> waiting;
  ObjectId geometryStamp = 0;
  UnitMode units{};
};
