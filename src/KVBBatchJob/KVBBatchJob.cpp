/*
 * Builds a machining job from a parameter file. KVBBatchJob_Run restores the file and then makes
 * the part, the tool and the operation in that order, since the operation points to the tool and
 * its stock is measured from the part. The first of these to fail ends the run with a status of
 * its own. Everything grows in a local job that replaces the caller's at the end, so a failed run
 * leaves that one untouched. File names inside the job are resolved through JobFile::PathOf.
 */
#include "KVBBatchJob/KVBBatchJob.h"

#include "Interfaces/KVBInterface.h"
#include "Interfaces/STLInterface.h"
#include "KVBBatchJob/KVBBlocks.h"
#include "KVBBatchJob/aims_fsls_io.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

struct JobFile {
  std::string path;
  ParamStore store;

  // Nothing when the key is missing, which lets ReadRegions tell "no file named" from "file can't
  // be read".
  std::optional<std::string> PathOf(std::string_view section, std::string_view key) const {
    const std::optional<std::string> name = store[section].GetText(key);
    return name ? std::optional(paramfile_ResolvePath(path, *name)) : std::nullopt;
  }
};

// The partner spells it so.
constexpr std::string_view kRoughingSection = "HrizontalRoughing", kPencilSection = "PencilParameter";

// Without a dot, rfind gives npos, and adding 1 wraps to 0: the whole path is then returned as the
// extension.
std::string ExtensionOf(const std::string &path) { return path.substr(path.rfind('.') + 1); }

Status ReadPart(const JobFile &file, Owned<Geom> &part) {
  const std::string path = file.PathOf("InputOutputFile", "PartFileName").value_or("");
  const std::string extension = ExtensionOf(path);
  return extension == "stl" || extension == "STL" ? STLInterface_Read(path, part)
                                                  : KVBInterface_ReadFile(path, extension, part);
}

// The type tells what the tool is, whatever corner radius stands beside it.
Status MakeTool(const ParamSection &keys, Owned<ToolEntry> &entry) {
  // The order gives the numbers that ToolType has in the file, 0 to 4, so don't rearrange it.
  enum ToolType { kBall0, kBall1, kFlat, kBullNose, kTapered };
  const std::optional<int> type = keys.GetInt("ToolType");
  const std::optional<double> diameter = keys.GetNumber("ToolDiameter"), corner = keys.GetNumber("CornerRadius");
  // All three keys are required, even the corner radius of a ball or flat tool, whose value is
  // then not used.
  if (!type || !diameter || !corner || *diameter <= 0) return Status::BadArgument;
  const bool isBall = type == kBall0 || type == kBall1;
  Owned<MillToolRecord> tool;
  // The file gives no lengths, so they follow from the diameter. A ball of diameter 10 gets a
  // corner radius of 5, a flute of 20 and a total of 30, even if CornerRadius says 1.
  QX_TRY(MTOOL_Create({.name = "KVBTool",
                       .diameter = *diameter,
                       .cornerRadius = isBall          ? *diameter / 2
                                       : type == kFlat ? 0
                                                       : *corner,
                       .fluteLength = 2 * *diameter,
                       .totalLength = 3 * *diameter,
                       .taperAngle = type == kTapered ? keys.GetNumber("Angle").value_or(0) : 0},
                      tool));
  tool->toolNumber = 1;
  entry = Tool_Create(std::move(tool));
  return Status::Ok;
}

std::optional<Vec3> TripleOf(const ParamSection &keys, std::string_view x, std::string_view y, std::string_view z) {
  if (!keys.GetNumber(x) || !keys.GetNumber(y) || !keys.GetNumber(z)) return std::nullopt;
  return Vec3{*keys.GetNumber(x), *keys.GetNumber(y), *keys.GetNumber(z)};
}

// Null, and no failure, when the file describes none.
Status MakeStock(const JobFile &file, const Geom &part, Owned<StockRecord> &stock) {
  const ParamSection &keys = file.store["Stock"];
  const auto create = [&stock](StockKind kind, const BoundingBox &box, const Vec3 &margin, double offset,
                               Owned<Geom> mesh) {
    return stock_Create(true, kind, box, margin, offset, std::move(mesh), {}, {}, kStockWithoutFile, stock);
  };
  const std::optional<std::string> kind = keys.GetText("StockGeometry");
  if (!kind) return Status::Ok;
  // The tolerance must be present for a stock of any kind, though its value plays no part here.
  if (!file.store["FacetTolerance"].GetNumber("StockFacetingTolerance")) return Status::BadArgument;
  const auto corner = TripleOf(keys, "BoxBasicPointXc", "BoxBasicPointYc", "BoxBasicPointZc");
  const auto size = TripleOf(keys, "BoxLength", "BoxWidth", "BoxHeight");
  const auto margin = TripleOf(keys, "PartBoxXOffset", "PartBoxYOffset", "PartBoxZOffset");
  const double offset = keys.GetNumber("PartOffsetStockValue").value_or(0);
  // A kind whose numbers are missing fails its own test, falls through the others and ends as
  // BadArgument below.
  if (kind == "Box" && corner && size) {
    // The union of two boxes of one point each puts the corners in order even if a length is
    // negative: corner 10 with length -4 spans 6 to 10.
    return create(StockKind::Box, bbox_Union({*corner, *corner}, {*corner + *size, *corner + *size}), {}, 0, {});
  }
  if (kind == "PartBox" && margin) return create(StockKind::PartBox, part.box, *margin, 0, {});
  // An offset that is missing counts as 0 and is refused like one too small to matter.
  if (kind == "PartOffsetStock" && offset > kPointTolerance)
    return create(StockKind::PartOffset, part.box, {}, offset, {});
  if (kind != "ImportStock") return Status::BadArgument;
  const std::string path = file.PathOf("Stock", "ImportStockFileName").value_or("");
  Owned<Geom> mesh;
  QX_TRY(KVBInterface_ReadFile(path, ExtensionOf(path), mesh));
  return create(StockKind::Import, {}, {}, 0, std::move(mesh));
}

// Three words and a count, then a depth on each line.
Status ReadDepthTable(const std::string &path, ElemArray<double> &levels) {
  InputFile file;
  std::string_view line;
  QX_TRY(file.Open(path));
  QX_TRY(file.ReadLine(line));
  // The words are skipped unread; the count is the fourth entry on the same line.
  for (int word = 0; word < 3; ++word) MStr_TakeWord(line);
  const int count = text_TakeInt(line).value_or(0);
  // Counts by the size of the list, which must therefore come in empty. Lines beyond the count are
  // not read.
  while (levels.size() < count) {
    QX_TRY(file.ReadLine(line));
    const std::optional<double> level = text_TakeDouble(line);
    // A line without a number fails the table rather than being skipped, since a lost depth would
    // leave too much for the next cut.
    if (!level) return Status::ReadFailed;
    array_Append(*level, levels);
  }
  // A first line without a count, or with 0, is a failure and not an empty table.
  return count > 0 ? Status::Ok : Status::ReadFailed;
}

// A file that is named must be read, or the whole part would be machined.
Status ReadRegions(const JobFile &file, const MopCutParams &cut, TraceList &regions) {
  const std::optional<std::string> path = file.PathOf("Regions", "RegionsFileName");
  if (!path) return Status::Ok;
  InputFile input;
  QX_TRY(input.Open(*path));
  // The boundaries get the mean of both tolerances: 0.02 and 0.04 give 0.03.
  return aims_fsls_io_ReadBoundaries(input, (cut.intol + cut.outtol) / 2, regions);
}

Status MakeOperation(const JobFile &file, KVBBatchJob &job) {
  constexpr double kFeed = 100;
  const ParamSection &roughing = file.store[kRoughingSection], &pencil = file.store[kPencilSection];
  // The presence of Intol tells which operation is meant, whatever its value. If both sections
  // have it, roughing wins.
  const bool isRoughing = roughing.GetNumber("Intol").has_value();
  if (!isRoughing && !pencil.GetNumber("Intol")) return Status::NoValidData;
  const MopStrategy blocks = isRoughing ? KVBBlocks_ReadRoughing(roughing) : KVBBlocks_ReadPencil(pencil);
  // Has to come before mop_RegionsOf, which makes the operation's regions from this list.
  QX_TRY(ReadRegions(file, blocks.cut, job.regions));

  const MopType roughingType =
      roughing.GetText("ReRoughing") == "On" ? MopType::HorizontalReRoughing : MopType::HorizontalRoughing;
  const MopClearanceParams clearance = KVBBlocks_ReadClearance(file.store["ClearancePlane"]);
  const MopFeedsSpeeds feeds{.engageFeed = kFeed, .cutFeed = kFeed, .retractFeed = kFeed, .transferAtRapid = 1};
  const MopRegions regions = mop_RegionsOf(job.regions);
  // The operation gets the bare address of the tool. Moving the job later moves the owner and not
  // the tool itself, so the address holds.
  mop_SetMillOp(isRoughing ? roughingType : MopType::PencilTracing, isRoughing ? "ROUGH" : "PENCIL", job.tool.get(),
                &blocks.cut, &blocks.entryExit, &clearance, &feeds, &regions, nullptr, job.operation);
  // A pencil tracing is complete here: it has neither stock nor given levels.
  if (!isRoughing) return Status::Ok;
  // Kept and not returned, because a stock that can't be made doesn't stop the job. The part must
  // have been read, as its box is used.
  job.stockStatus = MakeStock(file, *job.part, job.stock);
  if (!KVBBlocks_HasDepthTable(roughing)) return Status::Ok;
  job.operation->cutLevels = MakeOwned<ElemArray<double>>();
  // Here a failure does count: without its depths the operation would cut at other levels, so the
  // whole job is refused.
  return ReadDepthTable(file.PathOf(kRoughingSection, "ZDepthTableFileName").value_or(""), *job.operation->cutLevels);
}

}  // namespace

Status KVBBatchJob_Run(const std::string &path, KVBBatchJob &job) {
  JobFile file{path};
  KVBBatchJob read;
  // A file that can't be restored and a part that can't be read give the same status.
  if (paramstore_Restore(path, file.store) != Status::Ok || ReadPart(file, read.part) != Status::Ok)
    return kJobHasNoPart;
  if (MakeTool(file.store["Tools"], read.tool) != Status::Ok) return kJobHasNoTool;
  if (MakeOperation(file, read) != Status::Ok) return kJobHasNoOperation;
  job = std::move(read);
  return Status::Ok;
}
