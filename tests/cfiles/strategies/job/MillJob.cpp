/*
 * Reads a machining job from text, one statement a line, and builds the part, stock, tools and
 * operations it describes. Read splits the text and hands each line to ReadStatement, which finds
 * the reader for its first word; the readers fill a shared Reading. Order matters: an operation
 * takes the tool, regions and machine in force when it is named, and fields and checks go to the
 * latest operation. Failures are thrown from the readers, and Read adds the number of the line.
 */
#include "cfiles/strategies/job/MillJob.h"

#include <algorithm>
#include <filesystem>

#include "Interfaces/readers.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/machining/MopProgramPath.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/machining/fields.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/job/jobregions.h"
#include "cfiles/strategies/job/jobsolids.h"
#include "cfiles/strategies/job/placing.h"
#include "cfiles/toolpath/files/clsread.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/RegionFile.h"
#include "support/files.h"

namespace {

void Check(Status status, const std::string &subject) {
  if (status != Status::Ok) Words::Fail(subject + ": " + std::string(status_Message(status).text));
}

MopFeedsSpeeds StartingFeeds(bool metric) {
  // Dividing by 25 gives round feeds in inches: a cut feed of 600 becomes 24.
  const double unit = metric ? 1 : 25;
  return {.spindleSpeed = 5000,
          .plungeFeed = 1200 / unit,  // as a new part has it, twice the cut feed
          .approachFeed = 200 / unit,
          .engageFeed = 300 / unit,
          .cutFeed = 600 / unit,
          .retractFeed = 800 / unit,
          .departureFeed = 500 / unit,
          .transferAtRapid = 1};
}

// Only one group of blocks is filled: rotation, hole with holeAux, or strategy. Code that uses a
// block has to ask whether it is there, as ReadOperation does with strategy.
MopBlocks DefaultBlocks(MopType type, bool metric) {
  MopBlocks blocks{.clearance = MopClearanceParams{}, .feeds = StartingFeeds(metric)};
  if (type == MopType::RotateTable) {
    blocks.rotation.emplace();
  } else if (mop_GetCategory(type) == MopCategory::HoleMaking) {
    blocks.hole = mop_HoleDefaults(type, metric);
    blocks.holeAux = mop_HoleAuxDefaults(metric);
  } else {
    blocks.strategy = MopStrategy{mop_EntryExitDefaults(type, metric), mop_CutDefaults(type, metric)};
  }
  return blocks;
}

// The job so far, and what holds for the operations that follow.
struct Reading {
  std::filesystem::path folder;
  MillJob job;
  // Points to traces that job.curves owns.
  MopRegions regions;
  // regionsUsed is set once an operation has taken the regions, so that the next region statement
  // starts a new set.
  bool regionsUsed = false, placed = false;
  int statements = 0;

  // Takes the rest of the line, so a name may contain spaces. A relative path starts from folder;
  // an absolute one replaces it.
  std::string Path(Words &words) const { return folder / words.Rest(); }
  JobOperation &Operation() {
    if (job.operations.empty()) Words::Fail("no operation has begun");
    return job.operations.back();
  }
  ToolEntry &LastTool() {
    if (!bslist_GetLast(job.tools)) Words::Fail("no tool has been named");
    return *bslist_GetLast(job.tools);
  }
  // Adds to the regions in force; the callers clear them first where a new set begins. The
  // pointers are collected before the list passes to job.curves, which leaves it empty.
  void AddRegions(TraceList list) {
    for (Trace *trace : mop_RegionsOf(list)) regions.push_back(trace);
    bslist_AppendList(std::move(list), job.curves);
    regionsUsed = false;
  }
};

void ReadUnits(Words &words, Reading &reading) {
  // Tolerances and default sizes depend on the unit, so anything read earlier would have been
  // built in millimetres.
  if (reading.statements > 0) Words::Fail("units must be the first statement");
  if (!words.Take("inch")) Words::Fail("the only other unit is inch");
  reading.job.metric = false;
  bs_SetUnitTolerances(false);
}

Owned<Geom> ReadMeshFile(Words &words, const Reading &reading) {
  const std::string path = reading.Path(words);
  const auto fits = [&](const MeshFormat &format) { return bs_HasExtension(path, format.extension); };
  const auto format = std::ranges::find_if(MeshFormats(), fits);
  if (format == MeshFormats().end()) Words::Fail(path + " has no known ending");
  Owned<Geom> part;
  Check(format->read(path, part), path);
  if (!part || !bbox_IsValid(part->box)) Words::Fail(path + " holds no triangles");
  // The numbers in the file are taken to be in the job's unit; they are not converted.
  part->metric = reading.job.metric;
  return part;
}

void ReadPart(Words &words, Reading &reading) { reading.job.part = ReadMeshFile(words, reading); }

// Adds to the geometry it is given and creates one only for null, so successive solid statements,
// or a part followed by solids, make up one part.
Owned<Geom> WithSolids(Owned<Geom> geom, Words &words, bool metric) {
  if (!geom) geom = geom_Create(metric, GeomSource::Built);
  for (const Soup &solid : TakeSolids(words)) geom_AddMesh(MeshOf(solid), *geom);
  return geom;
}

void ReadSolid(Words &words, Reading &reading) {
  MillJob &job = reading.job;
  job.part = WithSolids(std::move(job.part), words, job.metric);
}

void ReadStock(Words &words, Reading &reading) {
  MillJob &job = reading.job;
  const bool isFile = words.Take("mesh");
  if (isFile || words.Take("solid")) {
    Owned<Geom> mesh = isFile ? ReadMeshFile(words, reading) : WithSolids(nullptr, words, job.metric);
    return Check(
        stock_Create(job.metric, StockKind::Import, {}, {}, {}, std::move(mesh), {}, {}, kStockWithoutFile, job.stock),
        "the stock");
  }
  // Uses the part's box as it is now; solids that come later do not enlarge the stock.
  if (const std::optional<double> offset = words.Named("offset")) {
    if (!job.part) Words::Fail("the job has no part yet");
    return Check(stock_Create(job.metric, StockKind::PartOffset, job.part->box, {}, offset, {}, {}, {},
                              kStockWithoutFile, job.stock),
                 "the stock");
  }
  if (!words.Take("box")) Words::Fail("a stock is a box, a mesh or an offset");
  Check(stock_Create(job.metric, StockKind::Box, words.Box(), {}, {}, {}, {}, {}, kStockWithoutFile, job.stock),
        "the stock");
}

// Each operation copies the machine when it begins, so this holds for later operations and not for
// earlier ones.
void ReadRotary(Words &words, Reading &reading) {
  const std::string axis = words.Word();
  if (axis != "x" && axis != "y") Words::Fail("the rotary axis is x or y");
  MachineRecord &machine = reading.job.machine;
  machine.kind = MachineKind::FourAxis;
  machine.primaryAxis = axis == "x" ? kAxisX : kAxisY;
  machine.primaryCentre = words.Point();
}

// Replaces the regions in force, used or not; after "none" the operations that follow have no
// regions.
void ReadRegions(Words &words, Reading &reading) {
  reading.regions.clear();
  if (words.Take("none")) return;
  const std::string path = reading.Path(words);
  TraceList list;
  int duplicates = 0;
  Check(trace_ReadRegionFile(path, list, duplicates), path);
  reading.AddRegions(std::move(list));
}

void ReadRegion(Words &words, Reading &reading) {
  // Regions named in a row add up until an operation takes them: A, B, operation gives it both,
  // and a C after it starts anew. Operations with no region between them share the same set.
  if (reading.regionsUsed) reading.regions.clear();
  reading.AddRegions(TakeFigure(words));
}

void ReadTool(Words &words, Reading &reading) {
  MillJob &job = reading.job;
  const std::string text = words.Word();
  // Flutes are as long as the part is high, but at least 50, or 2 in inches: a part 80 high gives
  // 80. The part must be named before the tool to have this effect.
  const double usual = std::max(job.metric ? 50.0 : 2.0, job.part ? bbox_Size(job.part->box).z : 0);
  const double flutes = words.Named("flutes").value_or(usual);
  const std::optional<double> shank = words.Named("shank"), inserts = words.Named("inserts");
  // A length of 0 or less makes no tool, and fails below like a text that cannot be parsed.
  Owned<ToolEntry> tool = flutes > 0 ? ParseToolEntry(text, flutes) : nullptr;
  if (!tool) Words::Fail("\"" + text + "\" makes no tool");
  if (shank) Check(tool->mill ? GiveShank(*shank, usual, *tool->mill) : Status::BadArgument, "the shank");
  if (inserts) Check(tool->mill ? GiveInserts(*inserts, *tool->mill) : Status::BadArgument, "the inserts");
  CuttingTool &record = Tool_Record(*tool);
  // Tools are numbered from 1 in the order they are named; the count is taken before this one is
  // appended.
  record.toolNumber = record.adjustRegister = record.cutcomRegister = bslist_Count(job.tools) + 1;
  bslist_Append(std::move(tool), job.tools);
}

void ReadOperation(Words &words, Reading &reading) {
  const std::string key = words.Word();
  const auto kind = std::ranges::find(operations_Kinds(), key, &OperationKind::key);
  if (kind == operations_Kinds().end()) Words::Fail("there is no operation \"" + key + "\"");
  Owned<MopRecord> record = MakeOwned<MopRecord>();
  // Assigns only the blocks, which are a base of the record; the record's own members are set
  // after it.
  static_cast<MopBlocks &>(*record) = DefaultBlocks(kind->type, reading.job.metric);
  record->type = kind->type;
  record->name = kind->name;
  // Null if the operation takes no tool or none has been named yet.
  record->tool = kind->tool == ToolNeed::None ? nullptr : bslist_GetLast(reading.job.tools);
  mop_SetRegions(*record, reading.regions);
  // Looks at the operations before this one, so it must run before the record is appended to the
  // list.
  if (record->strategy) job_ClearRoughing(OperationsOf(reading.job), reading.job.metric, *record);
  reading.regionsUsed = true;
  reading.job.operations.push_back({.kind = &*kind, .record = std::move(record), .machine = reading.job.machine});
}

void ReadHolder(Words &words, Reading &reading) {
  ToolEntry &tool = reading.LastTool();
  // Braces make the two numbers be read from left to right, which the arguments of a call would
  // not ensure.
  const HolderSize size{words.Number(), words.Number()};
  const double reach = words.Number();
  // Written as a negation so that a size that is not a number fails too.
  if (!(size.diameter > 0 && size.length > 0 && reach > 0)) Words::Fail("a holder's sizes are above 0");
  Check(MountInHolder(size, reach, tool), "the holder");
}

// Has two meanings. Right after a reverse post operation that has no file yet, it names the file
// to be read when the job runs. Otherwise it reads the file now and adds an operation whose
// toolpath is given; that one has its file, so another program statement adds one more.
void ReadProgram(Words &words, Reading &reading) {
  // Static because operations keep its address.
  static const OperationKind kGiven{MopType::ReversePostMilling, "program", "Program", ToolNeed::Any};
  std::vector<JobOperation> &operations = reading.job.operations;
  const std::string path = reading.Path(words);
  if (!operations.empty() && operations.back().kind->type == kGiven.type && operations.back().programFile.empty()) {
    operations.back().programFile = path;
    return Check(mop_SetProgramPath(path, operations.back().record->strategy->cut), path);
  }
  Owned<MopRecord> record = MakeOwned<MopRecord>();
  record->type = kGiven.type;
  record->name = kGiven.name;
  record->tool = &reading.LastTool();
  int faultyLines = 0;
  Check(cls_ReadClFile(path, record->toolpath, faultyLines), path);
  // A given toolpath with lost lines would be judged as if it were whole, so reading stops.
  if (faultyLines > 0) Words::Fail(path + text_Format(" has %d faulty lines", faultyLines));
  operations.push_back({.kind = &kGiven, .record = std::move(record), .programFile = path, .isGiven = true});
}

void ReadModel(Words &words, Reading &reading) {
  const std::string name = words.Word();
  if (name != "voxel" && name != "polygonal" && name != "map") Words::Fail("there is no model \"" + name + "\"");
  const double quality = words.AtEnd() ? 1 : words.Number();
  // Accepts whole numbers only: 2.5 fails by the comparison with its floor, so the conversion to
  // int below loses nothing.
  if (!(quality >= 1 && quality <= 10) || quality != std::floor(quality)) Words::Fail("the quality is one of 1 to 10");
  JobSimulation &simulation = reading.job.simulation;
  simulation.kind = name == "map" ? CutSimKind::HeightMap : CutSimKind::Kit;
  simulation.polygonal = name == "polygonal";
  simulation.quality = int(quality);
}

void ReadCompare(Words &words, Reading &reading) {
  reading.job.simulation.compareTolerance = words.Number();
  if (!(reading.job.simulation.compareTolerance > 0)) Words::Fail("the tolerance is above 0");
}

void ReadLevels(Words &words, Reading &reading) {
  Owned<ElemArray<double>> &levels = reading.Operation().record->cutLevels;
  // A new array each time, so a second levels statement replaces the first. The loop reads before
  // it asks for the end, and so demands at least one number.
  levels = MakeOwned<ElemArray<double>>();
  do {
    array_Append(words.Number(), *levels);
  } while (!words.AtEnd());
}

void ReadHelix(Words &words, Reading &reading) {
  if (!words.Take("records")) Words::Fail("\"records\" is missing");
  reading.job.aptOptions = kAptHelixRecords | kAptSpiralRecords;
}

// Words that ReadStatement looks up once it has ruled out checks and blocks of fields. A row with
// "placed" only sets a flag, as the placing has to wait until the whole job is read.
const struct Statement {
  std::string_view word;
  void (*read)(Words &, Reading &);
} kStatements[] = {
    {"units", ReadUnits},     {"part", ReadPart},
    {"solid", ReadSolid},     {"stock", ReadStock},
    {"regions", ReadRegions}, {"region", ReadRegion},
    {"tool", ReadTool},       {"operation", ReadOperation},
    {"holder", ReadHolder},   {"program", ReadProgram},
    {"model", ReadModel},     {"compare", ReadCompare},
    {"levels", ReadLevels},   {"helix", ReadHelix},
    {"rotary", ReadRotary},   {"placed", [](Words &, Reading &reading) { reading.placed = true; }},
};

void ReadStatement(std::string_view line, Reading &reading) {
  Words words(line);
  const std::string word = words.Word();
  // Checks are kept as written, to be read later; like the fields below, they get the whole line
  // with its first word.
  if (word == "shape" || word == "expect" || word == "cell") {
    reading.Operation().checks.emplace_back(line);
  } else if (IsBlockName(word)) {
    if (!SetField(line, *reading.Operation().record)) Words::Fail("no field of the operation takes this");
  } else {
    const Statement *statement = std::ranges::find(kStatements, word, &Statement::word);
    if (statement == std::end(kStatements)) Words::Fail("there is no statement \"" + word + "\"");
    statement->read(words, reading);
    words.End();
  }
}

Reading Read(std::string_view text, const std::string &folder) {
  // Tolerances are global and an earlier job may have left them in inches.
  bs_SetUnitTolerances(true);
  Reading reading{folder};
  for (int number = 1; !text.empty(); ++number) {
    const std::string_view whole = text.substr(0, text.find('\n'));
    // Cuts off a remark before trimming, so a line with nothing else counts as empty.
    const std::string_view line = MStr_Trimmed(whole.substr(0, whole.find('#')));
    // The last line may lack its newline; then size + 1 would go past the end, and min keeps it
    // within the text.
    text.remove_prefix(std::min(whole.size() + 1, text.size()));
    // Empty lines count for the line number but not as statements, so remarks may stand above
    // units.
    if (line.empty()) continue;
    try {
      ReadStatement(line, reading);
    } catch (const std::runtime_error &failure) {
      Words::Fail(text_Format("line %d: %s", number, failure.what()));
    }
    ++reading.statements;
  }
  return reading;
}

}  // namespace

// Lists the operations before end, or the whole list if end is null or not in this job. The
// records still belong to the job, so the pointers must not outlive it.
std::vector<const MopRecord *> OperationsOf(const MillJob &job, const JobOperation *end) {
  std::vector<const MopRecord *> records;
  for (const JobOperation &operation : job.operations) {
    if (&operation == end) break;
    records.push_back(operation.record.get());
  }
  return records;
}

MillJob ReadJob(std::string_view text, const std::string &folder) {
  Reading reading = Read(text, folder);
  if (reading.placed) {
    // Reads the text again instead of copying the job, because operations point to tools and
    // curves of their own job. The job kept here stays as written while the other is moved.
    reading.job.written = std::make_unique<MillJob>(Read(text, folder).job);
    PlaceOddly(reading.job);
  }
  return std::move(reading.job);
}

MillJob ReadJobFile(const std::string &path) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  const std::string text = ReadFile(path);
  // A byte order mark would otherwise stick to the first word, and no statement would match it.
  const std::size_t start = text.starts_with(kByteOrderMark) ? kByteOrderMark.size() : 0;
  // Files named in the job are looked for beside the job file.
  return ReadJob(text.substr(start), std::filesystem::path(path).parent_path());
}
