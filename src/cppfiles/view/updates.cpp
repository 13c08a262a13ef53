// CLumView: what it does for the document's hints.
#include "cfiles/base/host/appsup.h"
#include "cppfiles/document/ImageSnapshot.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/view/CLumView.h"
#include "cppfiles/view/input/ViewInput.h"
#include "cppfiles/view/scene/Scene.h"

namespace {

double HeightOf(const GridElevation &elevation, const PartModel &part) {
  using Source = GridElevation::Source;
  using Level = GridElevation::Level;
  if (elevation.source == Source::Value) return elevation.value;
  const BoundingBox box = elevation.source == Source::Stock ? scene_StockBox(part) : part.GetGeometryBoundingBox();
  if (!bbox_IsValid(box)) return 0;
  return elevation.level == Level::Top ? box.max.z : elevation.level == Level::Bottom ? box.min.z : bbox_Centre(box).z;
}

void SetSpacing(const GridSpacing &wanted, ConstructionGrid &grid) {
  grid.spacing = wanted.spacing;
  grid.extentX = wanted.extentX;
  grid.extentY = wanted.extentY;
}

void AcceptGrid(PartModel &part) {
  const ConstructionGrid &grid = part.planeMan.savedGrid = part.planeMan.grid;
  part.settings.gridSpacing[part.GetUnitMode()] = grid.spacing;
  part.settings.gridExtentsX[part.GetUnitMode()] = grid.extentX;
  part.settings.gridExtentsY[part.GetUnitMode()] = grid.extentY;
}

// Applies an update that only changes a value of the part; false for any other.
bool ApplyToPart(const Update &update, PartModel &part) {
  ConstructionGrid &grid = part.planeMan.grid;
  switch (update.hint) {
    case HintBackgroundColor: part.settings.backgroundColor = update.Object(HintBackgroundColor); break;
    case HintGridAccepted: AcceptGrid(part); break;
    case HintGridCancelled: grid = part.planeMan.savedGrid; break;
    case HintGridSpacing: SetSpacing(update.Object(HintGridSpacing), grid); break;
    case HintGridElevation: grid.frame.origin.z = HeightOf(update.Object(HintGridElevation), part); break;
    case HintGridCentre: grid.frame.origin = update.Object(HintGridCentre); break;
    case HintPreviewRotation:
      if (const MopRotateParams *rotation = update.Object(HintPreviewRotation))
        part.csysMan.GetMcs().frame = mop_TurnedTable(part.machine, *rotation);
      break;
    default: return false;
  }
  return true;
}

// False if nothing was selected before and nothing is now. A click into the void is not worth a picture.
bool ChangesSelection(const ChangeTriple &change) {
  return !change.removed.empty() || !change.added.empty() || !change.kept.empty();
}

}  // namespace

void CLumView::OnUpdate(const Update &update) {
  if (update.sender == this) return;
  if (ApplyToPart(update, doc)) return Invalidate();
  switch (update.hint) {
    case HintCaptureView: return Capture(*update.Object(HintCaptureView));
    case HintKeyDown: return input->OnKeyDown(update.Object(HintKeyDown).code);
    case HintWheel: return input->ZoomAtCursor(update.Object(HintWheel));
    case HintKeyUp:
    case HintToolListChanged:
    case HintClearanceChanged:
    case HintFeedsChanged:
    case HintTitleChanged:
    case HintProgramWritten:
    case HintSimulationState:  // what changes the picture says so too
    case HintToolpathEditor: return;
    case HintSimulationRepaint: NoteMotion(); return PaintNow();

    case HintSurfaceSelection:
      if (!ChangesSelection(update.Object(HintSurfaceSelection))) return;
      break;
    case HintCurveSelection:
      if (!ChangesSelection(update.Object(HintCurveSelection))) return;
      break;
    case HintNewPart: RestoreViewport(update.Object(HintNewPart)); [[fallthrough]];
    case HintCurvesImported: doc.settings.hideRegions = false; break;  // what has just come is to be seen
    case HintPlacementChanged: FitCamera(); break;
    case HintStockChanged: FollowWithStock(); [[fallthrough]];
    case HintStockVisibility: ComputeSceneSphere(); break;
    case HintOperationSelection:
    case HintOperationChanged:
    case HintOperationsRemoved:
    case HintOperationMoved: FollowWithStock(); break;

    case HintToolMarker: toolMarker = update.Object(HintToolMarker); break;
    case HintToolMarkerOff: toolMarker.reset(); break;
    case HintToolpathEditBegins: toolpathHighlight.Clear(); break;
    case HintPartClosing:
    case HintOperationClosing: scene->ShowOnlyLevel(nullptr, 0); [[fallthrough]];
    case HintErasePreview:
      toolMarker.reset();
      toolpathHighlight.Clear();
      break;
    case HintShowZLevel: {
      const std::optional<int> level = update.Object(HintShowZLevel);
      scene->ShowOnlyLevel(level ? doc.GetCurrentOperation() : nullptr, level.value_or(0));
      break;
    }
    default: break;
  }
  Invalidate();
}

void CLumView::RestoreViewport(const StoredCamera &stored) {
  InputFile file(stored.bytes);
  const bool hasSize = camera.HasSize();
  const int oldWidth = camera.GetWidth(), oldHeight = camera.GetHeight();
  if (camera.Read(file) != Status::Ok) return FitCamera();
  keepFitted = false;
  if (hasSize) camera.Resize(oldWidth, oldHeight);
  ComputeSceneSphere();
}

// Shows the stock after the current operation or, without one, after the last run. Don't call this with every repaint:
// what a simulation or Rewind has left must stay visible.
void CLumView::FollowWithStock() {
  if (doc.stockMode.IsOn() && !doc.settings.hideStock && !appsup_IsBusy()) doc.simulation.RestoreOperationStock();
}

void CLumView::Capture(ViewSnapshot &snapshot) {
  OutputFile stored, jpeg;
  if (camera.Write(stored) == Status::Ok) snapshot.camera.bytes = stored.Bytes();
  // A part is also saved when there is no memory for its picture.
  static_cast<void>(status_Guard([&] {
    const QImage picture = GetScenePicture();
    CImageSnapshot image;
    if (!image.Resize(picture.width(), picture.height(), PixelFormat::Rgb)) return Status::OutOfMemory;
    // Not by QImage, which shares the work among threads and waits for ever when none can start.
    for (int y = 0; y < picture.height(); ++y) {
      const auto *pixel = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
      auto byte = image.Row(y).begin();
      for (int x = 0; x < picture.width(); ++x, ++pixel) {
        for (const int part : {qRed(*pixel), qGreen(*pixel), qBlue(*pixel)}) *byte++ = part;
      }
    }
    if (image.SaveToFile(jpeg, ImageType::Jpeg)) snapshot.jpeg = jpeg.Bytes();
    return Status::Ok;
  }));
}
