// Three ways to say what a move is for, and the maps between them: the MotionCode of a marker record, the FeedClass
// that decides the feed, and the PaintCode with which older and foreign programs colour their moves. The maps are
// constant; a program has nothing to initialise.
#pragma once

#include <cstdint>
#include <string_view>

#include "cfiles/base/MotionCode.h"

// What a feed is for, and of what kind a linking move is.
enum class FeedClass : std::int32_t {
  None = -1,
  Cut = 1,
  InitialEngage = 2,
  FinalRetract = 3,
  Engage = 4,
  Transfer = 5,
  Retract = 6,
  Approach = 7,
  Plunge = 8,
  Depart = 9,
  ZTranslation = 10,
};

// Stored in part files. A number without a name here counts as Cut.
enum class PaintCode : std::int32_t {
  Approach = 2,
  Cut = 3,
  Transfer = 4,
  Engage = 5,
  Plunge = 6,
  Retract = 7,
  Depart = 8,
};

// What has no counterpart is a cut.
PaintCode cls_PaintCodeOfFeedClass(FeedClass feedClass);
FeedClass cls_FeedClassOfPaintCode(PaintCode code);
MotionCode cls_MotionCodeOfFeedClass(FeedClass feedClass);
// The code that the piece of an entry or exit carries in a list of passes, as the code of its marker.
MotionCode cls_MotionCodeFromPassCode(std::int32_t passCode);

// None for a code that leaves the feed as it is, such as ZLevel.
FeedClass cls_FeedClassOfMotion(MotionCode code);

// "CUT", "INI_ENGAGE"; empty for a class without a name.
std::string_view cls_FeedClassName(FeedClass feedClass);
// "PLUNGE", "HELIXRAMP_ENGAGE"; "UNKNOWN" for a code without a name.
std::string_view cls_MotionCodeName(MotionCode code);

// What a move becomes when it is run backwards. Only a transfer becomes a transfer.
MotionCode cls_ReverseMotionCode(MotionCode code);
FeedClass cls_ReverseFeedClass(FeedClass feedClass);

// What the writers need of an operation's feeds and speeds. Feeds are in part units a minute.
struct ClsFeeds {
  double spindleSpeed = 0;  // revolutions a minute; negative is counter-clockwise
  double plunge = 0, approach = 0, engage = 0, cut = 0, retract = 0, depart = 0, transfer = 0;
  bool transferAtRapid = false;
};

// The cut feed for a class that has none of its own.
double cls_FeedOfClass(const ClsFeeds &feeds, FeedClass feedClass);
