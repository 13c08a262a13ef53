// Walks one toolpath as straight moves of the tool: arcs are stroked and hole cycles spelled out. The first move has no
// length; it only puts the tool at the start. sim.h does this for a ring of operations.
//
//   CLSStepper stepper = CLSStepper_Create(toolpath);
//   for (Vec3 point; CLSStepper_NextPoint(stepper, point);) ...
//   QX_TRY(stepper.status);
//
// The toolpath is borrowed, and must keep its records meanwhile. A stepper is a value that frees itself.
#pragma once

#include "cfiles/base/containers/array.h"
#include "cfiles/toolpath/cls.h"

// The axis is the zero vector until a record gives one.
struct ToolPose {
  Vec3 position, axis;
  ClsRecord *record = nullptr;  // the position that it serves: its own, the end of its arc, or its hole
  bool byTransfer = false;      // the move that ends here is not meant to cut
};

struct CLSStepper {
  const ClsToolpath *source = nullptr;
  ClsRecord *sourceCursor = nullptr;  // the last record that was taken
  ToolPose previous, current;         // the ends of the move
  bool isTransfer = false;            // as `current` says
  int stepCount = 0;
  Status status = Status::Ok;  // why it has stopped early: an arc that could not be stroked

  // Only the stepper itself uses these.
  FeedClass feedClass = FeedClass::None;  // of the last marker
  bool underRapid = false;                // from a RAPID record to the next FEDRAT record or marker
  ElemArray<ToolPose> pending;            // the moves of the record at the cursor
  int nextPending = 0;
  ElemArray<Vec3> arcPoints;
};

CLSStepper CLSStepper_Create(const ClsToolpath &toolpath);

// Whether there is a position to start at.
bool CLSStepper_HasMoves(const ClsToolpath &toolpath);

// Makes the next move; false at the end. Arcs are followed within twice the general tolerance. The end of an arc is
// reached twice, the second time by a move without length.
bool CLSStepper_Step(CLSStepper &stepper);
// The same, but also gives the point at which the move ends.
bool CLSStepper_NextPoint(CLSStepper &stepper, Vec3 &point);

// Whether a Z level begins before the next move. True only once for each level, since the call goes past its marker.
bool CLSStepper_PassZLevel(CLSStepper &stepper);
