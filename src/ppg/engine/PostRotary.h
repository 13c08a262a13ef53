// Rotary axes. They are turned in three ways, all written by the lines of GENERALMOTION_LinearBlock, or at rapid by
// those of GENERALMOTION_RapidBlock where it has some:
// - alone, to the angle of a ROTABL or ROTHED record;
// - with a move, to the angles of a GOTO5AX record;
// - with a GOTO that has a tool axis: the table turns so that this axis points up.
//
// Where those lines name [ROTATION_DIR] and clockwise is written "-", the direction is the sign of the angle and is
// worked into it. A turn that the lines have no word for counts as an error.
#pragma once

#include <string>

#include "ppg/engine/PostMotion.h"

// [ROTATION_AXIS], for a vector along X, Y or Z.
void post_SetRotaryAxisName(PostRun &run, const Vec3 &axis);

// An operation's tool axes are reckoned from Z, with the table as the last ROTABL has turned it.
void post_ResetToolAxis(PostRun &run);

// [ANGLE] and [ANGLE_SECONDARY] show where their axes stand, in place of the last increments.
void post_ShowStandingAngles(PostRun &run);

void post_SetRotaryTable(PostRun &run, const PostClRotary &rotary);
void post_SetRotaryHead(PostRun &run, const PostClRotary &rotary);
void post_WriteRotaryBlock(PostRun &run);

// Names the axes of the GOTO5AX that may follow with their angles. Nothing turns yet, so a tool change in between has
// to find where they stand: a 4th axis that ROTABL has turned is given as 0 here.
void post_SetRot5Axis(PostRun &run, const PostClRot5Axis &turns);
// Gives the number of changed axes, rotary ones included.
int post_SetRotaryTarget(PostRun &run, const PostClGoto5Ax &move, PostAxes axes);
void post_WriteGeneralMotionBlock(PostRun &run);

struct PostToolAxisMove {
  int changedAxes = 0;  // the rotary one included
  bool angleUnchanged = true;
  bool besideAxis = false;  // the tool has yet to come over the rotary axis
  double travel = 0;        // how far the tip goes over the part, in the unit of the CL program
};
PostToolAxisMove post_SetToolAxisTarget(PostRun &run, const PostClGotoAxis &move, const PostClProgram &program,
                                        PostAxes axes);
void post_WriteToolAxisBlock(PostRun &run, const PostToolAxisMove &move, const Vec3 &rotaryAxis);

// An operation in a tilted frame turns the axes with a GOTO5AX, and the plain GOTOs behind it count on that. The next
// operation doesn't, so its first one becomes a move that turns them back as well.
bool post_IsTilted(const PostRun &run);
PostClGoto5Ax post_MoveOutOfTilt(PostRun &run, const Vec3 &point);

// Before a plain GOTO: where tool axes have turned the table, it goes back at rapid to where it stood before them. The
// tool stays where the last move left it, which is clear of the part. Gives whether the table moves.
bool post_TurnTableBack(PostRun &run);

// Where a point of the part is once the table has turned it to the top.
Vec3 post_ProjectToRotaryAxis(const Vec3 &point, const Vec3 &centre, const Vec3 &axis);

// A line without the words that these two kinds of move have no use for.
std::string post_KeepRotaryMacros(const PostMacroLine &line);
std::string post_FilterAxisMacros(const PostMacroLine &line, const PostToolAxisMove &move, const Vec3 &rotaryAxis,
                                  bool angleModal);
