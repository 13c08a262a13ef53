/*
 * Turns the columns, groups and rows of a Dialog into nested Qt layouts on a page. LayOut gives a
 * column its own vertical layout, LayOutColumn puts its groups into bands, and GroupLayout builds
 * the card of one group from its rows while it is constructed. Only when a column is complete can
 * LineUpFields even out the label widths. Qt's parent tree owns the widgets and layouts;
 * GroupLayout only points to them, so copies are cheap and may go.
 */
#include "classlib/layout.h"

#include <QAbstractButton>
#include <QGridLayout>
#include <algorithm>

#include "classlib/Look.h"
#include "classlib/widgets.h"

namespace {

int Gap() { return Em(0.5); }

bool IsButton(const QWidget *widget) { return qobject_cast<const QAbstractButton *>(widget); }

class GroupLayout {
 public:
  GroupLayout(const Group &group, ControlSite &controlSite, QWidget &page)
      : site(controlSite), card(new GroupCard(group.title, page)), grid(new QGridLayout) {
    grid->setHorizontalSpacing(Em(0.75));
    grid->setVerticalSpacing(Em(0.25));
    card->Body().addLayout(grid);
    for (const Row &row : group.rows) AddRow(row);
    // The column past the last one used is empty and takes the spare width, so the columns before
    // it stay together.
    grid->setColumnStretch(grid->columnCount(), 1);
    card->Body().addStretch(0);
    for (const Cell &picture : group.pictures) card->AddAside(*picture.control->Create(site));
  }

  QWidget &Card() const { return *card; }
  // Of the widest text that stands before a field.
  int LeadWidth() const { return leadWidth; }
  void SetLeadWidth(int width) const {
    if (leadWidth > 0) grid->setColumnMinimumWidth(0, width);
  }

 private:
  void AddRow(const Row &row) {
    std::vector<QWidget *> widgets;
    for (const Cell &cell : row) {
      widgets.push_back(cell.control->Create(site));
      widgets.back()->setParent(card);
      Introduce(*widgets.back(), cell.control->Input());
    }
    // A label with a field goes into the grid's columns; a lone widget, or a row of check boxes
    // only, runs across them.
    const bool hasFields = widgets.size() > 1 && !std::ranges::all_of(widgets, IsButton);
    hasFields ? PlaceInColumns(widgets) : PlaceAcross(widgets);
    ++rowCount;
  }

  void PlaceInColumns(const std::vector<QWidget *> &widgets) {
    for (int column = 0; QWidget * widget : widgets) grid->addWidget(widget, rowCount, column++);
    leadWidth = std::max(leadWidth, widgets.front()->sizeHint().width());
  }

  void PlaceAcross(const std::vector<QWidget *> &widgets) {
    constexpr int kToTheEnd = -1;
    auto *across = new QHBoxLayout;
    for (QWidget *widget : widgets) across->addWidget(widget);
    if (widgets.size() > 1) across->addStretch();
    across->setSpacing(Em(1));
    grid->addLayout(across, rowCount, 0, 1, kToTheEnd);
  }

  // Ties an input to the label before it; without one, a screen reader is given the text of the button before it.
  void Introduce(QWidget &widget, QWidget *input) {
    if (auto *label = dynamic_cast<FollowingLabel *>(&widget)) waitingLabel = label;
    if (!input) return;
    card->Watch(*input);
    // A label may wait over several cells or rows for an input. Exchanging it with null keeps it
    // from following a second one.
    if (waitingLabel) {
      std::exchange(waitingLabel, nullptr)->Follow(*input);
    } else if (input != &widget && lastInput) {
      input->setAccessibleName(lastInput->property("text").toString());
    }
    lastInput = input;
  }

  ControlSite &site;
  GroupCard *card;
  QGridLayout *grid;
  int rowCount = 0, leadWidth = 0;
  FollowingLabel *waitingLabel = nullptr;
  QWidget *lastInput = nullptr;
};

bool HasNeighbour(const Column &column, std::size_t index) {
  return column[index].besidePrevious || (index + 1 < column.size() && column[index + 1].besidePrevious);
}

// With lead widths of 60 and 90, both groups get a first column of at least 90; a group without
// columns reports 0 and is left alone.
void LineUpFields(const std::vector<GroupLayout> &groups) {
  int widest = 0;
  for (const GroupLayout &group : groups) widest = std::max(widest, group.LeadWidth());
  for (const GroupLayout &group : groups) group.SetLeadWidth(widest);
}

void LayOutColumn(const Column &column, ControlSite &site, QWidget &page, QVBoxLayout &down) {
  std::vector<GroupLayout> fullWidth;
  QHBoxLayout *band = nullptr;
  for (std::size_t i = 0; i < column.size(); ++i) {
    const Group &group = column[i];
    if (!band || !group.besidePrevious) down.addLayout(band = new QHBoxLayout);
    // Works only once the band is in `down`, so it has to follow addLayout.
    if (!group.pictures.empty()) down.setStretchFactor(band, 1);
    const GroupLayout made(group, site, page);
    band->addWidget(&made.Card());
    // Only groups with a band to themselves are lined up.
    if (!HasNeighbour(column, i)) fullWidth.push_back(made);
  }
  down.addStretch(0);
  LineUpFields(fullWidth);
}

}  // namespace

void LayOut(const Dialog &dialog, ControlSite &site, QWidget &page) {
  auto *across = new QHBoxLayout(&page);
  across->setContentsMargins(0, Gap(), 0, 0);
  across->setSpacing(Gap());
  for (const Column &column : dialog.columns) {
    auto *down = new QVBoxLayout;
    across->addLayout(down);
    LayOutColumn(column, site, page, *down);
  }
}
