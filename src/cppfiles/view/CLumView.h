// CLumView: the 3D view, in the middle of the main frame.
//
// It keeps two pictures. The scene (scene/) is what the document shows; OpenGL (gl/) draws it when it is out of date.
// The screen (front/) is a copy with the temporary drawing on it, which the next repaint wipes away. Rubber bands go on
// top of that each time it is shown. input/ has mouse, keys and snaps, commands/ the View menu.
//
// Every figure in pixels means logical ones. Hit tests need only the camera: objects/HitTests.h.
#pragma once

#include <QTimer>
#include <QWidget>
#include <memory>
#include <span>

#include "CmdTargets/part/PartView.h"
#include "cfiles/base/host/display.h"
#include "cppfiles/view/front/ScreenPicture.h"
#include "cppfiles/view/front/drawables.h"
#include "objects/Viewport.h"

class CLumDoc;
class CMainFrame;
class Scene;
class ViewInput;

class CLumView : public QWidget, private PartView {
 public:
  // Becomes the frame's central widget, and fills the display entries of the host table.
  CLumView(CLumDoc &document, CMainFrame &frame);
  ~CLumView() override;
  // There must be one; the frame makes its menus before that.
  static bool Exists();
  static CLumView &Get();

  // The camera.

  const CViewport &GetCamera() const { return camera; }
  WindowPoint WindowToViewPoint(const Vec3 &point) const { return camera.PixelOf(point); }
  // Changes it, and repaints; quickly first when the scene is large.
  void MoveCamera(const std::function<void(CViewport &)> &move);
  // These end a view mode, and fit what is shown into the window.
  void Fit();
  void ApplyStandardView(StandardView kind);
  void SetViewFromLookAt(const LookAt &lookAt);
  // Finds the sphere around part, stock and toolpath, to which the view is fitted and about which it turns.
  void ComputeSceneSphere();

  // View modes, mouse and keys.

  ViewInput &GetInput() { return *input; }
  void CancelViewCommand();

  // Repainting.

  // When the program is next idle, or at once.
  void Invalidate();
  void PaintNow();
  // Only has the mouse handler asked for its rubber band again.
  void RefreshFeedback() { update(); }
  // In device pixels, and at their finest: all that the user sees, and the scene alone.
  QImage GetShownPicture();
  QImage GetScenePicture();

  // Temporary drawing. kCurrentColor is that of the last DrawObjectInColor, and 0 is red.

  static constexpr DisplayColor kCurrentColor{-1};
  RgbColor ColorIndexToColorRef(DisplayColor color) const;
  void DrawTempPoint(DisplayColor color, const Vec3 &point);
  void DrawTempLine(DisplayColor color, int width, const Vec3 &a, const Vec3 &b);
  void DrawTempPolyline(DisplayColor color, int width, std::span<const Vec3> points);
  void DrawTempArc3Points(DisplayColor color, int width, const Vec3 &start, const Vec3 &interior, const Vec3 &end);
  void DrawTempCircle3Points(DisplayColor color, int width, const Vec3 &a, const Vec3 &b, const Vec3 &c);
  // The marks of a curve that the settings ask for: start point and direction. EraseObject repaints.
  void DrawObjectHighlighted(RgbColor color, const Trace &curve);
  void DrawObjectInverse(const Trace &curve);
  void DrawObjectInColor(const Trace &curve);
  void EraseObject() { Invalidate(); }

  // Between these two, display_DrawPolyline (one point is a marker) and display_DrawLine flip the pixels that they
  // meet, so that a figure drawn twice is gone. The colour is white until display_SetColorRgb gives another.
  void BeginFrontXor();
  void EndFrontXor();

  // For the toolpath editor, its pickers and the lighting dialog. Who changes one calls Invalidate, or sends its hint.
  ToolpathHighlight toolpathHighlight;
  ToolMarker toolMarker;
  bool lightMarker = false;

 private:
  enum class Fineness { AsFits, Finest };

  void FillHostTable();
  void RestoreViewport(const StoredCamera &stored);
  void FitCamera();
  void FollowWithStock();
  void Capture(ViewSnapshot &snapshot);

  void NoteMotion();
  void RenderScene(Fineness fineness);
  const QImage &ComposePicture();
  ScreenPicture &Front() { return composing ? shown : screen; }
  void NoteFrontChanged();
  void DrawFrontPolyline(std::span<const Vec3> points, const Pen &pen);
  void DrawFrontPoint(const Vec3 &point, const Pen &pen);

  void OnUpdate(const Update &update) override;
  bool event(QEvent *event) override;
  void paintEvent(QPaintEvent *event) override;
  void resizeEvent(QResizeEvent *event) override;

  CLumDoc &doc;
  CViewport camera;
  std::unique_ptr<Scene> scene;
  std::unique_ptr<ViewInput> input;

  QImage scenePicture;
  ScreenPicture screen, shown;
  bool sceneStale = true, sceneRough = false, showingDue = false, composing = false;
  bool moving = false;  // the camera or a simulation, until `rest` has run out
  QTimer rest;
  bool keepFitted = true;  // while the window finds its first size
  RgbColor currentColor{255, 255, 255};
  Pen frontPen;
};
