// Straight moves: where the next one ends, whether it is rapid, and which lines of the definition write it.
#pragma once

#include "ppg/engine/PostRun.h"

// Until the next FEDRAT.
void post_SetRapid(PostRun &run);

// Which axes count as changed: those that move, or all, since the machine's position isn't known.
enum class PostAxes { Moving, All };

// A point of the CL program as the machine reads it: scaled, lifted by the tool's Z offset, and rounded.
Vec3 post_MachinePoint(const PostRun &run, const Vec3 &point, double zScale);

// Makes a point of the CL program the end of the next move and gives the number of changed axes.
int post_SetLinearTarget(PostRun &run, const Vec3 &point, double zScale, PostAxes axes);

// What the words of axis 0, 1 or 2 show; the target stays.
void post_SetAxisWords(PostRun &run, int axis, double value);

// Takes the last target back, so that its move can be made in pieces.
void post_RewindTarget(PostRun &run);

// Writes the move that [G_CODE] names. Where the definition has no lines for it, that counts as an error.
void post_WriteMotionBlock(PostRun &run);
inline void post_WriteMotion(PostRun &run) { post_WriteMotionBlock(run); }

void post_SetStock(PostRun &run, const PostClStockBox &box);
void post_SetToolChangePoint(PostRun &run, const PostClPoint &point);
