/*
 * Puts one button bar beside a column of tabs and refills it when the tab changes. Tab and family
 * share their index, and there must be at least one family.
 */
#include "ui/bars/CCadToolsBar.h"

#include <QHBoxLayout>
#include <QTabBar>

CCadToolsBar::CCadToolsBar(std::vector<Menu> commandFamilies, CommandRouter &router)
    : DockBar(kCadToolsBarId, tr("CAD Tools"), kLeftOrRight, Grip::Top), families(std::move(commandFamilies)) {
  auto *buttons = new ButtonBar(families.front(), router);
  buttons->setOrientation(Qt::Vertical);
  auto *tabs = new QTabBar;
  tabs->setShape(QTabBar::RoundedEast);
  tabs->setDrawBase(false);
  tabs->setExpanding(false);
  tabs->setFocusPolicy(Qt::NoFocus);
  for (const Menu &family : families) tabs->addTab(tr(family.text));
  // Connected after the tabs are added, since the first addTab already emits currentChanged and
  // would refill the bar needlessly.
  connect(tabs, &QTabBar::currentChanged, this, [=, this](int index) { buttons->SetButtons(families[index]); });

  auto *palette = new QWidget;
  auto *row = new QHBoxLayout(palette);
  row->setContentsMargins({});
  row->setSpacing(0);
  row->addWidget(buttons);
  row->addWidget(tabs, 0, Qt::AlignTop);
  palette->setFixedWidth(row->sizeHint().width());
  setWidget(palette);
}
