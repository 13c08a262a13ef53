// TreeModel: the rows of a browser's tree, as the tree has last described them. It keeps texts and icons, so painting
// never looks at the document.
#pragma once

#include <QAbstractItemModel>
#include <functional>
#include <vector>

#include "ui/icons/IconFamily.h"

enum class RowKind {
  Geometry,
  Surfaces,
  Surface,
  Curves,
  Curve,
  Stock,
  Tools,
  Tool,
  MachineSetup,
  Operations,
  Operation,
  User,  // an operation, below the tool or curve that it uses
  // The parts of an operation.
  ItsStock,
  ItsTool,
  ItsFeeds,
  ItsClearance,
  ItsRegions,
  ItsParameters,
  ItsToolpath,
};

// By which a row is known again when the tree has changed.
using RowKey = std::pair<RowKind, void *>;

struct TreeRow {
  RowKind kind{};
  void *thing = nullptr;  // the document's record, of the type that the kind implies
  QString text;
  int icon = 0;
  IconMark mark = IconMark::None;
  bool renamable = false, selectable = true;
  bool open = false;  // when it first has children
  std::vector<TreeRow> children;

  // Set by the model.
  const TreeRow *parent = nullptr;
  int place = 0;  // among its siblings
  int order = 0;  // among all rows, from the top

  RowKey Key() const { return {kind, thing}; }
  int Level() const { return parent ? parent->Level() + 1 : 0; }
};

using TreeRows = std::vector<TreeRow>;

class TreeModel : public QAbstractItemModel {
 public:
  // Whether these are the rows that it has, but for their looks.
  bool HasShapeOf(const TreeRows &other) const;
  // For rows of the same shape; indexes and pointers stay good.
  void TakeLooks(TreeRows other);
  void Replace(TreeRows other);

  // From the top, collapsed or not.
  const std::vector<const TreeRow *> &All() const { return all; }
  // Null for none.
  const TreeRow *Find(RowKey key) const;
  static const TreeRow *RowAt(const QModelIndex &index) {
    return static_cast<const TreeRow *>(index.internalPointer());
  }
  QModelIndex IndexOf(const TreeRow *row) const { return row ? createIndex(row->place, 0, row) : QModelIndex(); }

  std::function<void(RowKey, const QString &)> onRenamed;

  QModelIndex index(int row, int column, const QModelIndex &above) const override;
  QModelIndex parent(const QModelIndex &child) const override;
  int rowCount(const QModelIndex &above) const override;
  int columnCount(const QModelIndex &) const override { return 1; }
  Qt::ItemFlags flags(const QModelIndex &at) const override;
  QVariant data(const QModelIndex &at, int role) const override;
  bool setData(const QModelIndex &at, const QVariant &value, int role) override;

 private:
  const TreeRows &RowsBelow(const QModelIndex &above) const { return above.isValid() ? RowAt(above)->children : rows; }
  void Link(TreeRows &siblings, const TreeRow *above);

  TreeRows rows;
  std::vector<const TreeRow *> all;
};
