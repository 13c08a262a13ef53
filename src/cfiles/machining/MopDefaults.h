// The values that an operation's sheet shows the first time it is used.
//
//   MopCutParams cut = mop_CutDefaults(MopType::Pocketing, metric);
//
// A type that has no such block gets one of zeros. All ids are 0.
#pragma once

#include "cfiles/machining/MopParams.h"

// The machine's own tapping cycle, as MopHoleParams::tapOption has it.
inline constexpr ClsTapVariant kStandardTap{13};

// The diameter of the tool for which the defaults are made.
inline double mop_UsualWidth(bool metric) { return metric ? 12 : 0.5; }

MopCutParams mop_CutDefaults(MopType type, bool metric);
MopEntryExitParams mop_EntryExitDefaults(MopType type, bool metric);
MopHoleParams mop_HoleDefaults(MopType type, bool metric);
// All four ways of making holes share these defaults.
MopHoleAuxParams mop_HoleAuxDefaults(bool metric);

// Related operations share a block, so that each starts from the values last used in any of them. These give the type
// under which the shared block is kept.
MopType mop_CutDefaultsOwner(MopType type);
MopType mop_EntryExitDefaultsOwner(MopType type);

// The step at which the strategies sample the part.
inline double mop_SamplingStep(bool metric) { return metric ? 1.016 : 0.04; }
