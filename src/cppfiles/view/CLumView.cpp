/*
 * Shows the document as a picture that is rendered again only when needed. Invalidate marks the
 * scene stale and asks for a paint; paintEvent then has RenderScene draw the scene and copy it to
 * the screen picture, and ComposePicture add highlights and mouse feedback on a further copy.
 * During motion a slow scene is drawn roughly, and a timer asks for the fine picture afterwards.
 */
#include "cppfiles/view/CLumView.h"

#include <QPaintEvent>
#include <QPainter>
#include <QScopedValueRollback>

#include "MWorksInterface/KitWindow.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/view/input/ViewInput.h"
#include "cppfiles/view/scene/Scene.h"

namespace {

constexpr int kRestMilliseconds = 150;
// A scene whose fine picture takes longer, which means fewer than 20 frames a second, is drawn
// roughly during motion.
constexpr double kSlowFrameMilliseconds = 50;
constexpr double kEmptyRadius = 10, kHighlightWidth = 2, kLightMarkerSize = 20;

// Set by the constructor and cleared by the destructor. Get dereferences it without a test, so
// code that can run earlier asks Exists first.
CLumView *theView = nullptr;

BoundingBox ToolpathBox(const MopRecord *op) {
  BoundingBox box;
  return op && op->toolpath && cls_GetBoundingBox(*op->toolpath, box) == Status::Ok ? box : BoundingBox{};
}

}  // namespace

CLumView::CLumView(CLumDoc &document, CMainFrame &frame)
    : PartView(document),
      doc(document),
      scene(std::make_unique<Scene>(document)),
      input(std::make_unique<ViewInput>(*this, document, frame)) {
  theView = this;
  setAttribute(Qt::WA_OpaquePaintEvent);
  // Without this Qt reports mouse moves only while a button is down.
  setMouseTracking(true);
  setFocusPolicy(Qt::ClickFocus);
  setContextMenuPolicy(Qt::PreventContextMenu);
  rest.setSingleShot(true);
  rest.setInterval(kRestMilliseconds);
  // Runs 150 ms after the last frame of a motion and repaints only if that frame was rough.
  rest.callOnTimeout([this] {
    // Between the pictures of a run a finer one would only take its time.
    if (doc.simulation.GetStepper() && appsup_IsBusy()) return rest.start();
    moving = false;
    if (sceneRough) Invalidate();
  });
  FillHostTable();
  LiControlSet(LiControl::DrawingState, static_cast<int>(KitDrawingState::Application));
  KitWindow_Register(this);
  static_cast<void>(KitWindow_Select(this));
  frame.setCentralWidget(this);
  // The window may still change size, so keepFitted stays true and resizeEvent fits again until
  // the first paint.
  FitCamera();
}

CLumView::~CLumView() {
  KitWindow_Unregister(this);
  host_Table().display = {};
  theView = nullptr;
}

bool CLumView::Exists() { return theView; }

CLumView &CLumView::Get() { return *theView; }

// The camera.

void CLumView::MoveCamera(const std::function<void(CViewport &)> &move) {
  // keepFitted must go off, or a resize before the first paint would undo the move. NoteMotion
  // lets the coming frame be rough.
  move(camera);
  keepFitted = false;
  NoteMotion();
  Invalidate();
}

// What is hidden counts only when nothing else is there.
void CLumView::ComputeSceneSphere() {
  const BoundingBox stock = scene_StockBox(doc), toolpath = ToolpathBox(doc.GetCurrentOperation());
  BoundingBox box = doc.GetGeometryBoundingBox();
  if (!doc.settings.hideStock) box = bbox_Union(box, stock);
  if (!doc.settings.hideToolpath) box = bbox_Union(box, toolpath);
  // With no geometry, a hidden stock and no toolpath, the view still fits the stock.
  if (!bbox_IsValid(box)) box = bbox_IsValid(toolpath) ? toolpath : stock;
  ModelSphere sphere{{}, kEmptyRadius};
  // Half the diagonal: a box of 60 by 80 by 0 gives 100 / 2 = 50.
  if (bbox_IsValid(box)) sphere = {bbox_Centre(box), Length(bbox_Size(box)) / 2};
  camera.ResetModelSphere();
  camera.SetModelSphere(sphere);
  tri_SetModelSize(sphere.radius);
}

void CLumView::FitCamera() {
  ComputeSceneSphere();
  camera.FitModel();
  Invalidate();
}

void CLumView::Fit() {
  CancelViewCommand();
  FitCamera();
}

void CLumView::ApplyStandardView(StandardView kind) {
  camera.ResetView(kind);
  Fit();
}

void CLumView::SetViewFromLookAt(const LookAt &lookAt) {
  camera.SetFromLookAt(lookAt);
  Fit();
}

void CLumView::CancelViewCommand() { input->CancelViewCommand(); }

// Painting.

void CLumView::Invalidate() {
  sceneStale = true;
  update();
}

void CLumView::PaintNow() {
  sceneStale = true;
  repaint();
}

void CLumView::NoteMotion() {
  moving = true;
  // The timer is only stopped here; RenderScene starts it after drawing, so a slow frame does not
  // use up the waiting time.
  rest.stop();
}

void CLumView::RenderScene(Fineness fineness) {
  const qreal scale = devicePixelRatio();
  // At a scale of 1.5 a view of 800 by 600 needs 1200 by 900 pixels. A collapsed view still gets
  // one pixel, because a QImage of size zero is null.
  const QSize pixels = (QSize(camera.GetWidth(), camera.GetHeight()) * scale).expandedTo({1, 1});
  const bool fits = scenePicture.size() == pixels && scenePicture.devicePixelRatio() == scale;
  if (fits && !sceneStale && !(sceneRough && fineness == Fineness::Finest)) return;
  if (!fits) scenePicture = QImage(pixels, QImage::Format_RGB32);
  // QImage reports failed allocation by being null. The throw comes before sceneStale is cleared,
  // so the scene stays due.
  if (scenePicture.isNull()) throw std::bad_alloc();
  scenePicture.setDevicePixelRatio(scale);
  sceneStale = false;
  sceneRough = fineness == Fineness::AsFits && moving && scene->FineMilliseconds() > kSlowFrameMilliseconds;
  scene->Render(camera, toolMarker, sceneRough ? FrameQuality::Quick : FrameQuality::Fine, scenePicture);
  screen.CopyFrom(scenePicture);
  if (moving) rest.start();
}

const QImage &CLumView::ComposePicture() {
  shown.CopyFrom(screen.Image());
  // Makes Front return the shown picture, so what is drawn below stays off the screen picture and
  // is gone at the next composition. The flag is reset even after an exception.
  const QScopedValueRollback onShown(composing, true);
  for (const auto &piece : toolpathHighlight.GetPieces())
    DrawFrontPolyline(piece, {doc.settings.selectionColor, kHighlightWidth});
  if (lightMarker) {
    const auto [centre, radius] = camera.GetModelSphere();
    const Vec3 light = centre + ToWorld(camera.GetFrame().axes, scene_TowardsLight(doc.settings)) * radius;
    DrawFrontPoint(light, {ColorIndexToColorRef(DisplayColor::Yellow), kLightMarkerSize});
  }
  input->DrawFeedback();
  return shown.Image();
}

QImage CLumView::GetShownPicture() {
  RenderScene(Fineness::Finest);
  return ComposePicture().copy();
}

QImage CLumView::GetScenePicture() {
  RenderScene(Fineness::Finest);
  return scenePicture.copy();
}

void CLumView::paintEvent(QPaintEvent *) {
  // The first paint ends the time of automatic fitting; later resizes keep the user's view.
  keepFitted = false;
  showingDue = false;
  // Without memory for a picture the part can still be saved.
  const Status status = status_Guard([this] {
    RenderScene(Fineness::AsFits);
    QPainter(this).drawImage(0, 0, ComposePicture());
    return Status::Ok;
  });
  // RenderScene clears the flag before it draws, so a failure has to set it again for the next
  // paint to retry.
  sceneStale = sceneStale || status != Status::Ok;
}

void CLumView::resizeEvent(QResizeEvent *) {
  // The camera needs the new size first, since FitCamera fits to it.
  camera.Resize(width(), height());
  KitWindow_Resize(width(), height());
  if (keepFitted) return FitCamera();
  NoteMotion();
  Invalidate();
}

// The input sees each event first; what it does not take goes to QWidget, which calls the paint
// and resize handlers.
bool CLumView::event(QEvent *event) { return (input && input->Take(*event)) || QWidget::event(event); }
