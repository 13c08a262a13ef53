/*
 * Makes stock of each kind, simulates it as a height map and takes both through their archives and
 * files. StockOf builds a record, Simulate or CoarselySimulated gives it a height map, and BytesOf
 * and Read turn it into bytes and back, so that two states can be compared byte by byte. Other
 * tests pin down which files a record may overwrite or delete, and that a failed read leaves the
 * earlier heights alone. Parts of the simulation belong to the host, so tests that need them first
 * fill in the host table's functions.
 */
#include <filesystem>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/util.h"
#include "cfiles/contact/stock/StockArchive.h"
#include "cfiles/mesh/GeomArchive.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

constexpr BoundingBox kCube{{}, {10, 10, 10}};
constexpr Vec3 kMargin{1, 1, 2};
// Two ints, six doubles of the box, three of the margin, the offset, then the id and one more int:
// 8 + 48 + 24 + 8 + 8 = 96 bytes before the length of the path.
constexpr int kPathLengthAt = 96;

// Of any kind, each with what it needs.
Owned<StockRecord> StockOf(StockKind kind, const std::string &path = kStockWithoutFile) {
  Owned<Geom> mesh = GeomOf(SphereSoup(5, 60));
  if (kind >= StockKind::Cylinder) {
    EXPECT_OK(geom_CreateCylinderStock({5, 5, 0}, kAxisX, kAxisZ, 10, 5, mesh));
  }
  TraceList regions;
  // The second outline repeats the first 0.01 further in, at another height, and must not count
  // twice. The triangle becomes a hole: (10 * 8 - 8) * 8 = 576 is the volume expected of Regions
  // between -1 and 7.
  trace_AppendToList(Polygon({{0, 0}, {10, 0}, {10, 8}, {0, 8}}), regions);
  trace_AppendToList(Polygon({{0.01, 0.01, 3}, {9.99, 0.01, 3}, {9.99, 7.99, 3}, {0.01, 7.99, 3}}), regions);  // again
  trace_AppendToList(Polygon({{2, 2}, {6, 2}, {2, 6}}), regions);
  Owned<StockRecord> stock;
  EXPECT_OK(stock_Create(true, kind, kCube, kMargin, 2, std::move(mesh), &regions, {7, -1}, path, stock));
  return stock;
}

void Simulate(StockRecord &stock) {
  stock.simulationModel = MakeOwned<CutSimModel>();
  ASSERT_OK(stock_BuildHeightMap(true, 1, GeomOf(BoxSoup(kCube)).get(), stock, stock.simulationModel->heightMap));
}

Owned<StockRecord> CoarselySimulated(const std::string &path = kStockWithoutFile) {
  Owned<StockRecord> stock = StockOf(StockKind::Box, path);
  stock->simulationModel = MakeOwned<CutSimModel>();
  EXPECT_OK(GBUFF_CreateBoxStock(kCube, {}, {0.03, 5}, stock->simulationModel->heightMap));
  return stock;
}

std::string BytesOf(const StockRecord &stock, double version = 5) {
  OutputFile file;
  EXPECT_OK(StockArchive_WriteStock(version, file, &stock));
  return file.Bytes();
}

std::string BytesOf(const HeightMap &map, decltype(StockArchive_WriteHeightMap) write = StockArchive_WriteHeightMap) {
  OutputFile file;
  EXPECT_OK(write(file, map));
  return file.Bytes();
}

std::string HeadOf(const StockRecord &stock) { return BytesOf(stock).substr(0, kPathLengthAt + 5 + stock.file.size()); }

Status Read(const std::string &bytes, Owned<StockRecord> &stock, double version = 5) {
  InputFile file(bytes);
  QX_TRY(StockArchive_ReadStock(version, file, stock));
  EXPECT_TRUE(file.AtEnd());
  return Status::Ok;
}

std::string Int32(std::int32_t value) { return {reinterpret_cast<const char *>(&value), sizeof value}; }

double VolumeOf(const HeightMap &map) {
  double volume = 0;
  for (const float height : map.heights) volume += (height - map.floorZ) * map.dx * map.dy;
  return volume;
}

struct KindCase {
  StockKind kind;
  BoundingBox box;
  double volume;  // under its top; 0: not compared
};

class EveryStock : public testing::TestWithParam<KindCase> {};

// A margin of 1 at the sides and 2 on top makes 12 * 12 * 12 = 1728. The offset by 2 rounds the
// edges, so a core of 1200, sides of 926 and corners of 142 give 2268. The cylinders have 25 pi *
// 10 = 785. The box of a Box stock is the bare cube, without the margin that its height map has.
INSTANTIATE_TEST_SUITE_P(Kinds, EveryStock,
                         testing::Values(KindCase{StockKind::Box, kCube, 1728},
                                         KindCase{StockKind::PartBox, {{-1, -1, 0}, {11, 11, 12}}, 1728},
                                         KindCase{StockKind::ToolpathBox, {{-1, -1, 0}, {11, 11, 12}}, 1728},
                                         KindCase{StockKind::PartOffset, {{-2, -2, 0}, {12, 12, 12}}, 2268},
                                         KindCase{StockKind::Import, {{-5, -5, -5}, {5, 5, 5}}, 0},
                                         KindCase{StockKind::Regions, {{0, 0, -1}, {10, 8, 7}}, 576},
                                         KindCase{StockKind::Cylinder, kCube, 785},
                                         KindCase{StockKind::PartCylinder, kCube, 785}));

}  // namespace

TEST_P(EveryStock, SurvivesItsArchiveWithItsHeightMap) {
  const auto [kind, box, volume] = GetParam();
  const Owned<StockRecord> stock = StockOf(kind, TempPath("Rohteil-ä.qxs"));
  EXPECT_TRUE(IsNear(stock->box.min, box.min, 0.3) && IsNear(stock->box.max, box.max, 0.3)) << stock->box;
  Simulate(*stock);
  HeightMap &map = *stock->SimulatedMap();
  EXPECT_NEAR(volume ? VolumeOf(map) / volume : 1, 1, 0.01);

  for (const double version : {2.5, 2.54, 3.0, 4.0, 5.0}) {
    Owned<StockRecord> back;
    ASSERT_OK(Read(BytesOf(*stock, version), back, version));
    EXPECT_TRUE(back->kind == kind && back->metric && back->current && back->id == stock->id && back->stateFile);
    EXPECT_TRUE(back->box == stock->box && back->margin == stock->margin && back->offset == stock->offset);
    EXPECT_EQ(back->file, stock->file);
    // Whichever version it went through, the record is written again in version 5 and must give
    // the same bytes as the first one.
    EXPECT_EQ(BytesOf(*back), BytesOf(*stock));
    if (version < 5) continue;
    Simulate(*back);
    EXPECT_NEAR(VolumeOf(*back->SimulatedMap()) / VolumeOf(map), 1, 0.005);
  }

  // One marked cell, so that the flags are not all alike and a loss of them would show.
  map.cellFlags[7] = GBUFF_WithMark(0, CellMark::Cut);
  const std::string bytes = BytesOf(map);
  EXPECT_EQ(std::ssize(bytes), 116 + 8 * map.nx * map.ny);
  InputFile floats(bytes), doubles(BytesOf(map, StockArchive_WriteHeightMapV25));
  Owned<HeightMap> first, second;
  ASSERT_OK(StockArchive_ReadHeightMap(floats, first));
  ASSERT_OK(StockArchive_ReadHeightMapV25(doubles, second));
  EXPECT_TRUE(first->heights == map.heights && first->cellFlags == map.cellFlags && first->box == map.box);
  EXPECT_TRUE(BytesOf(*second) == bytes);

  ASSERT_OK(stock_WriteHeightMap(*stock, stock->file));
  GBUFF_Clear(map);
  ASSERT_OK(stock_ReadHeightMap(*stock, stock->file));
  EXPECT_TRUE(BytesOf(map) == bytes);
}

TEST(Stock, NeedsWhatItsKindIsMadeOf) {
  TraceList twoRegions;
  for (const double x : {0, 20}) trace_AppendToList(Polygon({{x, 0}, {x + 5, 0}, {x, 5}}), twoRegions);
  const std::string path = WriteTempFile("undo", "kept");
  Owned<StockRecord> stock;
  const auto create = [&](StockKind kind, const TraceList *regions = nullptr) {
    return stock_Create(true, kind, {{}, {10, 10, 0}}, {}, {}, {}, regions, {5, 0}, path, stock);
  };
  for (const StockKind kind : {StockKind::Box, StockKind::PartOffset, StockKind::Import, StockKind::Cylinder})
    EXPECT_EQ(create(kind), Status::BadArgument);
  EXPECT_EQ(create(StockKind::Regions), Status::NullReference);
  EXPECT_EQ(create(StockKind::Regions, &twoRegions), Status::MoreThanOneLoop);
  // The file at `path` must outlive the failed attempts, so a record that was not finished may not
  // delete it.
  EXPECT_TRUE(!stock && util_FileExists(path));
}

TEST(Stock, ChoosesBetween500And2000Cells) {
  const auto step = [](bool metric, int quality, double width) {
    // Y is the wider side of the grid; the height of 1e4 plays no part. The step is kept between
    // width / 2000 and width / 500: 3000 / 2000 = 1.5 and 100 / 500 = 0.2 are at the limits, while
    // 0.0762 divides 100 into some 1312 cells.
    return stock_ChooseGridStep(metric, quality, {{}, {1e-3, width, 1e4}});
  };
  EXPECT_DOUBLE_EQ(step(true, 5, 100), 0.0762);
  EXPECT_DOUBLE_EQ(step(true, -3, 100), 0.2);
  EXPECT_DOUBLE_EQ(step(true, 10, 3000), 1.5);
  EXPECT_DOUBLE_EQ(step(false, 2, 10), 0.01);
  EXPECT_DOUBLE_EQ(step(false, 99, 0.5), 0.0003);
}

TEST(Stock, TellsItsBoxAndMoves) {
  BoundingBox box;
  ASSERT_OK(stock_GetBox(nullptr, &kCube, *StockOf(StockKind::PartOffset), box));
  EXPECT_EQ(box, (BoundingBox{{-2, -2, -2}, {12, 12, 12}}));

  const Owned<StockRecord> stock = CoarselySimulated();
  host_Table().simulation.translateModel = [](auto, StockRecord &moved, const Vec3 &by) {
    GBUFF_Translate(*moved.SimulatedMap(), by);
  };
  host_Table().simulation.getModelBox = [](const CutSimModel &model, BoundingBox &result) {
    result = GBUFF_BoundsFromBox(model.heightMap->box);
    return Status::Ok;
  };
  const ObjectId id = stock->id;
  stock_MoveMesh(*stock, {1, 0, 0});
  EXPECT_EQ(stock->id, id);
  stock_Move(nullptr, *stock, {0, 1, 0});
  EXPECT_GT(stock->id, id);
  ASSERT_OK(stock_GetCurrentBox(*stock, box));
  // The current stock is told from its record: the cube moved by 1 in X and 1 in Y, with the
  // margin of 1, 1 and 2 added, reaches from 0 to 12.
  EXPECT_EQ(box, (BoundingBox{{}, {12, 12, 12}}));
  stock->current = false;
  ASSERT_OK(stock_GetCurrentBox(*stock, box));
  // No longer current, it is told from the model, which took part only in stock_Move. Hence 11 in
  // Y, but 10 in X.
  EXPECT_EQ(box.max, (Vec3{10, 11, 10}));
}

TEST(Stock, IsNoLargerAfterAVisitToAnotherFrame) {
  const Owned<StockRecord> stock = StockOf(StockKind::Box);
  const CoordFrame frame = Random().Frame(50);
  BoundingBox inFrame;
  ASSERT_OK(stock_GetBox(&frame, nullptr, *stock, inFrame));
  // If each turn took the box around the turned box, the stock would swell; a volume of 1728
  // afterwards shows that it does not.
  stock_TransformMesh(FrameMapping::ToLocal, *stock, frame);
  EXPECT_TRUE(IsNear(stock->box.max, inFrame.max));
  stock_TransformMesh(FrameMapping::ToWorld, *stock, frame);
  Simulate(*stock);
  EXPECT_NEAR(VolumeOf(*stock->SimulatedMap()), 1728, 10);
}

TEST(Stock, DeletesItsOwnFilesOnly) {
  const std::string first = WriteTempFile("first", "x"), second = WriteTempFile("second", "x");
  Owned<StockRecord> stock = StockOf(StockKind::Box, first);
  stock->stateFile->path = WriteTempFile("state", "x");
  stock_SetFile(*stock, second);
  // Giving the record another file deletes the former one; destroying the record takes the present
  // file and the state file with it.
  EXPECT_TRUE(!util_FileExists(first) && util_FileExists(second));
  stock.reset();
  EXPECT_FALSE(util_FileExists(second) || util_FileExists(TempPath("state")));

  const std::string placeholder = WriteTempFile(kStockWithoutFile, "x");
  const std::filesystem::path before = std::filesystem::current_path();
  // The placeholder is a relative name, so the test moves to the folder where a real file has that
  // name. The folder is set back right after the attempt, as it holds for the whole process.
  std::filesystem::current_path(TempPath(""));
  EXPECT_EQ(stock_WriteHeightMap(*CoarselySimulated(), kStockWithoutFile), Status::WriteFailed);
  std::filesystem::current_path(before);
  EXPECT_EQ(ReadFile(placeholder), "x");
}

TEST(Stock, FromElsewhereNeverTouchesTheFileThatItNames) {
  const std::string victim = TempPath("thesis.txt"), bytes = BytesOf(*StockOf(StockKind::Box, victim));
  WriteTempFile("thesis.txt", "precious");
  Owned<StockRecord> stock, made;
  EXPECT_EQ(Read(bytes.substr(0, bytes.size() - 1), stock), Status::ReadFailed);
  ASSERT_OK(Read(bytes, stock));
  // The second read replaces the record of the first, whose end must not delete the file either.
  ASSERT_OK(Read(bytes, stock));
  ASSERT_EQ(stock->file, victim);
  Simulate(*stock);
  EXPECT_EQ(stock_WriteHeightMap(*stock, stock->file), Status::WriteFailed);
  EXPECT_EQ(stock_CreateFromSimulation(0.1, stock->file, *stock, *stock->stateFile, made), Status::WriteFailed);
  stock_DeleteFile(*stock, stock->file);
  // A file given through stock_SetFile is the record's own, so from here on it may write again,
  // and at its end only that file is deleted.
  stock_SetFile(*stock, TempPath("undo"));
  EXPECT_OK(stock_WriteHeightMap(*stock, stock->file));
  stock.reset();
  EXPECT_EQ(ReadFile(victim), "precious");
}

TEST(Stock, KeepsItsHeightsWhenTheirFileDoesNotFit) {
  const Owned<StockRecord> stock = CoarselySimulated(TempPath("undo"));
  EXPECT_EQ(stock_ReadHeightMap(*stock, stock->file), Status::BadArgument);
  EXPECT_EQ(stock_WriteHeightMap(*StockOf(StockKind::Box), stock->file), Status::BadArgument);
  EXPECT_EQ(stock_WriteHeightMap(*stock, TempPath("no/folder")), Status::WriteFailed);
  ASSERT_OK(stock_WriteHeightMap(*stock, stock->file));
  const std::string good = ReadFile(stock->file);
  EXPECT_EQ(stock_ReadHeightMap(*stock, WriteTempFile("long", good + "12345678")), Status::ReadFailed);
  ExpectSurvivesDamage(good, "state.qxs", [&](const std::string &path) {
    GBUFF_Clear(*stock->SimulatedMap());
    const std::string before = BytesOf(*stock->SimulatedMap());
    const Status status = stock_ReadHeightMap(*stock, path);
    // The map was cleared before, so it differs exactly when the read succeeded; a failed one must
    // not leave some of its heights behind.
    EXPECT_EQ(BytesOf(*stock->SimulatedMap()) != before, status == Status::Ok);
    return status;
  });
}

TEST(Stock, FromASimulationPutsTheEarlierStateBackAlsoAfterAFailure) {
  const Owned<StockRecord> stock = CoarselySimulated(TempPath("undo"));
  StockStateFile wanted;
  stock->loadedState = stock->stateFile.get();
  Status exported = Status::DiskFull;
  HostSimulation &host = host_Table().simulation;
  host.restoreModel = [](StockStateFile &state, StockRecord &into) { return into.loadedState = &state, Status::Ok; };
  // Runs in the middle of stock_CreateFromSimulation and must see the wanted state loaded.
  // `exported` is captured by reference, so the loop below picks the outcome: first a failure,
  // then success.
  host.exportStockStl = [&](double, const StockRecord &from, auto &) {
    EXPECT_TRUE(from.loadedState == &wanted && appsup_IsBusy());
    return exported;
  };
  host.readStl = [](auto &, Owned<Geom> &geom) { return geom = GeomOf(BoxSoup(kCube)), Status::Ok; };

  Owned<StockRecord> made;
  for (const Status expected : {Status::DiskFull, Status::Ok}) {
    exported = expected;
    EXPECT_EQ(stock_CreateFromSimulation(0.1, TempPath("cut.stl"), *stock, wanted, made), expected);
    EXPECT_EQ(stock->loadedState, stock->stateFile.get());
  }
  EXPECT_TRUE(made->kind == StockKind::Import && made->metric && made->box == kCube && !made->ownsFile);
}

TEST(StockArchive, HasItsFieldsAtFixedPlacesAndChecksThePath) {
  const Owned<StockRecord> stock = StockOf(StockKind::PartOffset);
  OutputFile expected;
  archive_WriteAll(expected, 4, 1, -2.0, -2.0, 0.0, 12.0, 12.0, 12.0, Vec3{}, 2.0, stock->id, 1, 5);
  const std::string head = expected.Bytes().substr(0, kPathLengthAt), tail = Int32(0) + Int32(0);
  EXPECT_EQ(BytesOf(*stock), expected.Bytes() + "temp" + '\0' + tail);

  Owned<StockRecord> read;
  // The length counts the closing zero. Here 1024 is still taken and 1025 is not, and 9 characters
  // without a zero at their end are refused.
  const auto withPath = [&](int length, char last) {
    return Read(head + Int32(length) + std::string(std::max(length - 1, 0), 'x') + last + tail, read);
  };
  EXPECT_OK(withPath(1024, 0));
  for (const Status status : {withPath(1025, 0), withPath(0, 0), withPath(-1, 0), withPath(9, 'x')})
    EXPECT_EQ(status, Status::ReadFailed);
  // The record needs 96 + 4 + 5 + 8 = 113 bytes and this file holds 110, so the last ones do not
  // fit.
  OutputFile full(110);
  EXPECT_EQ(StockArchive_WriteStock(5, full, stock.get()), Status::WriteFailed);
}

TEST(StockArchive, LeavesANewerModelToTheSimulation) {
  const std::string bytes = HeadOf(*StockOf(StockKind::PartOffset)) + Int32(1) + "mode" + Int32(0);
  Owned<StockRecord> stock;
  EXPECT_EQ(Read(bytes, stock, 4), Status::SimulationFailed);
  // Takes exactly the 4 bytes of "mode"; the int after them is the record's own, and Read checks
  // that nothing is left over.
  host_Table().simulation.readModel = [](InputFile &file, Owned<CutSimModel> &model) {
    model = MakeOwned<CutSimModel>();
    return archive_Skip(4, file);
  };
  ASSERT_OK(Read(bytes, stock, 4));
  EXPECT_TRUE(stock->simulationModel);
}

TEST(StockArchive, EveryVersionIsReadAndSurvivesDamage) {
  const Owned<StockRecord> stock = CoarselySimulated();
  // The two old layouts share the head and the height map in its older form. They differ in the
  // mesh that follows: a count of 1 and a bare mesh in the first, a whole Geom in the second.
  const std::string old = HeadOf(*stock) + BytesOf(*stock->SimulatedMap(), StockArchive_WriteHeightMapV25);
  OutputFile geom, mesh;
  ASSERT_OK(GeomArchive_Write(2.5, geom, stock->mesh.get()));
  ASSERT_OK(mesharchive_WriteV1(mesh, *stock->mesh->meshes.front()));
  const auto check = [&](const std::string &good, auto &&reader) {
    InputFile whole(good);
    Owned<StockRecord> read;
    ASSERT_OK(reader(whole, read));
    EXPECT_TRUE(whole.AtEnd() && read->mesh->box == stock->mesh->box && !read->simulationModel);
    ExpectSurvivesDamage(good, [&](InputFile &file) { return reader(file, read); });
  };
  check(old + Int32(1) + mesh.Bytes(), StockArchive_ReadStockV1);
  check(old + geom.Bytes(), StockArchive_ReadStockV2);
  for (const double version : {2.5, 3.0, 5.0})
    check(BytesOf(*stock, version), std::bind_front(StockArchive_ReadStock, version));

  ExpectSurvivesDamage(BytesOf(*stock->SimulatedMap()), [](InputFile &file) {
    Owned<HeightMap> map;
    QX_TRY(StockArchive_ReadHeightMap(file, map));
    // Damage may go unnoticed, but a map that was accepted must have as many heights as cells, or
    // lookups by cell would leave the array. Steps above 0 are asked only of a map that has cells.
    EXPECT_TRUE(std::ssize(map->heights) == map->nx * map->ny && (map->nx == 0 || (map->dx > 0 && map->dy > 0)));
    return Status::Ok;
  });
}
