// The stock in a part file, and the height map as the stock and the simulation store it.
//
// A stock comes back as it was stored, id and all, with an empty state record. It does not own the file that it names:
// the document gives it one with stock_SetFile. The readers give ReadFailed for what is cut short or can't be true.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/contact/stock/stock.h"

// For the versions 2.5, 2.54, 3, 4 and 5. Those before 4 hold the simulation's height map too; null writes nothing.
Status StockArchive_WriteStock(double version, OutputFile &file, const StockRecord *stock);

// Versions 2.5 to 5; 1.5 and 2; 1. The height map of a version before 4 is passed over.
Status StockArchive_ReadStock(double version, InputFile &file, Owned<StockRecord> &stock);
Status StockArchive_ReadStockV2(InputFile &file, Owned<StockRecord> &stock);
Status StockArchive_ReadStockV1(InputFile &file, Owned<StockRecord> &stock);
// Of a stock that holds a model which can't be read: makes it anew from its sizes. ReadFailed when it holds no model,
// or is of a kind that needs its mesh.
Status StockArchive_RemakeStock(InputFile &file, Owned<StockRecord> &stock);

// Without normals, tool and part. A map without nodes comes back with nx and ny 0.
Status StockArchive_WriteHeightMap(OutputFile &file, const HeightMap &map);
Status StockArchive_ReadHeightMap(InputFile &file, Owned<HeightMap> &map);
// The same with heights of double width, as up to version 2.5.
Status StockArchive_WriteHeightMapV25(OutputFile &file, const HeightMap &map);
Status StockArchive_ReadHeightMapV25(InputFile &file, Owned<HeightMap> &map);
