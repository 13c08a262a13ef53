// The description of a page: columns of groups, groups of rows, rows of controls. Layout, exchange, look-up by id,
// mnemonics and the grey of labels and titles all follow from it.
//
//   const Group size{tr("Size"),
//                    {{Label(tr("Width (W)")), Number(1001, width).Spin(1002, 0.1, FloorAt(0.1))},
//                     {Check(1003, tr("Square"), square)}},
//                    {Picture(1004, 218)}};
//   return {{{size, top, Beside(bottom)}}};
#pragma once

#include <QString>
#include <concepts>
#include <memory>
#include <vector>

#include "classlib/controls/Control.h"

struct Cell {
  template <std::derived_from<Control> Kind>
  Cell(const Kind &kind) : control(std::make_shared<Kind>(kind)) {}

  std::shared_ptr<Control> control;
};

// The cells of a group's rows line up in columns. A row of one cell, or of nothing but buttons, stands free. A slider
// or a text at the end of a row takes all the room that is left.
using Row = std::vector<Cell>;

struct Group {
  QString title;  // without one the group has no frame either
  std::vector<Row> rows;
  std::vector<Cell> pictures;  // right of the rows
  bool besidePrevious = false;
  bool buttonsInColumns = false;  // for options that stand for places
};

// Stands right of the group before it, not below.
inline Group Beside(Group group) {
  group.besidePrevious = true;
  return group;
}

inline Group WithRows(Group group, const std::vector<Row> &more) {
  group.rows.insert(group.rows.end(), more.begin(), more.end());
  return group;
}

using Column = std::vector<Group>;

struct Dialog {
  std::vector<Column> columns;
  // Every click takes the texts that can be read; with this it also complains of one that can't.
  bool clicksReportRefusals = false;
  bool smallPictures = false;  // for a page that would be too high
};
