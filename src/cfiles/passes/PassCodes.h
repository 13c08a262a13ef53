// Passes are traces of the tool's tip, in lists that are cut without lifting the tool. This folder makes and writes
// them:
//
//   levels/    the heights at which an operation cuts (tah.h)
//   offsets/   curves and regions moved sideways
//   patterns/  the passes that clear an area
//   profile/   passes beside a curve (TraceProfile.h)
//   holes/     helices and spirals (TAHHolePocket.h)
//   engraving/ letters carved with a V-shaped tool (Carving.h)
//   leads/     ramps, lines and arcs into and out of the passes of a level (pathentryexit.h)
//   links/     passes as CL motion (PassWriter.h), and the moves between them (pathoutput.h)
//
// Here are the two codes that the node of a pass carries.
#pragma once

#include "cfiles/trace/trace.h"

// What a pass is for, in TraceListNode::motionCode. Up to kPassEntryArc the code is that of the pass's marker; for the
// others cls_MotionCodeFromPassCode tells. A piece of boundary between two cuts has kMotionLink (PassLink.h).
inline constexpr MotionCode kPassCut = MotionCode::Cut;
inline constexpr MotionCode kPassConnection = MotionCode::CutTransition;  // straight, from one cut to the next
inline constexpr MotionCode kPassAngledApproach = MotionCode::Approach104;
inline constexpr MotionCode kPassVerticalApproach = MotionCode::Approach105;
inline constexpr MotionCode kPassVerticalEntry = MotionCode::VerticalEngage;
inline constexpr MotionCode kPassPathRamp = MotionCode::PathRampEngage;
inline constexpr MotionCode kPassZigzagRamp = MotionCode::LinearRampEngage;
inline constexpr MotionCode kPassHelixRamp = MotionCode::HelixRampEngage;
inline constexpr MotionCode kPassExtension = MotionCode::HExtensionEngage;
inline constexpr MotionCode kPassEntryLine = MotionCode::Engage111;
inline constexpr MotionCode kPassEntryArc = MotionCode::HRadialEngage;
inline constexpr MotionCode kPassExitLine{114}, kPassExitArc{115}, kPassDeparture{116};
// These three are written as cuts.
inline constexpr MotionCode kPassHelix{118}, kPassSpiral{119}, kPassWall{120};
// Above the cut before it: its last element is a plunge, and before that it is a transfer.
inline constexpr MotionCode kPassReturn{121};

// The motion code of a trace itself, not of its node: a wall that is cut with compensation.
inline constexpr MotionCode kBoundaryPass{202};

// How a pass switches the cutter compensation, in TraceListNode::mark. It does so before its first move, on which the
// machine takes its offset up or gives it up: a straight one, clear of the wall.
enum class Cutcom : std::int32_t {
  Unchanged = 0,
  LeftAndBack = 203,  // off on the way back along this pass, after its list
  RightAndBack = 204,
  Left = 205,
  Right = 206,
  Off = 207,
  LeftToConnection = 208,  // off on the next kPassConnection
  RightToConnection = 209,
};

inline Cutcom pass_GetCutcom(const TraceListNode &pass) { return Cutcom{pass.mark}; }
inline void pass_SetCutcom(Cutcom cutcom, TraceListNode &pass) { pass.mark = static_cast<std::int32_t>(cutcom); }

// Null for a null trace.
inline Owned<TraceListNode> pass_Make(MotionCode code, Owned<Trace> trace) {
  Owned<TraceListNode> pass = trace_MakeListNode(std::move(trace));
  if (pass) pass->motionCode = code;
  return pass;
}
