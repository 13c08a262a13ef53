// The ways into a cut, out of it, and on to the next.
#pragma once

#include "dialogs/groups/Section.h"

// "Cut Transfer".
class CutTransfer : public Section {
 public:
  struct Ids {
    QString title = tr("Cut Transfer");
    Greying greying = Greying::FieldAndSpin;  // of the skim clearance
    bool checksRange = false;
  };
  static constexpr double kLongest = 1000000;  // where a page checks its lengths

  using Section::Section;

  LinkMode transfer = LinkMode::ClearancePlane;
  double skimClearance = 0;
  bool storedReversed = false;  // hole pocketing has the two codes the other way round; set before loading

  Group Describe(const Ids &ids);

 private:
  Ties<EntryExit> EntryExitTies() override;
  void UpdateControls() override;

  Greying greying = Greying::Nothing;
};

// The way down into material: one of three ramps or, where the page offers it, straight down.
class Ramp : public Section {
 public:
  using Section::Section;

  MaterialEntry kind = MaterialEntry::Vertical;
  double verticalApproach = 0, rampAngle = 0, rampHeight = 0, rampDistance = 0, helixRadius = 0;
  // Set before loading. Every other kind is then shown as the ramp along the path, and kept.
  bool rampsOnly = false;

  Group Describe(const QString &title, int pictureId);

 private:
  Ties<EntryExit> EntryExitTies() override;
  void UpdateControls() override;
  MaterialEntry Shown() const;
};

// A line or an arc at one end of a pass. One without a length is stored as none, and none is shown as such a line.
class LeadMotion : public Section {
 public:
  struct Fields {
    LeadKind EntryExit::*kind;
    double EntryExit::*length, EntryExit::*angle, EntryExit::*radius;
  };
  static constexpr Fields kEngage{&EntryExit::engageKind, &EntryExit::engageRampLength, &EntryExit::engageRampAngle,
                                  &EntryExit::engageArcRadius};
  static constexpr Fields kRetract{&EntryExit::retractKind, &EntryExit::retractRampLength, &EntryExit::retractRampAngle,
                                   &EntryExit::retractArcRadius};

  // The codes of the two options, and their pictures.
  struct Kinds {
    LeadKind linear, radial;
    int linearPicture, radialPicture;
    bool othersAreNone = false;  // else such a code shows no choice, and is kept
  };

  template <class Owner>
  LeadMotion(Owner &owner, const Fields &blockFields, const Kinds &offered)
      : Section(owner), motionKind(offered.linear), fields(blockFields), kinds(offered) {}

  LeadKind motionKind;
  double length = 0, angle = 0, radius = 0;
  // While this is there and says no, nothing is saved.
  std::function<bool()> saves;

  Group Describe(const QString &title);

 private:
  Ties<EntryExit> EntryExitTies() override;
  void UpdateControls() override;
  void Load(const EntryExit &block);
  void Save(EntryExit &block) const;

  Fields fields;
  Kinds kinds;
};

// The spins of a lead, which may go down to 0.
inline Arrows LeadLengthSpin(int id) { return {id, 0.1, EachWay(BelowZeroTo(0))}; }
inline Arrows LeadAngleSpin(int id) { return {id, 1, EachWay(BelowZeroTo(0))}; }
