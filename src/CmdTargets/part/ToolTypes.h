// The fifteen types under which the user makes tools: one table, from which the dialog's fields, pictures and buttons
// follow. ToolValues is what the dialog shows of a tool's shape, and the routines here go from there to the record and
// back. None of it needs a window.
#pragma once

#include <span>
#include <vector>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/toolpath/tools/Tool.h"

struct ToolValues {
  std::string name;  // code page 1252
  double holderDiameter = 0, holderLength = 0, toolLength = 0, fluteLength = 0, diameter = 0;
  double cornerRadius = 0, taperAngle = 0, shankDiameter = 0, threadPitch = 0, insertRadius = 0;
  double tipAngle = 0, tipDiameter = 0, tipLength = 0;
  std::int32_t inserts = 0;
  std::string profileFile;  // UTF-8

  friend bool operator==(const ToolValues &, const ToolValues &) = default;
};

using ToolMeasure = double ToolValues::*;

struct ToolField {
  ToolMeasure measure;
  int id;
  const char *label;
};

struct ToolType {
  int command;  // of its button
  const char *label, *defaultName;
  std::int32_t kind;                 // a MillToolShape or a DrillToolKind; the tapered ones are one type
  std::vector<ToolField> ownFields;  // besides holder, lengths and diameter
  bool offersInserts = false;

  bool IsMill() const;
  bool Is(MillToolShape shape) const { return kind == static_cast<int>(shape); }
  bool Is(DrillToolKind drillKind) const { return kind == static_cast<int>(drillKind); }
  // All fields of the type, in the dialog's order.
  std::vector<ToolField> Fields() const;
  bool Has(ToolMeasure measure) const;
};

// The milling types, then the hole-making ones.
std::span<const ToolType> ToolTypes();
// The type of a tool, by its record's kind, which follows from the measures. Null for a kind that isn't among the
// types.
const ToolType *ToolTypeOf(const ToolEntry &tool);

// Values that make a tool, except that a user-defined one needs a profile, too.
ToolValues DefaultToolValues(const ToolType &type, UnitMode units);
ToolValues ToolValuesOf(const ToolEntry &tool);
// Only the values that the tool's type shows; a tool from elsewhere may hold more. The tool must have a type.
ToolValues ShownToolValues(const ToolEntry &tool);
// Whether the values differ in anything that the type shows.
bool ToolValuesDiffer(const ToolType &type, const ToolValues &a, const ToolValues &b);

// Both fail for measures that make no tool, and then change nothing. `profile` is for a user-defined tool.
Status CreateTool(const ToolType &type, const ToolValues &values, const Trace *profile, Owned<ToolEntry> &tool);
// Changes the tool in place, for operations point to it. What ToolValues doesn't hold stays.
Status RebuildTool(const ToolType &type, const ToolValues &values, const Trace *profile, ToolEntry &tool);
// After such a failure: which value is wrong, and why, in the user's language.
std::string WhyNoTool(const ToolType &type, const ToolValues &values);

std::vector<ToolEntry *> ToolList_OfType(ToolList &tools, const ToolType &type);
// The first tool of that type with this name; null when there is none.
ToolEntry *ToolList_FindByName(ToolList &tools, const ToolType &type, const std::string &name);
// 0 for an empty list.
int ToolList_MaxToolNumber(const ToolList &tools);
