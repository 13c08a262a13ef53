// The stock in a part file, and the height map as the stock and the simulation store it.
//
// A stock comes back as it was stored, id and all, with an empty state record. It does not own the file that it names:
// the document gives it one with stock_SetFile. The readers give ReadFailed for what is cut short or can't be true.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/contact/stock/stock.h"

// Writes the stock for version 2.5, 2.54, 3, 4 or 5; null writes nothing. Versions before 4 hold the simulation's
// height map, too.
Status StockArchive_WriteStock(double version, OutputFile &file, const StockRecord *stock);

// Read the stock of versions 2.5 to 5, of versions 1.5 and 2, and of version 1. The height map of a version before 4 is
// skipped.
Status StockArchive_ReadStock(double version, InputFile &file, Owned<StockRecord> &stock);
Status StockArchive_ReadStockV2(InputFile &file, Owned<StockRecord> &stock);
Status StockArchive_ReadStockV1(InputFile &file, Owned<StockRecord> &stock);
// Makes a stock anew from its stored sizes, for when the model in it can't be read. ReadFailed when the stock holds no
// model, or is of a kind that needs its mesh.
Status StockArchive_RemakeStock(InputFile &file, Owned<StockRecord> &stock);

// Write and read a height map without its normals, tool and part. A map without nodes comes back with nx and ny 0.
Status StockArchive_WriteHeightMap(OutputFile &file, const HeightMap &map);
Status StockArchive_ReadHeightMap(InputFile &file, Owned<HeightMap> &map);
// The same with heights of double width, as versions up to 2.5 have them.
Status StockArchive_WriteHeightMapV25(OutputFile &file, const HeightMap &map);
Status StockArchive_ReadHeightMapV25(InputFile &file, Owned<HeightMap> &map);
