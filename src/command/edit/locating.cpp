// Locate and Orient: the whole part moves to the world's origin, or turns over.
#include "CmdTargets/part/refusals.h"
#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/placement/placement.h"
#include "dialogs/setup/transform/TransformPages.h"

namespace {

class MapGeometryCmd : public InteractiveCommand {
 protected:
  // The frame becomes the world's.
  void MapTo(const CoordFrame &frame) {
    modifiedObjects = part.database.GetObjects(kAllObjects);
    movement = MapByFrame{FrameMapping::ToLocal, frame};
    Finish();
    part.UpdateAllViews(HintPlacementChanged);
  }

 private:
  virtual void Ask() = 0;

  void Begin() override {
    if (part.GetObjectCount() > 0) return Ask();
    Reported(Refuse(kNoPart));
    End();
  }
};

// The sheet moves the stock along, so only the ways back and forth do that here.
class LocateGeometryCmd : public MapGeometryCmd {
  void Ask() override {
    const auto setOrigin = [this](const Vec3 &point) {
      origin = point;
      MapTo({origin});
    };
    sheet = &OpenLocateAllGeometry({setOrigin, [this] { End(); }});
  }

  bool UndoChanges() override {
    MoveStock(origin, part);
    return MapGeometryCmd::UndoChanges();
  }
  bool RedoChanges() override {
    MoveStock(-origin, part);
    return MapGeometryCmd::RedoChanges();
  }

  Vec3 origin;
};

class OrientGeometryCmd : public MapGeometryCmd {
  void Ask() override {
    const std::optional<CoordFrame> frame = AskOrientation();
    if (frame) return MapTo(*frame);
    End();
  }
};

const Command kLocate =
    Declare<LocateGeometryCmd>({.id = 33259, .name = "Locate Geometry", .prompt = "Locate all Geometry in part"});
const Command kOrient =
    Declare<OrientGeometryCmd>({.id = 33040, .name = "Orient Geometry", .prompt = "Orient all Geometry in part"});

}  // namespace
