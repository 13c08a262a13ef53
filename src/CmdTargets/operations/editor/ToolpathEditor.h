// ToolpathEditor: edits an operation's own toolpath by hand, and keeps a copy to go back to. ui/editor shows it.
//
//   editor.Load(part.GetCurrentOperation());
//   editor.Transform(MoveBy{{10, 0, 0}}, 0);
//   editor.Undo();
//
// Every edit tells the views and reports its failure; afterwards the selection is empty and the listing new. Without a
// toolpath, and while a computation runs, an edit does nothing. Call Load(nullptr) before the loaded operation is
// deleted.
#pragma once

#include "CmdTargets/operations/editor/ToolpathListing.h"
#include "CmdTargets/part/PartModel.h"
#include "cfiles/toolpath/edit/clscopies.h"
#include "cfiles/toolpath/edit/clspick.h"

// As many copies of `size` as `length` has room for, evenly spread. If there is room for no more than one, or `size` is
// 0, it is one copy without a step.
struct FittedRow {
  double count = 1, step = 0;
};
FittedRow FitCopies(double length, double size);

class ToolpathEditor {
 public:
  explicit ToolpathEditor(PartModel &model) : part(model) {}

  // Loads an operation, or none for null. If it is loaded already, and its toolpath was changed only here, the backup
  // and the selection stay.
  void Load(MopRecord *operation);
  bool HasLoaded(const MopRecord *operation) const { return op == operation && stamp == StampOf(op); }
  // Whether an edit is running. Hints that arrive meanwhile come from the editor itself.
  bool IsEditing() const { return editing; }
  // Called whenever there is a new listing.
  std::function<void()> onListed = [] {};

  MopRecord *GetOperation() const { return op; }
  ClsToolpath *GetToolpath() const { return op ? op->toolpath.get() : nullptr; }
  const ToolpathListing &GetListing() const { return listing; }
  // Where the tool is at that row; none for a row that is no motion.
  std::optional<ToolMarkerPose> GetToolPose(int row) const;
  // The box of all objects, in the toolpath's frame.
  BoundingBox GetPartBox() const;

  // The backup is the toolpath as it was loaded, or last saved here. Undo goes back to it.
  bool HasBackup() const { return backup != nullptr; }
  void Undo();
  void SaveEdits();

  // Edits of single records; false where nothing was done. The clipboard holds one record. It stays when another
  // operation is loaded, and is empty after a paste.
  bool Cut(int row);
  bool Copy(int row);
  bool PasteAfter(int row);
  bool InsertAfter(int row, const ClsKeyword &statement);
  bool Replace(int row, const ClsKeyword &statement);

  // The picked motions.
  ClsPickRing selection;
  void CutSelection();
  void IsolateSelection();
  void MoveSelectionInZ(ZChange mode, double z);

  // Edits of the whole toolpath. Transform, Reverse, InstanceXY and InstanceZ refuse a toolpath without a motion. Call
  // RequireMotion before you ask the user for their values: it refuses in the same way.
  bool RequireMotion() const;
  // Asks before it turns the toolpath over, mirrors a thread, or lets the copies of a profile cut into one another.
  void Transform(const Movement &movement, int copies);
  // Asks first if the lowest level would then be cut first.
  void Reverse();
  // Asks as Transform does about copies.
  void InstanceXY(const ClsGrid &grid, bool yFirst);
  void InstanceZ(int levels, double spacing);
  void FitArcs(const ClsArcParams &params);
  void StrokeArcs(double tolerance);

 private:
  using Stamp = std::tuple<const ClsToolpath *, ObjectId, std::uint64_t>;
  static Stamp StampOf(const MopRecord *operation);

  bool MayEdit() const;
  bool AcceptsTransform(const Movement &movement, int copies) const;
  bool Edit(const std::function<Status(ClsToolpath &)> &change);
  void Reshape(const std::function<Status(ClsToolpath &)> &change);
  bool Track(const std::function<void()> &work);
  bool Insert(int row, const ClsRecord &record);
  void MakeBackup();
  void MakeListing();
  double TopOfPart() const;

  PartModel &part;
  MopRecord *op = nullptr;
  Stamp stamp;
  ToolpathListing listing;
  Owned<ClsToolpath> backup;
  std::optional<ClsRecord> clipboard;
  bool editing = false;
};
