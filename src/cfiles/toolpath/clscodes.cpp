/*
 * Translates between feed classes, paint codes and motion codes, and gives their names, reverses
 * and feeds. What starts from a feed class is looked up in kClasses, and what starts from a motion
 * code goes through the switch in FactsOf. Motion codes are finer than feed classes, and those
 * finer than paint codes, so going there and back can lose detail: InitialEngage becomes the
 * marker Engage, which reads back as plain Engage.
 */
#include "cfiles/toolpath/clscodes.h"

namespace {

// `reversed` is not always mutual: Plunge gives Retract, but Retract gives Engage.
struct ClassRow {
  FeedClass feedClass;
  std::string_view name;
  PaintCode paint;
  MotionCode motion;
  FeedClass reversed;
};

// The first row stands for every class without one; of two rows with one paint code the first counts.
constexpr ClassRow kClasses[] = {
    {FeedClass::None, "", PaintCode::Cut, MotionCode::Cut, FeedClass::Cut},
    {FeedClass::Cut, "CUT", PaintCode::Cut, MotionCode::Cut, FeedClass::Cut},
    {FeedClass::Engage, "ENGAGE", PaintCode::Engage, MotionCode::Engage, FeedClass::Retract},
    {FeedClass::Transfer, "TRANSFER", PaintCode::Transfer, MotionCode::Transfer, FeedClass::Transfer},
    {FeedClass::Retract, "RETRACT", PaintCode::Retract, MotionCode::Retract, FeedClass::Engage},
    {FeedClass::Approach, "APPROACH", PaintCode::Approach, MotionCode::Approach, FeedClass::Depart},
    {FeedClass::Plunge, "PLUNGE", PaintCode::Plunge, MotionCode::Plunge, FeedClass::Retract},
    {FeedClass::Depart, "DEPART", PaintCode::Depart, MotionCode::Depart, FeedClass::Approach},
    {FeedClass::InitialEngage, "INI_ENGAGE", PaintCode::Engage, MotionCode::Engage, FeedClass::FinalRetract},
    {FeedClass::FinalRetract, "FIN_RETRACT", PaintCode::Retract, MotionCode::Retract, FeedClass::InitialEngage},
    {FeedClass::ZTranslation, "", PaintCode::Cut, MotionCode::ZTranslation, FeedClass::Cut},
};

// A linear search, with the row of None for a number cast from outside the enum; such a class is
// therefore painted, marked and reversed as a cut, and has an empty name.
const ClassRow &RowOf(FeedClass feedClass) {
  for (const ClassRow &row : kClasses) {
    if (row.feedClass == feedClass) return row;
  }
  return kClasses[0];
}

struct MotionFacts {
  FeedClass feedClass = FeedClass::None;
  std::string_view name = "UNKNOWN";
};

// Results that give only a class keep the name "UNKNOWN" from MotionFacts, as for Engage111 and
// ZTranslation. A code that is not listed gets that name and the class None.
MotionFacts FactsOf(MotionCode code) {
  using enum MotionCode;
  switch (code) {
    case Plunge: return {FeedClass::Plunge, "PLUNGE"};
    case Approach:
    case Approach104:
    case Approach105: return {FeedClass::Approach, "APPROACH"};
    case Engage: return {FeedClass::Engage, "ENGAGE"};
    case Depart: return {FeedClass::Depart, "DEPART"};
    case Transfer: return {FeedClass::Transfer, "TRANSFER"};
    case Cut: return {FeedClass::Cut, "CUT"};
    case CutTransition: return {FeedClass::Cut, "CUT_TRANSITION"};
    case VerticalEngage: return {FeedClass::Engage, "VERTICAL_ENGAGE"};
    case PathRampEngage: return {FeedClass::Engage, "PATHRAMP_ENGAGE"};
    case LinearRampEngage: return {FeedClass::Engage, "LINEARRAMP_ENGAGE"};
    case HelixRampEngage: return {FeedClass::Engage, "HELIXRAMP_ENGAGE"};
    case HExtensionEngage: return {FeedClass::Engage, "HEXTENSION_ENGAGE"};
    case Engage111: return {FeedClass::Engage};
    case HRadialEngage: return {FeedClass::Engage, "HRADIAL_ENGAGE"};
    case RampEngage: return {FeedClass::Engage, "RAMP_ENGAGE"};
    case RadialEngage: return {FeedClass::Engage, "RADIAL_ENGAGE"};
    case Retract: return {FeedClass::Retract, "RETRACT"};
    case Retract116: return {FeedClass::Retract, "RETRACT"};
    case HRadialRetract: return {FeedClass::Retract, "HRADIAL_RETRACT"};
    case Departure:
    case Departure119: return {FeedClass::Depart, "DEPARTURE"};
    // Has a name but no class, so the feed in force before such a marker goes on.
    case ZLevel: return {FeedClass::None, "ZLEVEL"};
    case ZTranslation: return {FeedClass::ZTranslation};
    default: return {};
  }
}

}  // namespace

PaintCode cls_PaintCodeOfFeedClass(FeedClass feedClass) { return RowOf(feedClass).paint; }
MotionCode cls_MotionCodeOfFeedClass(FeedClass feedClass) { return RowOf(feedClass).motion; }
std::string_view cls_FeedClassName(FeedClass feedClass) { return RowOf(feedClass).name; }
FeedClass cls_ReverseFeedClass(FeedClass feedClass) { return RowOf(feedClass).reversed; }

FeedClass cls_FeedClassOfPaintCode(PaintCode code) {
  for (const ClassRow &row : kClasses) {
    // The row of None has the paint code of a cut and comes first, so it must be skipped for Cut
    // to be found. Engage and Retract have to stay above InitialEngage and FinalRetract, which
    // share their paint codes, or those would be returned instead.
    if (row.paint == code && row.feedClass != FeedClass::None) return row.feedClass;
  }
  return FeedClass::Cut;
}

MotionCode cls_MotionCodeFromPassCode(std::int32_t passCode) {
  // The codes of entries are the markers' own; those of exits lie two below.
  constexpr std::int32_t kFirstEntry = 102, kFirstExit = 113, kLastExit = 117, kExitShift = 2;
  // Keeps numbers outside the table of entries and exits from being cast. Inside it, 112 stays
  // 112, while 113 becomes 115 and 117 becomes 119.
  if (passCode < kFirstEntry || passCode > kLastExit) return MotionCode::Cut;
  return static_cast<MotionCode>(passCode < kFirstExit ? passCode : passCode + kExitShift);
}

FeedClass cls_FeedClassOfMotion(MotionCode code) { return FactsOf(code).feedClass; }
std::string_view cls_MotionCodeName(MotionCode code) { return FactsOf(code).name; }

MotionCode cls_ReverseMotionCode(MotionCode code) {
  using enum MotionCode;
  // These codes are settled before the general rule by class because they have an exact
  // counterpart, so that reversing twice gives the first code again. By class alone, Plunge would
  // fall to the default and become a cut.
  switch (code) {
    case Plunge: return Retract116;  // remembers it
    case Retract116: return Plunge;
    case HRadialEngage: return HRadialRetract;
    case HRadialRetract: return HRadialEngage;
    case CutTransition: return CutTransition;
    default: break;
  }
  // Here only the class survives: HelixRampEngage becomes Retract, and reversing that gives
  // Engage, not the helix ramp. Codes of class None, ZLevel among them, and ZTranslation become
  // Cut.
  switch (cls_FeedClassOfMotion(code)) {
    case FeedClass::Engage: return Retract;
    case FeedClass::Retract: return Engage;
    case FeedClass::Approach: return Depart;
    case FeedClass::Depart: return Approach;
    case FeedClass::Transfer: return Transfer;
    default: return Cut;
  }
}

double cls_FeedOfClass(const ClsFeeds &feeds, FeedClass feedClass) {
  // InitialEngage, FinalRetract, ZTranslation and None have no field of their own and take the cut
  // feed. transferAtRapid plays no part, so Transfer gives the stored number even when transfers
  // are to run at rapid.
  switch (feedClass) {
    case FeedClass::Engage: return feeds.engage;
    case FeedClass::Transfer: return feeds.transfer;
    case FeedClass::Retract: return feeds.retract;
    case FeedClass::Approach: return feeds.approach;
    case FeedClass::Plunge: return feeds.plunge;
    case FeedClass::Depart: return feeds.depart;
    default: return feeds.cut;
  }
}
