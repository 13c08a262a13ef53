/*
 * Stacks rows of controls in one vertical layout. A subclass makes its controls with MakeButton,
 * MakeHelpButton and WithId and passes them to AddRow and AddFillingRow from top to bottom. The
 * layout gives the controls their parent, so they need none before.
 */
#include "postgen/editor/CLayoutDialog.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QShortcut>

#include "classlib/Application.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/help.h"
#include "classlib/look/Look.h"

CLayoutEngine::CLayoutEngine(QWidget &window) : down(new QVBoxLayout(&window)) {
  down->setContentsMargins(QMargins() + Em(0.75));
  down->setSpacing(Em(0.5));
}

void CLayoutEngine::AddRow(std::initializer_list<QWidget *> widgets) {
  auto *across = new QHBoxLayout;
  down->addLayout(across);
  for (QWidget *widget : widgets) {
    if (widget) {
      across->addWidget(widget);
    } else {
      across->addStretch();
    }
  }
}

void CLayoutEngine::AddFillingRow(std::initializer_list<QWidget *> widgets) {
  AddRow(widgets);
  // Rows start with stretch 0, so the one just added, at index count() - 1, takes all spare
  // height.
  down->setStretch(down->count() - 1, 1);
}

// QDialog is the first base, so the window exists when the engine puts its layout on it. Without
// the cast, the engine's copy constructor would be a candidate too.
CLayoutDialog::CLayoutDialog(const QString &caption, QWidget *parent)
    : QDialog(parent), CLayoutEngine(static_cast<QWidget &>(*this)) {
  setWindowTitle(caption);
}

void CLayoutDialog::SetId(int id, QWidget &widget) { widget.setProperty(kControlIdProperty, id); }

QPushButton *CLayoutDialog::MakeButton(int id, const QString &text, const Action &action) {
  QPushButton *button = WithId(id, new QPushButton(text, this));
  // Otherwise Enter in a field of the dialog could press this button.
  button->setAutoDefault(false);
  connect(button, &QPushButton::clicked, action);
  return button;
}

QPushButton *CLayoutDialog::MakeHelpButton(int context) {
  const QString file = Application::Get().GetHelpFilePath();
  const Action show = [=] { ShowHelp(file, context); };
  QPushButton *button = MakeButton(kIdHelp, tr("Help"), show);
  new QShortcut(QKeySequence::HelpContents, this, show);
  // Hidden, not left out: a null in the caller's row would become a gap.
  if (!HasHelp(file, context)) button->hide();
  return button;
}
