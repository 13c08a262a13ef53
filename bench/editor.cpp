// The toolpath editor's pane with a million records.
#include <benchmark/benchmark.h>

#include <QScrollBar>

#include "CmdTargets/part/SamplePart.h"
#include "cppfiles/view/ViewRig.h"
#include "ui/editor/CToolPathEditorDlg.h"
#include "ui/editor/MotionList.h"

namespace {

struct OpenEditor : ViewRig {
  OpenEditor() {
    std::vector<Vec3> points;
    // Rows of 1,000 points, 0.1 apart, with z going through seven heights: point 1234 is at (23.4,
    // 0.1, 0.02).
    for (int i = 0; i < 1000000; ++i) points.push_back({i % 1000 * 0.1, i / 1000 * 0.1, i % 7 * 0.01});
    op = &doc.AddOperation(CutThrough("Finish", AddTool("ball:6", doc), points));
    doc.settings.hideToolpath = true;
    frame.editorBar.show();
    frame.resize(1280, 1000);
    // Lets the showing and resizing take effect before anything is timed.
    QCoreApplication::processEvents();
  }

  // Members are made before the constructor's body runs, so the pane already exists when the
  // operation is added.
  CToolPathEditorDlg pane{doc, frame};
  MopRecord *op;
};

void Loading(benchmark::State &state) {
  OpenEditor rig;
  for (auto _ : state) {
    // Going to no operation first makes each pass a real change, so the list is loaded anew.
    rig.doc.SetCurrentOperation(nullptr);
    rig.doc.SetCurrentOperation(rig.op);
    // repaint() paints at once, where update() would leave it to the event loop, outside the
    // timing.
    rig.pane.repaint();
  }
  state.counters["rows"] = rig.pane.editor.GetListing().GetRowCount();
}

void TurningAPage(benchmark::State &state) {
  OpenEditor rig;
  rig.doc.SetCurrentOperation(rig.op);
  QTableView &list = *rig.pane.findChild<QTableView *>();
  // Starts deep in the list but leaves rows below, since the bar stops at its maximum and no page
  // would turn there.
  list.verticalScrollBar()->setValue(900000);
  for (auto _ : state) {
    list.verticalScrollBar()->triggerAction(QAbstractSlider::SliderPageStepAdd);
    list.viewport()->repaint();
  }
  state.counters["page"] = list.verticalScrollBar()->pageStep();
}

}  // namespace

BENCHMARK(Loading)->Unit(benchmark::kMillisecond);
BENCHMARK(TurningAPage)->Unit(benchmark::kMillisecond);
