/*
 * Shows a line of text and, while a computation reports its progress, a bar beside it. The
 * constructor puts lambdas into the host table, and through them other code drives the widget:
 * start, then range, text and position, then end. Whether the bar is hidden is what tells running
 * from idle: SetMessage works only when idle, SetText only while running.
 */
#include "ui/bars/CProgressBar.h"

#include <QHBoxLayout>
#include <algorithm>

#include "cfiles/base/host/host.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"

namespace {

constexpr int kFirstMaximum = 5000, kMessageId = 57345, kBarId = 1;

}  // namespace

CProgressBar::CProgressBar() {
  message.setProperty(kControlIdProperty, kMessageId);
  message.setTextFormat(Qt::PlainText);
  message.setMinimumWidth(1);  // a long text must not widen the window
  bar.setProperty(kControlIdProperty, kBarId);
  bar.setTextVisible(false);
  bar.setFixedHeight(Em(1));
  auto *row = new QHBoxLayout(this);
  row->setContentsMargins(Em(0.3), 0, Em(0.5), 0);
  row->addWidget(&message);
  row->addWidget(&bar, 1);
  bar.hide();

  HostProgress &host = host_Table().progress;
  host.start = [this] { Start(); };
  host.end = [this] { End(); };
  host.setRange = [this](int lower, int upper, int newStep) {
    // An empty or reversed range is widened to one step: 5 to 5 becomes 5 to 6.
    bar.setRange(lower, std::max(upper, lower + 1));  // Qt would run to and fro in an empty range
    step = newStep;
  };
  host.setText = [this](std::string_view english) { SetText(tr(std::string(english).c_str())); };
  host.setPos = [this](int position) { SetPos(position); };
  // Added as long long, because the value plus a large step could overflow an int; SetPos then
  // clamps the sum to the range.
  host.stepIt = [this] { SetPos(static_cast<long long>(bar.value()) + step); };
}

// The lambdas hold this, so they must leave the table before the object is gone.
CProgressBar::~CProgressBar() { host_Table().progress = {}; }

void CProgressBar::SetMessage(const QString &text) {
  if (bar.isHidden()) message.setText(text);
}

void CProgressBar::Start() {
  bar.setRange(0, kFirstMaximum);
  bar.setValue(0);
  step = 1;
  bar.show();
  // Clears the old message. It must follow show(), as SetText does nothing while the bar is
  // hidden.
  SetText({});
}

void CProgressBar::End() {
  if (bar.isHidden()) return;
  bar.hide();
  message.setText(" ");
}

// At once: a reader of files lets no events through.
void CProgressBar::SetText(const QString &text) {
  if (bar.isHidden()) return;
  message.setText(text);
  // repaint() draws at once, so the layout must first take in the new text without waiting for the
  // event loop.
  layout()->activate();
  repaint();
}

void CProgressBar::SetPos(long long newPosition) {
  bar.setValue(static_cast<int>(std::clamp<long long>(newPosition, bar.minimum(), bar.maximum())));
}
