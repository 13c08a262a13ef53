/*
 * Ties a horizontal slider to a whole-number member. Moving it writes the member through
 * site.Clicked, while ShowChoice sets the position from the member with signals blocked, so that
 * showing doesn't count as a click. With marks, Create returns a wrapper that holds the slider and
 * its words, but Input still gives the slider itself.
 */
#include "classlib/controls/TrackBar.h"

#include <QBoxLayout>
#include <QSlider>

#include "classlib/controls/widgets.h"
#include "classlib/look/Look.h"

TrackBar &TrackBar::Marks(QStringList words) {
  marks = std::move(words);
  return *this;
}

QWidget *TrackBar::Create(ControlSite &site) {
  widget = new QSlider(Qt::Horizontal);
  widget->setRange(low, high);
  widget->setPageStep(1);
  widget->setMinimumWidth(Em(12));
  site.Register(id, *widget, member.Address());
  QObject::connect(widget, &QSlider::valueChanged,
                   [this, &site](int position) { site.Clicked([&] { member.Set(position); }, followUp); });
  if (marks.isEmpty()) return widget;

  auto *whole = new QWidget;
  whole->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  auto *down = new QVBoxLayout(whole);
  auto *across = new QHBoxLayout;
  down->setContentsMargins({});
  down->setSpacing(0);
  down->addWidget(widget);
  down->addLayout(across);
  for (const QString &word : marks) {
    auto *label = new FollowingLabel(word);
    label->Follow(*widget);
    // Stretches go only between labels, so the first and last word sit at the ends.
    if (across->count() > 0) across->addStretch();
    across->addWidget(label);
  }
  return whole;
}

void TrackBar::ShowChoice() {
  const QSignalBlocker quiet(widget);
  // QSlider clamps a value outside its range; the member itself keeps it.
  widget->setValue(member.Get());
}

QWidget *TrackBar::Input() const { return widget; }
