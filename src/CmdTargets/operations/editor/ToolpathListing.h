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
  // It has a toolpath.
  explicit ToolpathListing(const MopRecord &operation);

  int GetRowCount() const { return static_cast<int>(records.size()); }
  // Blank beyond the ends.
  ListingRow GetRow(int row) const;
  // Null there, and for the row of the part number.
  ClsRecord *GetRecord(int row) const { return row >= 0 && row < GetRowCount() ? records[row] : nullptr; }
  // Of the record at this place in the toolpath, or else of the next that has one.
  int RowOfRecordAt(int index) const;

 private:
  const MopRecord *op = nullptr;
  std::vector<ClsRecord *> records;
};
