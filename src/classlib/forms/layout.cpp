#include "classlib/forms/layout.h"

#include <QAbstractButton>
#include <QGridLayout>
#include <algorithm>

#include "classlib/controls/widgets.h"
#include "classlib/look/Look.h"

namespace {

int Gap() { return Em(0.5); }

bool IsButton(const QWidget *widget) { return qobject_cast<const QAbstractButton *>(widget); }

bool WantsWidth(const QWidget *widget) { return widget->sizePolicy().horizontalPolicy() == QSizePolicy::Expanding; }

bool KeepsWidth(const QWidget *widget) { return widget->sizePolicy().horizontalPolicy() == QSizePolicy::Fixed; }

class GroupLayout {
 public:
  GroupLayout(const Group &group, GroupCard::Edge edge, ControlSite &controlSite, QWidget &page)
      : site(controlSite), card(new GroupCard(group.title, edge, page)), grid(&card->Rows()) {
    for (const Row &row : group.rows) AddRow(row, group.buttonsInColumns);
    if (group.title.isEmpty() && lastInput) grid->setContentsMargins(Em(0.75), Em(0.2), Em(0.75), Em(0.2));
    grid->setColumnStretch(grid->columnCount(), 1);
    for (const Cell &picture : group.pictures) card->AddAside(*picture.control->Create(site));
  }

  GroupCard &Card() const { return *card; }

 private:
  static constexpr int kToTheEnd = -1;

  void AddRow(const Row &row, bool buttonsInColumns) {
    std::vector<QWidget *> widgets;
    for (const Cell &cell : row) {
      widgets.push_back(cell.control->Create(site));
      widgets.back()->setParent(card);
      Introduce(*widgets.back(), cell.control->Input());
    }
    const bool freeButtons = !buttonsInColumns && std::ranges::all_of(widgets, IsButton);
    if (widgets.size() == 1 || freeButtons || WantsWidth(widgets.front())) {
      PlaceAcross(widgets);
    } else {
      PlaceInColumns(widgets);
    }
    ++rowCount;
  }

  void PlaceInColumns(const std::vector<QWidget *> &widgets) {
    for (int column = 0; QWidget * widget : widgets) {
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
    if (auto *unit = dynamic_cast<TrailingLabel *>(&widget)) return unit->Follow(*lastInput);
    if (auto *label = dynamic_cast<FollowingLabel *>(&widget)) waitingLabels.push_back(label);
    if (!input) return;
    card->Watch(*input);
    if (waitingLabels.empty() && input != &widget && lastInput) {
      input->setAccessibleName(lastInput->property("text").toString());
    }
    if (!waitingLabels.empty()) waitingLabels.front()->setBuddy(input);
    for (FollowingLabel *label : std::exchange(waitingLabels, {})) label->Follow(*input);
    lastInput = input;
  }

  ControlSite &site;
  GroupCard *card;
  QGridLayout *grid;
  int rowCount = 0;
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

// Groups keep their own height; what a page has to spare stays below them.
void LayOutColumn(const Column &column, Framing framing, ControlSite &site, QWidget &page, QVBoxLayout &down) {
  std::vector<GroupCard *> cards;
  QHBoxLayout *band = nullptr;
  for (std::size_t i = 0; i < column.size(); ++i) {
    const Group &group = column[i];
    if (!band || !group.besidePrevious) down.addLayout(band = new QHBoxLayout);
    GroupCard &card = GroupLayout(group, EdgeOf(framing, i == 0), site, page).Card();
    band->addWidget(&card);
    if (HasNeighbour(column, i)) card.leadWidth = 0;
    CollectCards(card, cards);
  }
  down.addStretch(1);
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
