// The nodes of a height map in a file: all heights, as `Height` (float or double), then all flags.
#pragma once

#include "cfiles/base/files/archive.h"
#include "cfiles/contact/stock/GBUFF.h"

template <class Height>
inline constexpr std::int64_t kStoredNodeBytes = sizeof(Height) + sizeof(std::uint32_t);

// Writes zeros for heights or flags that the map lacks.
template <class Height>
void StockArchive_WriteNodes(OutputFile &file, const HeightMap &map) {
  for (int k = 0; k < map.capacity; ++k) archive_Write(Height(map.heights.empty() ? 0 : map.heights[k]), file);
  for (int k = 0; k < map.capacity; ++k) archive_Write(map.cellFlags.empty() ? 0u : map.cellFlags[k], file);
}

// Reads as many nodes as the map's capacity says. ReadFailed also for a height that is no finite float. After a failure
// the map is as it was.
template <class Height>
Status StockArchive_ReadNodes(InputFile &file, HeightMap &map) {
  std::vector<float> heights(map.capacity);
  std::vector<std::uint32_t> flags(map.capacity);
  for (float &height : heights) {
    Height stored;
    QX_TRY(archive_Read(stored, file));
    if (!(std::abs(stored) <= FLT_MAX)) return Status::ReadFailed;
    height = static_cast<float>(stored);
  }
  for (std::uint32_t &word : flags) QX_TRY(archive_Read(word, file));
  map.heights = std::move(heights);
  map.cellFlags = std::move(flags);
  return Status::Ok;
}
