// ToolpathListing: the toolpath of an operation as the rows of the editor's list. It is an index of the records that
// have a row; a row's texts are made when they are asked for. It is good until the toolpath changes.
#pragma once

#include <vector>

#include "cfiles/machining/mop.h"

struct ClsRecord;

// Code page 1252.
struct ListingRow {
  int number = 0;
  std::string majorWord, minorWords;
};

class ToolpathListing {
 public:
  ToolpathListing() = default;
  // The operation must have a toolpath.
  explicit ToolpathListing(const MopRecord &operation);

  int GetRowCount() const { return static_cast<int>(records.size()); }
  // Blank beyond the ends.
  ListingRow GetRow(int row) const;
  // Null beyond the ends, and for the row of the part number.
  ClsRecord *GetRecord(int row) const { return row >= 0 && row < GetRowCount() ? records[row] : nullptr; }
  // The row of the record at this place in the toolpath, or of the next record that has a row.
  int RowOfRecordAt(int index) const;

 private:
  const MopRecord *op = nullptr;
  std::vector<ClsRecord *> records;
};
