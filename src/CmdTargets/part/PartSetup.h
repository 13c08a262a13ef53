// PartSetup: what was set up for the part and belongs to it. Only this class decides what becomes of the setup:
//
//   all geometry moves            MoveAlong          zeros, rotary axis, typed heights and limits go along
//   another face comes on top     TurnAlong          these don't fit any more: they stay, and the user is told
//   another stock comes           StockZeros.h       zeros that lie on it may go along
//   File > New                    Clear              all is as in a new document
//   another part takes its place  MakeWay            feeds, material, tools, coordinate systems, kind of machine stay
//   a knowledge base comes        TakeMachineFrom    it brings what isn't set up
//
// Zeros, heights and limits stand in the operations, axes in the machine and the construction plane in the plane
// manager, where everybody reads and changes them. The rest is kept here.
#pragma once

#include <string>

#include "CmdTargets/part/OperationDefaults.h"
#include "CmdTargets/part/PostedPrograms.h"
#include "cfiles/machining/Machine.h"
#include "cfiles/toolpath/edit/ClsArc.h"
#include "objects/MGraphic.h"

class PartModel;

// What the next operation starts from. Making an operation current copies its blocks here.
struct MachiningDefaults {
  MopClearanceParams clearance;
  MopClearanceParams clearance4;  // of 4th-axis finishing
  MopFeedsSpeeds feeds;
  ClsArcParams arcParams;  // of the toolpath editor

  MopClearanceParams &ClearanceFor(MopType type) {
    return type == MopType::FourthAxisFinishing ? clearance4 : clearance;
  }
};

// All that the user has chosen for the next operation.
struct NextChoice {
  ToolEntry *tool = nullptr;
  MachiningDefaults blocks;
  ObjectList curves;
};

class PartSetup {
 public:
  // Makes the setup of a new document.
  explicit PartSetup(PartModel &model);

  PerUnit<MachiningDefaults> next;
  OperationDefaults sheets;
  std::string lastProgram;    // the path under which something was last posted; else empty
  PostedPrograms posted;      // by its part file
  std::string stockMaterial;  // the one last chosen, as the file of cutting data names it; else empty
  bool axisIsSetUp = false;   // the machine's rotary axis, for this part; not one that a knowledge base has brought
  bool keepsZeros = false;    // another stock doesn't move them, and a remark says so: nobody is there to be asked
  // The unit of a part from a STEP file, which may still be converted to that of a knowledge base; none for all other
  // parts.
  std::optional<UnitMode> convertible;

  // Notes which material is cut. If it is another one, the next operation gets the feeds with which a new part of that
  // material would start, in both units.
  void CutMaterial(const std::string &material);

  // Call this after curves and surfaces have moved by `way`: the stock, and all that was set up, follow. The rotary
  // axis only follows once an operation turns about it; before that the part is being brought onto the axis.
  void MoveAlong(const Vec3 &way);
  // Call this after curves and surfaces were mapped by the frame: the stock follows, and the user is told what was set
  // up and doesn't follow. ToWorld is the way back, and needs no message.
  void TurnAlong(FrameMapping direction, const CoordFrame &frame);

  // Call these around a run that makes other operations current.
  NextChoice GetChoice() const;
  void PutBackChoice(const NextChoice &choice);

  void Clear();
  // Call this before the part is removed. What was set up while there was no part is meant for every part, and comes
  // back.
  void MakeWay();
  // Takes the machine of a part file.
  void TakeOwnMachine(const MachineRecord &stored);
  // Takes from the machine of a knowledge base what isn't set up yet.
  void TakeMachineFrom(const MachineRecord &knowledge);

  // Call this before each object that comes into the part. Only the first call matters: it notes what was set up
  // without a part.
  void BeginPart();

 private:
  struct WithoutPart {
    PerUnit<MachiningDefaults> next;
    OperationDefaults sheets;
    Vec3 primaryCentre, secondaryCentre;
    CoordFrame plane;
    bool axisIsSetUp = false;
  };

  bool CountsFromZero(const MopRecord *op) const;
  void MoveOperations(const Vec3 &way);
  void MoveNextSheets(const Vec3 &way);
  void MoveRotaryAxis(const Vec3 &way);
  std::string NamesOfUnturned() const;
  void PutBack(const WithoutPart &before);
  void ForgetPart();

  PartModel &part;
  std::optional<WithoutPart> withoutPart;  // none while there has been no part yet
};
