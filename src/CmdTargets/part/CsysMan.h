// The named coordinate systems of a part: those that the user has saved, newest first, then the machining coordinate
// system "MCS", which follows the current operation, and last the world's, "WCS".
//
// Names are unique (objects/UniqueName.h). An index that names no entry is ignored.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "objects/ConstructionGrid.h"
#include "objects/LayerMan.h"
#include "objects/Viewport.h"

struct CsysRecord {
  std::string name;  // code page 1252; changed through CCsysMan::RenameCsys
  bool displayed = true;
  RgbColor color;
  bool snapshot = false;  // of the construction plane, kept for undo and in no list
  CoordFrame frame;
};

class Csys : public MObject, public CsysRecord {
 public:
  explicit Csys(CsysRecord record) : MObject(kKindCsys), CsysRecord(std::move(record)) {}
};

using CsysList = std::vector<Owned<Csys>>;

// The camera that looks down the frame's Z axis at the world's origin, from 10 above the construction plane's origin.
LookAt csys_GetView(const CoordFrame &frame, const ConstructionGrid &grid);

class CCsysMan {
 public:
  explicit CCsysMan(RgbColor wcsColor) { Reset(wcsColor); }
  // Leaves MCS and WCS, both with the world's frame.
  void Reset(RgbColor wcsColor);

  int GetCount() const { return static_cast<int>(list.size()); }
  const CsysList &GetList() const { return list; }
  // Null for an index that names no entry.
  Csys *GetCsysAt(int index) const;
  int GetMcsIndex() const { return GetCount() - 2; }
  Csys &GetMcs() const { return *list[GetMcsIndex()]; }

  // Puts a new coordinate system at the head of the list, and makes its name unique.
  Csys &AddCsys(CsysRecord record);
  void RenameCsys(int index, std::string_view name);
  // MCS and WCS are refused with a message.
  bool DeleteCsys(int index);

  // Takes in the coordinate systems of a part file, in place of ours or beside them; an empty list changes nothing.
  // Append keeps our own MCS and WCS.
  void MergeCsysList(ListMerge merge, CsysList stored);

  // The list in a part file.
  Status WriteChunk(OutputFile &file) const;
  static Status ReadChunk(InputFile &file, CsysList &stored);

 private:
  std::string UniqueName(std::string_view wanted, const Csys *renamed = nullptr) const;

  CsysList list;
  RgbColor worldColor;
};
