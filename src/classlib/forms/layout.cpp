/*
 * Builds the widgets of a dialog from its description and nests them in Qt layouts. LayOut sets
 * the columns side by side, LayOutColumn stacks bands of one or more groups in each, and a
 * GroupLayout makes the card of one group and fills its grid row by row. Whether a group grows
 * decides where spare height goes. The widths of the leading widgets are gathered on the cards and
 * evened out only when the whole column stands.
 */
#include "classlib/forms/layout.h"

#include <QAbstractButton>
#include <QGridLayout>
#include <QStackedWidget>
#include <algorithm>

#include "classlib/controls/controls.h"
#include "classlib/controls/widgets.h"
#include "classlib/look/Look.h"

namespace {

int Gap() { return Em(0.5); }

bool IsButton(const QWidget *widget) { return qobject_cast<const QAbstractButton *>(widget); }

bool WantsWidth(const QWidget *widget) { return widget->sizePolicy().horizontalPolicy() == QSizePolicy::Expanding; }

bool WantsHeight(const QWidget *widget) { return widget->sizePolicy().verticalPolicy() == QSizePolicy::Expanding; }

bool KeepsWidth(const QWidget *widget) { return widget->sizePolicy().horizontalPolicy() == QSizePolicy::Fixed; }

bool IsLoneButton(const Row &row) { return row.size() == 1 && dynamic_cast<const Button *>(row[0].control.get()); }

class GroupLayout {
 public:
  GroupLayout(const Group &group, GroupCard::Edge edge, ControlSite &controlSite, QWidget &page)
      : site(controlSite), card(new GroupCard(group.title, edge, page)), grid(&card->Rows()) {
    // Counted from the description, since AddRow needs the answer while the rows are still being
    // made.
    hasButtonColumn = std::ranges::count_if(group.rows, IsLoneButton) > 1;
    for (const Row &row : group.rows) AddRow(row, group.buttonsInColumns);
    if (group.title.isEmpty() && lastInput) grid->setContentsMargins(Em(0.75), Em(0.2), Em(0.75), Em(0.2));
    // The empty column past the last one takes the spare width, so the fields keep to the left;
    // cells that go kToTheEnd reach through it.
    grid->setColumnStretch(grid->columnCount(), 1);
    for (const Cell &picture : group.pictures) card->AddAside(*picture.control->Create(site));
  }

  GroupCard &Card() const { return *card; }
  // Whether the group has a list, which takes whatever height there is.
  bool Grows() const { return grows; }

 private:
  static constexpr int kToTheEnd = -1;

  void AddRow(const Row &row, bool buttonsInColumns) {
    std::vector<QWidget *> widgets;
    for (const Cell &cell : row) {
      widgets.push_back(cell.control->Create(site));
      widgets.back()->setParent(card);
      Introduce(*widgets.back(), cell.control->Input());
    }
    if (std::ranges::any_of(widgets, WantsHeight)) Grow();
    // This leaves `grows` alone: unless the stack wants height itself, its band gets no stretch in
    // the column.
    if (qobject_cast<QStackedWidget *>(widgets.front())) card->GrowRows();
    // Holds only for buttons below the growing row, as `grows` is set while the rows are read in
    // order.
    if (grows && hasButtonColumn && IsLoneButton(row)) {
      widgets.front()->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }
    const bool freeButtons = !buttonsInColumns && std::ranges::all_of(widgets, IsButton);
    // A label and a field go into the columns. A lone widget, a row of loose buttons or one that
    // begins with an expanding widget spans them all and leaves leadWidth as it is.
    if (widgets.size() == 1 || freeButtons || WantsWidth(widgets.front())) {
      PlaceAcross(widgets);
    } else {
      PlaceInColumns(widgets);
    }
    ++rowCount;
  }

  void Grow() {
    grows = true;
    card->GrowRows();
    grid->setRowStretch(rowCount, 1);
  }

  void PlaceInColumns(const std::vector<QWidget *> &widgets) {
    for (int column = 0; QWidget * widget : widgets) {
      // With a label, a number and an expanding field, these start in columns 0, 1 and 2, and the
      // field runs on to the right edge.
      grid->addWidget(widget, rowCount, column++, 1, widget == widgets.back() && WantsWidth(widget) ? kToTheEnd : 1);
    }
    card->leadWidth = std::max(card->leadWidth, widgets.front()->sizeHint().width());
  }

  void PlaceAcross(const std::vector<QWidget *> &widgets) {
    auto *across = new QHBoxLayout;
    for (QWidget *widget : widgets) across->addWidget(widget, 0, KeepsWidth(widget) ? Qt::AlignLeft : Qt::Alignment());
    if (widgets.size() > 1 && !std::ranges::any_of(widgets, WantsWidth)) across->addStretch();
    across->setSpacing(Em(1));
    grid->addLayout(across, rowCount, 0, 1, kToTheEnd);
  }

  // Ties an input to the label before it; without one, a screen reader is given the text of the button before it.
  void Introduce(QWidget &widget, QWidget *input) {
    // A trailing label has to come after an input of its group.
    if (auto *unit = dynamic_cast<TrailingLabel *>(&widget)) return unit->Follow(*lastInput);
    if (auto *label = dynamic_cast<FollowingLabel *>(&widget)) waitingLabels.push_back(label);
    if (!input) return;
    card->Watch(*input);
    // Has to be asked before the labels are handed over below, which empties the list.
    if (waitingLabels.empty() && input != &widget && lastInput) {
      input->setAccessibleName(lastInput->property("text").toString());
    }
    // Only the first waiting label becomes the buddy, and AssignMnemonics gives keys only to
    // labels that have one.
    if (!waitingLabels.empty()) waitingLabels.front()->setBuddy(input);
    for (FollowingLabel *label : std::exchange(waitingLabels, {})) label->Follow(*input);
    lastInput = input;
  }

  ControlSite &site;
  // Stands before `grid`, which is initialised from it: members are initialised in the order of
  // their declaration.
  GroupCard *card;
  QGridLayout *grid;
  int rowCount = 0;
  bool grows = false, hasButtonColumn = false;  // below a list such buttons are as wide as it
  std::vector<FollowingLabel *> waitingLabels;
  QWidget *lastInput = nullptr;
};

bool HasNeighbour(const Column &column, std::size_t index) {
  return column[index].besidePrevious || (index + 1 < column.size() && column[index + 1].besidePrevious);
}

// The card itself and those of the forms inside it.
void CollectCards(GroupCard &card, std::vector<GroupCard *> &cards) {
  cards.push_back(&card);
  for (QWidget *inside : card.findChildren<QWidget *>()) {
    if (auto *inner = dynamic_cast<GroupCard *>(inside)) cards.push_back(inner);
  }
}

// Lead widths of 0, 80 and 120 give the last two cards a first column of 120; the first card is
// left as it is.
void LineUpFields(std::vector<GroupCard *> cards) {
  std::erase_if(cards, [](const GroupCard *card) { return card->leadWidth == 0; });
  int widest = 0;
  for (const GroupCard *card : cards) widest = std::max(widest, card->leadWidth);
  for (const GroupCard *card : cards) card->Rows().setColumnMinimumWidth(0, widest);
}

GroupCard::Edge EdgeOf(Framing framing, bool isFirst) {
  if (framing != Framing::Inset) return GroupCard::Edge::Panel;
  return isFirst ? GroupCard::Edge::None : GroupCard::Edge::Line;
}

// Groups keep their own height; what a page has to spare goes to its lists, or stays below. An embedded form fills its
// place, so that it is as high as its neighbours.
void LayOutColumn(const Column &column, Framing framing, ControlSite &site, QWidget &page, QVBoxLayout &down) {
  std::vector<GroupCard *> cards;
  QHBoxLayout *band = nullptr;
  bool isFull = framing == Framing::Embedded;
  for (std::size_t i = 0; i < column.size(); ++i) {
    const Group &group = column[i];
    if (!band || !group.besidePrevious) down.addLayout(band = new QHBoxLayout);
    const GroupLayout layout(group, EdgeOf(framing, i == 0), site, page);
    GroupCard &card = layout.Card();
    band->addWidget(&card);
    if (layout.Grows()) down.setStretchFactor(band, 1);
    isFull |= layout.Grows();
    // A card beside another one is taken out of the line; cards inside it still take part.
    if (HasNeighbour(column, i)) card.leadWidth = 0;
    CollectCards(card, cards);
  }
  if (framing == Framing::Embedded && band) down.setStretchFactor(band, 1);
  // With nothing to take the spare height, a stretch at the end holds the groups at the top.
  if (!isFull) down.addStretch(1);
  LineUpFields(cards);
}

}  // namespace

void LayOut(const Dialog &dialog, Framing framing, ControlSite &site, QWidget &page) {
  auto *across = new QHBoxLayout(&page);
  across->setContentsMargins(0, framing == Framing::Page ? Gap() : 0, 0, 0);
  across->setSpacing(framing == Framing::Inset ? 0 : Gap());
  for (const Column &column : dialog.columns) {
    auto *down = new QVBoxLayout;
    across->addLayout(down);
    LayOutColumn(column, framing, site, page, *down);
  }
}
