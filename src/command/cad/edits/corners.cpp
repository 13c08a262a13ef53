// Fillets and chamfers: two curves are joined by a new element, and end where it begins.
#include "command/cad/CurveEditCommand.h"

namespace {

// Asks for a size and two curves, then leaves the geometry to the derived class: Join for two
// different curves, ChangeCorner for one that was picked twice.
class CornerCommand : public CurveEditCommand {
 protected:
  // A curve that is clicked when the value is asked is the first one.
  void SetCornerSteps(const UserText &prompt, const char *label, double &size) {
    CommandInputStep value = ValueStep(prompt, label, size, Sign::Dropped),
                     first = CurveStep({62366, "Pick first curve"});
    value.pickMode = PickMode::Single;
    value.typeMask = kKindCurve;
    // Skipped when the click at the value step has already filled picks; the next click then gives
    // the second curve.
    first.isNeeded = [this] { return picks.empty(); };
    SetSteps({value, first, CurveStep({62367, "Pick second curve"})});
  }

 private:
  virtual Status Join(const PickedCurve &a, const PickedCurve &b, Owned<Trace> &joint) const = 0;
  // For one curve that was picked on both sides of its corner.
  virtual Status ChangeCorner(const PickedCurve &, const Vec3 &, Owned<Trace> &) const { return Status::BadArgument; }

  Status Edit() override {
    Owned<Trace> joint, before, after;
    // One object can't be trimmed and replaced as two, so both picks go to ChangeCorner. What
    // comes back in joint is then the whole changed curve, not just the new element.
    if (picks[0].object == picks[1].object) {
      QX_TRY(ChangeCorner(Picked(0), picks[1].point, joint));
      return Replace(0, Only(std::move(joint)));
    }
    QX_TRY(Join(Picked(0), Picked(1), joint));
    // The joint has to exist by now, because both curves are cut back to it. Both remainders are
    // made before the first Replace, so a failure up to here changes neither curve.
    QX_TRY(CADTrace_TrimToJoin(Picked(0).curve, Picked(1).curve, *joint, before, after));
    QX_TRY(Replace(0, Only(std::move(before))));
    QX_TRY(Replace(1, Only(std::move(after))));
    // Comes last because it gives the joint away.
    AddCurve(std::move(joint));
    return Status::Ok;
  }
};

class ER_FilletCmd : public CornerCommand {
  void Begin() override { SetCornerSteps({62404, "Enter fillet radius"}, " [R=", radius); }
  Status Join(const PickedCurve &a, const PickedCurve &b, Owned<Trace> &arc) const override {
    return CADTrace_Fillet(a, b, radius, arc);
  }
  // The curve's own pick and the second one together tell which corner is meant.
  Status ChangeCorner(const PickedCurve &curve, const Vec3 &secondPick, Owned<Trace> &rounded) const override {
    return CADTrace_FilletCorner(curve, secondPick, radius, rounded);
  }
  // A reference, so a radius entered at the step goes straight into the remembered value. It
  // begins at 2.0 in a metric part and at 0.5 otherwise.
  double &radius = Remembered<ER_FilletCmd>(part.IsMetric() ? 2.0 : 0.5);
};

// Has no ChangeCorner of its own, so picking the same curve twice ends in BadArgument.
class ER_ChamferCmd : public CornerCommand {
  void Begin() override { SetCornerSteps({62529, "Enter chamfer length"}, " [C=", length); }
  Status Join(const PickedCurve &a, const PickedCurve &b, Owned<Trace> &line) const override {
    return CADTrace_Chamfer(a, b, length, line);
  }
  double &length = Remembered<ER_ChamferCmd>(part.IsMetric() ? 2.0 : 0.5);
};

const Command kCommands[] = {
    Declare<ER_FilletCmd>(
        {.id = 33116, .name = "Fillet Curves", .prompt = "Join two curves by an arc that touches both"}),
    Declare<ER_ChamferCmd>({.id = 33118, .name = "Chamfer Curves", .prompt = "Join two lines by a third"})};

}  // namespace
