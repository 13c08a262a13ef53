#include "classlib/controls/CheckList.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QStyledItemDelegate>

#include "classlib/look/Look.h"

namespace {

constexpr int kSwatchRole = Qt::UserRole, kSwatchesInRow = 8;

QSize SwatchCell() { return {Em(3.4), Em(1.7)}; }

class CColorCheckListBox : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

 private:
  void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override {
    QStyledItemDelegate::initStyleOption(option, index);
    option->text.clear();
    option->state &= ~QStyle::State_Selected;
  }

  void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override {
    QStyledItemDelegate::paint(painter, option, index);
    const QColor color = option.state & QStyle::State_Enabled ? index.data(kSwatchRole).value<QColor>() : kWindowColor;
    DrawPanel(*painter, option.rect.adjusted(Em(1.4), Em(0.25), -Em(0.3), -Em(0.25)), color, kOutlineColor);
  }

  QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return SwatchCell(); }
};

class FlippingList : public QListWidget {
 public:
  explicit FlippingList(std::function<void(int)> flipRow) : flip(std::move(flipRow)) {
    connect(this, &QListWidget::clicked, [this](const QModelIndex &index) { flip(index.row()); });
  }

  void ShowSwatches() {
    setItemDelegate(new CColorCheckListBox(this));
    setFlow(LeftToRight);
    setWrapping(true);
    setResizeMode(Adjust);
    setFixedWidth(kSwatchesInRow * SwatchCell().width() + Em(1.5));
  }

  QSize sizeHint() const override { return {Em(16), Em(11)}; }

 private:
  void keyPressEvent(QKeyEvent *event) override {
    if (event->key() != Qt::Key_Space || currentRow() < 0) return QListWidget::keyPressEvent(event);
    flip(currentRow());
  }

  std::function<void(int)> flip;
};

}  // namespace

QWidget *CheckList::Create(ControlSite &site) {
  auto *made = new FlippingList(
      [this, &site](int row) { site.Clicked([&] { rows[row].checked = !rows[row].checked; }, followUp); });
  if (!rows.empty() && rows.front().swatch) made->ShowSwatches();
  for (const auto &[text, checked, swatch] : rows) {
    auto *item = new QListWidgetItem(text, made);
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
    if (swatch) item->setData(kSwatchRole, QColor(swatch->red, swatch->green, swatch->blue));
  }
  site.Register(id, *made, &rows);
  return list = made;
}

void CheckList::ShowChoice() {
  for (int i = 0; i < list->count(); ++i) list->item(i)->setCheckState(rows[i].checked ? Qt::Checked : Qt::Unchecked);
}

QWidget *CheckList::Input() const { return list; }
