// PartModel: the document as the managers know it. It owns all that a part consists of, knows which tool and which
// operations are current, and tells the views (hints.h, PartView.h). It knows no file and no window; CLumDoc derives
// from it.
//
//   PartModel part;                                   // empty, with the default settings
//   part.database.AddMeshes(std::move(geom->meshes));
//   part.currentTool = bslist_Append(Tool_Create(std::move(ball)), part.tools);
//   part.SetCurrentOperation(&part.AddOperation(std::move(op)));
//
// Whoever changes a public member sends the hint that goes with it; the routines here send their own.
// Beside it: PartSetup.h, Settings.h, CsysMan.h, PlaneMan.h, FeedsSpeedsDatabase.h, StockSimulation.h, StockMode.h.
#pragma once

#include "CmdTargets/part/CsysMan.h"
#include "CmdTargets/part/FeedsSpeedsDatabase.h"
#include "CmdTargets/part/PartSetup.h"
#include "CmdTargets/part/PartView.h"
#include "CmdTargets/part/PlaneMan.h"
#include "CmdTargets/part/Settings.h"
#include "CmdTargets/part/StockMode.h"
#include "CmdTargets/part/StockSimulation.h"
#include "cfiles/toolpath/tools/Tool.h"
#include "objects/MDataBase.h"

// What dialogs ask the 3D view to draw besides the part.
struct ViewExtras {
  bool liveEdit = false;        // a page is changing the machine, the MCS or a rotation: the machine's axes
  bool locatePartOpen = false;  // the outline of the stock
};

enum class Notify { No, Yes };

// With three axes, and the rotary ones along X and Y for when they are switched on.
MachineRecord part_NewMachine();
// Within kPointTolerance.
bool part_IsSameFrame(const CoordFrame &a, const CoordFrame &b);
inline bool part_IsLocalFrame(const CoordFrame &frame) { return !part_IsSameFrame(frame, {}); }
// Its toolpath stays, but no longer passes for good.
inline void part_Outdate(MopRecord &op) { op.id = NextObjectId(); }

class PartModel : private MOperationLinks {
 public:
  // Without a file of feeds and speeds the default feeds are zero.
  explicit PartModel(const Settings &userSettings = {}, const std::string &feedsPath = {},
                     CutSimKind modelKind = CutSimKind::HeightMap);
  ~PartModel() override;

  Settings settings;
  std::optional<CFeedsSpeedsDatabase> feedsDatabase;
  CLayerMan layerMan;
  MDataBase database{layerMan, *this};
  CCsysMan csysMan{settings.csColor};
  CPlaneMan planeMan;
  MachineRecord machine = part_NewMachine();
  ToolList tools;                    // an entry is freed only when no operation has it (IsToolUsed)
  ToolEntry *currentTool = nullptr;  // one of them, or none
  StockSimulation simulation;        // with the stock
  PartSetup setup{*this};
  StockMode stockMode{*this};
  ViewExtras viewExtras;

  // Hints. One that modifies marks the part first.

  template <class Object>
  void UpdateAllViews(const Hint<Object> &hint, const typename Hint<Object>::Object &object = {},
                      const void *sender = nullptr) {
    Send({hint, sender, &object}, hint.effect);
  }

  // Since it was opened or saved: by such a hint, in the database, or because somebody said so.
  bool IsModified() const { return modified || database.GetChangeStamp() != savedStamp; }
  void SetModified(bool isModified = true);

  // Units.

  // Of this part, which its file may have set. A new one has that of the settings.
  UnitMode GetUnitMode() const { return units; }
  bool IsMetric() const { return GetUnitMode() == UnitMode::Millimetre; }
  // Without geometry and operations, so that another unit changes none of them.
  bool IsEmpty() const { return GetObjectCount() == 0 && GetOperationRing().empty(); }
  // Deletes all operations and resets the construction plane, unless that mode is in force. All else keeps its numbers.
  void SetUnitMode(UnitMode mode);
  // Likewise, but geometry, stock, clearance and coordinate systems keep their size.
  void ConvertTo(UnitMode mode);
  // Of the unit mode.
  MachiningDefaults &GetDefaults() { return setup.next[GetUnitMode()]; }
  double GetPartTolerance() const { return settings.partTol[GetUnitMode()]; }

  // Geometry, of the visible objects.

  int GetObjectCount() const { return database.GetObjectCount(); }
  int GetSurfaceCount() const { return database.GetSurfaceCount(); }
  int GetCurveCount() const { return database.GetCurveCount(); }
  const BoundingBox &GetGeometryBoundingBox() const { return database.GetBoundingBox(); }
  // Of the surfaces; without any, of the curves that tell where the part lies (PartOutline.h). In the frame, if there
  // is one.
  BoundingBox GetPartBox(const CoordFrame *frame = nullptr) const;
  // As MDataBase::GetPartGeometry, in the part's unit.
  Geom &GetPartGeometry();
  // The selected curves, in the order of their selection. The id changes only when they do.
  const MopRegionList &GetSelectedRegions();
  // Null without one.
  StockRecord *GetStock() const { return simulation.GetStock(); }

  ConstructionGrid &GetConstructionGrid() { return planeMan.grid; }
  const CoordFrame &GetConstructionPlane() const { return planeMan.grid.frame; }
  // To the world's, with the spacing and extents of the settings.
  void ResetConstructionPlane();
  // Makes this the construction plane, and shows the grid.
  void SetConstructionGrid(const CoordFrame &plane);
  // To the frame of a coordinate system, which is shown too.
  void AlignCPlaneWithCsys(int index);

  // The operations, in machining order. Every change of the ring ends the simulation, drops the saved stocks from that
  // place on, and puts the operations whose machining frame it changes out of date.

  const OperationRing &GetOperationRing() const { return operations; }
  bool HasOperation(const MopRecord *op) const;
  // The last one before `op` that is no set-up operation, or null.
  MopRecord *FindPreviousOperation(const MopRecord &op) const;
  // Those before `op`, or before a new one if it is null; in order.
  std::vector<const MopRecord *> GetOperationsBefore(const MopRecord *op) const;
  // Likewise.
  std::vector<const MopRecord *> GetOperationsBehind(const MopRecord *op) const;
  // Also the current tool, while a computation runs.
  bool IsToolUsed(const ToolEntry *tool) const;

  // A new operation goes behind the last selected one, or with none selected to the end; HintNewOperation is sent. Only
  // the first zero goes in front of all, while `zeroGoesFirst` is set and no operation is selected.
  MopRecord &AddOperation(Owned<MopRecord> op);
  // Null at the front.
  MopRecord *GetOperationBeforeNew() const;
  bool zeroGoesFirst = false;

  // For these the caller sends the hint that says what was done. All that take one out send HintOperationClosing first.
  // Behind `after`; at the front for null.
  MopRecord &InsertOperationAfter(const MopRecord *after, Owned<MopRecord> op);
  // Null when it is not in the ring.
  Owned<MopRecord> RemoveOperation(const MopRecord *op);
  // Those of a file, as they are. None is current afterwards.
  void AppendOperations(OperationRing more);
  void DeleteAllOperations();

  // The same consequences for one that stays: before it gets other blocks or another toolpath, and after that. Who
  // knows already what it will cut gives an operation that does so, perhaps itself.
  void BeginOperationChange(const MopRecord &op, const MopRecord *successor = nullptr);
  void EndOperationChange(const MopRecord &op);
  // To be called where the user has changed an operation in any other way.
  void NoteOperationEdit();
  // New whenever the user has made, deleted, moved, generated or edited an operation; not where operations only follow
  // the geometry or the stock.
  ObjectId GetOperationStamp() const { return operationStamp; }

  // The selected operations, in ring order. With exactly one, that is the current operation: its regions are selected,
  // its tool, clearance and feeds become the part's, and the entry "MCS" takes its frame.

  MopRecord *GetCurrentOperation() const;
  // A copy of this stays good while operations are made current; the reference does not.
  const OperationSelection &GetSelectedOperations() const { return selectedOperations; }
  OperationSelection GetSelectedOrAllOperations() const;
  bool IsOperationSelected(const MopRecord *op) const;
  // Null for none. Another than before ends the simulation.
  void SetCurrentOperation(MopRecord *op, Notify notify = Notify::Yes);
  void SelectOperations(const OperationSelection &selection);

  // The machining frame: that of the last Set MCS or Rotate Table up to `op`, itself included; else the world's.
  // For null, and for an operation that is not in the ring yet, the frame behind GetOperationBeforeNew.
  CoordFrame GetOperationMcs(const MopRecord *op) const;
  // The operation that has set it: null where it is the world's.
  const MopRecord *FindSetupOperation(const MopRecord *op) const;
  // The Set MCS from whose zero it counts: null for the machine's, which a turned table keeps.
  const MopRecord *FindZeroOperation(const MopRecord *op) const;
  // Refreshes the tops of part and uncut stock in the block, as seen in the machining frame of `op`.
  void GetClearanceExtents(const MopRecord *op, MopClearanceParams &clearance) const;

 protected:
  // Frees all that the part consists of, and gives it the unit of new parts; settings and defaults stay.
  void Clear();

 private:
  friend class PartView;

  const OperationRing &GetOperations() const override { return operations; }
  void OnRegionsChanged() override { UpdateAllViews(HintRegionsChanged); }
  void OnSurfacesChanged() override;
  void OnObjectComing() override { setup.BeginPart(); }

  void Send(const Update &update, HintEffect effect);
  void TakeOverFrom(const MopRecord &op, Notify notify);
  void FollowWithMcs();

  UnitMode units = settings.modelUnits;
  PartViews views;
  OperationRing operations;
  OperationSelection selectedOperations;
  MopRegionList regions;
  bool modified = false;
  ObjectId operationStamp = 0;
  ObjectId savedStamp = database.GetChangeStamp();
};
