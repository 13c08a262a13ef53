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

// A machine with three axes. Its rotary axes lie along X and Y for when they are switched on.
MachineRecord part_NewMachine();
// Within kPointTolerance.
bool part_IsSameFrame(const CoordFrame &a, const CoordFrame &b);
inline bool part_IsLocalFrame(const CoordFrame &frame) { return !part_IsSameFrame(frame, {}); }
// Puts the toolpath out of date, but keeps it.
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

  // Hints. A hint that modifies the part marks it as modified before the views hear of it.

  template <class Object>
  void UpdateAllViews(const Hint<Object> &hint, const typename Hint<Object>::Object &object = {},
                      const void *sender = nullptr) {
    Send({hint, sender, &object}, hint.effect);
  }

  // Whether the part has changed since it was opened or saved.
  bool IsModified() const { return modified || database.GetChangeStamp() != savedStamp; }
  void SetModified(bool isModified = true);

  // Units.

  // The unit of this part, which its file may have set. New parts have the unit of the settings.
  UnitMode GetUnitMode() const { return units; }
  bool IsMetric() const { return GetUnitMode() == UnitMode::Millimetre; }
  // Whether there is neither geometry nor an operation that another unit would change.
  bool IsEmpty() const { return GetObjectCount() == 0 && GetOperationRing().empty(); }
  // Changes the unit, deletes all operations and resets the construction plane, unless the part has that unit already.
  // All else keeps its numbers.
  void SetUnitMode(UnitMode mode);
  // Changes the unit likewise, but converts geometry, stock, clearance and coordinate systems, so that they keep their
  // size.
  void ConvertTo(UnitMode mode);
  // What the next operation starts from, in the part's unit.
  MachiningDefaults &GetDefaults() { return setup.next[GetUnitMode()]; }
  double GetPartTolerance() const { return settings.partTol[GetUnitMode()]; }

  // Geometry. Only visible objects count.

  int GetObjectCount() const { return database.GetObjectCount(); }
  int GetSurfaceCount() const { return database.GetSurfaceCount(); }
  int GetCurveCount() const { return database.GetCurveCount(); }
  const BoundingBox &GetGeometryBoundingBox() const { return database.GetBoundingBox(); }
  // The box of the surfaces. Without any it is that of the curves that tell where the part lies (PartOutline.h). It is
  // in the frame's coordinates if there is a frame.
  BoundingBox GetPartBox(const CoordFrame *frame = nullptr) const;
  // The geometry of MDataBase::GetPartGeometry, marked with the part's unit.
  Geom &GetPartGeometry();
  // The selected curves, in the order of their selection. The id changes only when they do.
  const MopRegionList &GetSelectedRegions();
  // Null without a stock.
  StockRecord *GetStock() const { return simulation.GetStock(); }

  ConstructionGrid &GetConstructionGrid() { return planeMan.grid; }
  const CoordFrame &GetConstructionPlane() const { return planeMan.grid.frame; }
  // Puts the construction plane back on the world's XY plane, with the spacing and extents of the settings.
  void ResetConstructionPlane();
  // Makes this the construction plane, and shows the grid.
  void SetConstructionGrid(const CoordFrame &plane);
  // Puts the construction plane on the frame of a coordinate system, and shows that system and the grid.
  void AlignCPlaneWithCsys(int index);

  // The operations, in machining order. Every change of the ring ends the simulation, drops the saved stocks from that
  // place on, and puts the operations whose machining frame it changes out of date.

  const OperationRing &GetOperationRing() const { return operations; }
  bool HasOperation(const MopRecord *op) const;
  // The last operation before `op` that isn't a set-up operation, or null.
  MopRecord *FindPreviousOperation(const MopRecord &op) const;
  // The operations before `op`, or before a new one if `op` is null; in machining order.
  std::vector<const MopRecord *> GetOperationsBefore(const MopRecord *op) const;
  // The operations behind `op`, or behind a new one if `op` is null; in machining order.
  std::vector<const MopRecord *> GetOperationsBehind(const MopRecord *op) const;
  // Whether an operation has the tool. While a computation runs, the current tool is in use, too.
  bool IsToolUsed(const ToolEntry *tool) const;

  // Puts a new operation behind the last selected one, or at the end if none is selected, and sends HintNewOperation. A
  // Set MCS goes in front of all operations if `zeroGoesFirst` is set, none is selected, and no other Set MCS stands
  // there yet.
  MopRecord &AddOperation(Owned<MopRecord> op);
  // The operation behind which a new one goes, unless it goes in front of all. Null without operations.
  MopRecord *GetOperationBeforeNew() const;
  bool zeroGoesFirst = false;

  // After these routines the caller sends the hint that says what was done. Those that take an operation out send
  // HintOperationClosing first.

  // Inserts the operation behind `after`, or in front of all if that is null.
  MopRecord &InsertOperationAfter(const MopRecord *after, Owned<MopRecord> op);
  // Takes the operation out of the ring. Null when it isn't there.
  Owned<MopRecord> RemoveOperation(const MopRecord *op);
  // Appends the operations of a file as they are. No operation is current afterwards.
  void AppendOperations(OperationRing more);
  void DeleteAllOperations();

  // Call these before and after an operation of the ring gets other blocks or another toolpath: that has the same
  // consequences as a change of the ring. `successor` tells what is cut from then on, so that later toolpaths that miss
  // some of the old cut go out of date. It is
  // - an operation with the new toolpath, if that is known already,
  // - `op` itself, if nothing will be missed, or if the caller sees to that afterwards (OutdateForLostCut),
  // - null, if nothing of the old cut remains.
  void BeginOperationChange(const MopRecord &op, const MopRecord *successor = nullptr);
  void EndOperationChange(const MopRecord &op);
  // To be called where the user has changed an operation in any other way.
  void NoteOperationEdit();
  // The stamp changes whenever the user makes, deletes, moves, generates or edits an operation, but not where
  // operations only follow the geometry or the stock.
  ObjectId GetOperationStamp() const { return operationStamp; }

  // The selected operations, in ring order. With exactly one, that is the current operation: its regions are selected,
  // its tool, clearance and feeds become the part's, and the entry "MCS" takes its frame.

  MopRecord *GetCurrentOperation() const;
  // A copy of this stays good while operations are made current; the reference does not.
  const OperationSelection &GetSelectedOperations() const { return selectedOperations; }
  OperationSelection GetSelectedOrAllOperations() const;
  bool IsOperationSelected(const MopRecord *op) const;
  // Makes this the only selected operation; null selects none. Unless it was so already, the simulation ends.
  void SetCurrentOperation(MopRecord *op, Notify notify = Notify::Yes);
  void SelectOperations(const OperationSelection &selection);

  // The machining frame: that of the last Set MCS or Rotate Table up to `op`, itself included; else the world's.
  // For null, and for an operation that is not in the ring yet, the frame behind GetOperationBeforeNew.
  CoordFrame GetOperationMcs(const MopRecord *op) const;
  // The operation that has set the machining frame; null if that is the world's.
  const MopRecord *FindSetupOperation(const MopRecord *op) const;
  // The Set MCS that has set the zero of the machining frame. Null for the machine's own zero, which also counts after
  // a Rotate Table.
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
