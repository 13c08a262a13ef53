// Locate and Orient: the whole part moves to the world's origin, or turns over.
#include "CmdTargets/part/refusals.h"
#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/placement/placement.h"
#include "dialogs/setup/transform/TransformPages.h"

namespace {

// Moves the whole part so that a chosen frame becomes the world's, as one command that can be
// undone. A derived class asks for the frame and hands it to MapTo, which maps all objects into
// that frame and then has Follow carry the part's setup along. Undo and redo first let the base
// class restore the objects, then call Follow with the matching direction. The frame is therefore
// kept for as long as the command can be undone.
class MapGeometryCmd : public InteractiveCommand {
 protected:
  // The frame becomes the world's.
  void MapTo(const CoordFrame &chosen) {
    frame = chosen;
    modifiedObjects = part.database.GetObjects(kAllObjects);
    movement = MapByFrame{FrameMapping::ToLocal, frame};
    Finish();
    Follow(FrameMapping::ToLocal);
    part.UpdateAllViews(HintPlacementChanged);
  }

  CoordFrame frame;

 private:
  virtual void Ask() = 0;
  // What belongs to the part.
  virtual void Follow(FrameMapping direction) = 0;

  void Begin() override {
    // Ask may return while its sheet is still open; the command then goes on until MapTo or End is
    // called.
    if (part.GetObjectCount() > 0) return Ask();
    Reported(Refuse(kNoPart));
    End();
  }
  bool MovesGround() const override { return true; }

  bool UndoChanges() override {
    // If the base class fails, the setup must stay put as well, or it would part from the
    // geometry.
    if (!InteractiveCommand::UndoChanges()) return false;
    Follow(FrameMapping::ToWorld);
    return true;
  }
  bool RedoChanges() override {
    if (!InteractiveCommand::RedoChanges()) return false;
    Follow(FrameMapping::ToLocal);
    return true;
  }
};

class LocateGeometryCmd : public MapGeometryCmd {
  void Ask() override {
    sheet = &OpenLocateAllGeometry({[this](const Vec3 &origin) { MapTo({origin}); }, [this] { End(); }});
  }
  void Follow(FrameMapping direction) override {
    // With the origin at {10,0,0} the setup moves by -10 in X, and by +10 when undone.
    part.setup.MoveAlong(direction == FrameMapping::ToLocal ? -frame.origin : frame.origin);
  }
};

class OrientGeometryCmd : public MapGeometryCmd {
  void Ask() override {
    const std::optional<CoordFrame> chosen = AskOrientation();
    if (chosen) return MapTo(*chosen);
    End();
  }
  void Follow(FrameMapping direction) override { part.setup.TurnAlong(direction, frame); }
};

const Command kLocate =
    Declare<LocateGeometryCmd>({.id = 33259, .name = "Locate Geometry", .prompt = "Locate all Geometry in part"});
const Command kOrient =
    Declare<OrientGeometryCmd>({.id = 33040, .name = "Orient Geometry", .prompt = "Orient all Geometry in part"});

}  // namespace
