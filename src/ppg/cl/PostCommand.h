// The texts of the post words LOADTL, TLDATA, SPINDL, COOLNT, CUTTER and MODE, turned into values.
//
// A parser starts from the values that its Init routine gives and leaves them where the text says nothing usable. What
// no machine program depends on is read past and not kept.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ppg/cl/postcl.h"

// LOADTL/3,LENGTH,5.5,ADJUST,13
struct PostToolLoad {
  std::optional<int> toolNumber;  // none for the tool that is in the spindle
  double length = 0;
  int adjustRegister = 0;
};
constexpr PostToolLoad postcmd_InitToolLoad() { return {}; }
PostToolLoad postcmd_ParseToolLoad(std::string_view text);

// TLDATA/tool,flutes,adjust register,compensation register,Z offset
struct PostToolData {
  int flutes = 0, adjustRegister = 0, compensationRegister = 0;
  double zOffset = 0;
};
constexpr PostToolData postcmd_InitToolData() { return {}; }
PostToolData postcmd_ParseToolData(std::string_view text);

// SPINDL/RPM,1200,CLW,MAXRPM,3000 or SPINDL/OFF; SPINDL/ON, without a speed, turns as before.
struct PostSpindleWord {
  enum Mode { Rpm = 7, SurfaceFeet = 8, SurfaceMetres = 9 } mode = Rpm;
  enum State { On = 1, Off = 2, Lock = 3 } state = On;
  std::optional<double> speed;
  double maximumSpeed = 0;  // the speed, unless given
  std::optional<bool> clockwise;
};
constexpr PostSpindleWord postcmd_InitSpindle() { return {}; }
PostSpindleWord postcmd_ParseSpindle(std::string_view text);

// COOLNT/FLOOD,NEXT
struct PostCoolantWord {
  enum Kind { Unknown = 0, Mist, Flood, Thru, Tap, On, Off } kind = Unknown;
  bool withNextMove = false;
};
constexpr PostCoolantWord postcmd_InitCoolant() { return {}; }
PostCoolantWord postcmd_ParseCoolant(std::string_view text);

// CUTTER/diameter,five more values,length
struct PostCutterWord {
  double radius = 0, length = 0;
};
constexpr PostCutterWord postcmd_InitCutter() { return {}; }
PostCutterWord postcmd_ParseCutter(std::string_view text);

// MODE/UNIT,4
inline constexpr int kPostInchUnit = 1, kPostMillimetreUnit = 4;
struct PostModeWord {
  int unitCode = 0;
};
constexpr PostModeWord postcmd_InitMode() { return {}; }
PostModeWord postcmd_ParseMode(std::string_view text);

// PARTNO, PARTNM and MOPNM: texts that are kept as they stand.
struct PostNames {
  std::string partNumber, partName, operationName;
};
inline void postcmd_ClearText(std::string &text) { text.clear(); }
void postcmd_ClearNames(PostNames &names);
inline void postcmd_CopyText(const PostClKeyword &word, std::string &text) { text = word.text; }
inline void postcmd_SetPartNameText(std::string_view text, PostNames &names) { names.partName = text; }
inline void postcmd_SetOperationNameText(std::string_view text, PostNames &names) { names.operationName = text; }
