// Names for the codes that the roughing pages and their pictures share. The numbers are those of the parameter blocks.
#pragma once

#include <cstdint>

// MopCutParams::pattern.
inline constexpr std::int32_t kLinearPattern = 0, kStockOffsetPattern = 1, kPartOffsetPattern = 2;

// MopEntryExitParams: into the material, through the air, and out again.
inline constexpr std::int32_t kVerticalEngage = 1, kPathRamp = 2, kLinearRamp = 7, kHelixRamp = 8;
inline constexpr std::int32_t kLinearExtension = 6;
inline constexpr std::int32_t kNoRetract = 0, kLinearRetract = 4, kRadialRetract = 5;
inline constexpr std::int32_t kNoDeparture = 0, kAngledDeparture = 3;

// MopEntryExitParams::linkMode.
inline constexpr std::int32_t kClearancePlaneTransfer = 0, kSkimTransfer = 1;
