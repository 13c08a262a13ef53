// Who chooses a unit has it until he chooses again, whatever is opened in between.
#include <gtest/gtest.h>

#include "CmdTargets/part/SamplePart.h"
#include "Interfaces/cadfiles.h"
#include "Interfaces/drawingfiles.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/mesh/shapes.h"
#include "cppfiles/document/ControlFile.h"
#include "cppfiles/document/Desk.h"
#include "kits/documents/writers.h"
#include "kits/transmit/TransmitBodies.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

using enum UnitMode;

constexpr double kSolidLength = 50;  // in millimetres

std::string NameOf(UnitMode units) { return units == Inch ? "inch" : "mm"; }

// Beside each file "inch.*" lies the same one in millimetres. Those named "bare" have no unit.
void WriteFiles() {
  OdDbDatabase drawing{.modelSpace = {{}, {{OdDbLine{{}, {30, 0, 0}}}}}};
  // This must come before the loop below sets `metric`: from then on the drawing names a unit.
  WriteTempFile("bare.dxf", DxfOf(drawing));
  WriteTempFile("bare.stl", BinaryStlOf(BoxSoup({{}, {30, 30, 9}})));
  for (const UnitMode units : kUnitModes) {
    drawing.metric = units == Millimetre;
    WriteTempFile(NameOf(units) + ".dxf", DxfOf(drawing));
    PartModel part;
    part.SetUnitMode(units);
    FillSamplePart(part);
    ASSERT_OK(CFileMan(part).WritePart(TempPath(NameOf(units) + ".qxp")));
    ASSERT_OK(CFileMan(part).SaveKnowledgeBase(TempPath(NameOf(units) + ".qkb")));
  }
  const std::string tools = ReadFile(SourcePath("examples/tools.csv"));
  WriteTempFile("mine.csv", tools);
  WriteTempFile("yours.csv", tools);
  WriteTempFile("empty.csv", tools.substr(0, tools.find('\n') + 1));
  TransmitWriter data;
  // Lengths go in here in metres: 50 millimetres become 0.05, and OpenSolid expects 50 back, or 50
  // / 25.4 = 1.9685 in an inch part.
  const int box = transmit_AddBox(data, {}, {kSolidLength / 1000, 0.02, 0.01}),
            root = transmit_AddPartition(data, {box});
  const std::string partition = Wrapped(data.Write({.form = TransmitForm::BigEndian, .root = root}));
  WriteTempFile("solid.sldprt", PackedFileOf({{"Contents/Config-0-Partition", partition}}));
  WriteTempFile("cube.stp", StepCube(kSolidLength));
}

// Somebody works from day to day, opens whatever comes, and chooses a unit now and then.
class Shopfloor {
 public:
  // An earlier version has left a unit and a tool library.
  explicit Shopfloor(Random &source) : random(source) {
    chosen = AnyUnit();
    constexpr const char *kLibraries[] = {"mine.csv", "empty.csv", "gone.csv"};
    if (random.Chance()) library[chosen] = TempPath(kLibraries[random.Int(0, 2)]);
    // `ToolLibrary` has no unit in its key, while DoSomething checks `ToolLibraryEnglish` and
    // `ToolLibraryMetric`. The document has to take the old path over for the unit that was
    // chosen.
    profile = {{"ModelUnits", KeyOf(chosen)}, {"ToolLibrary", library[chosen]}};
    Start();
  }

  // Takes one random step, in which the method also sets `units`, `chosen` and `library` to what
  // the document should now have, then compares the document with them. A new kind of step must
  // keep them up to date too.
  void DoSomething() {
    constexpr void (Shopfloor::*kWays[])() = {&Shopfloor::Start,     &Shopfloor::New,          &Shopfloor::Clear,
                                              &Shopfloor::Choose,    &Shopfloor::Open,         &Shopfloor::OpenBare,
                                              &Shopfloor::OpenSolid, &Shopfloor::OpenStep,     &Shopfloor::Add,
                                              &Shopfloor::Load,      &Shopfloor::LoadTools,    &Shopfloor::RunJobOnFile,
                                              &Shopfloor::Revise,    &Shopfloor::RunJobOnPart, &Shopfloor::Reopen};
    (this->*kWays[random.Int(0, std::ssize(kWays) - 1)])();
    // The trace keeps the text as it is at this moment, so it can only be set after the step has
    // added its words to the log.
    SCOPED_TRACE(log);
    EXPECT_EQ(doc->GetUnitMode(), units);
    EXPECT_EQ(bs_IsMetric(), units == Millimetre);
    EXPECT_EQ(doc->GetConstructionGrid().spacing, doc->settings.gridSpacing[units]);
    // Sends the settings to `profile` through the write callback. A unit that came from a file or
    // a job must not turn up in `ModelUnits`.
    doc->WriteSettings();
    EXPECT_EQ(profile.at("ModelUnits"), KeyOf(chosen));
    EXPECT_EQ(profile["ToolLibraryEnglish"], library.inch);
    EXPECT_EQ(profile["ToolLibraryMetric"], library.millimetre);
  }

 private:
  // What happens.

  void Start() {
    log = "start";
    // The old document goes before the next is made, so there are never two at once. What is
    // remembered passes through `profile`.
    doc.reset();
    DocumentSetup setup = SetupForTests();
    setup.settings.read = [this](const std::string &key) {
      return profile.contains(key) ? std::optional(profile.at(key)) : std::nullopt;
    };
    setup.settings.write = [this](const std::string &key, const std::string &text) { profile[key] = text; };
    doc.emplace(setup);
    units = chosen;
    doc->toolMan.ReadUsualTools();
    EXPECT_EQ(doc->tools.empty(), !HasTools(units));
  }

  void New() {
    log += ", new";
    doc->New();
    stepUnits.reset();
    units = chosen;
  }

  void Clear() {
    log += ", clear";
    doc->DeleteAllOperations();
    doc->database.DeleteObjects(doc->database.GetObjects(kAllObjects), Force::Yes);
  }

  void Choose() {
    // The two comparisons are independent. With an inch part open and millimetres chosen, choosing
    // inches changes nothing in the part, so no word about tools is expected, but it is news for
    // later parts.
    const UnitMode before = std::exchange(units, AnyUnit());
    const bool isNews = std::exchange(chosen, units) != units;
    log += ", choose " + NameOf(units);
    user.answers = {Answer::Yes};
    const RemarkCollector heard;
    doc->ChangeUnits(units);
    const std::string said = remarks_Text(heard.remarks);
    EXPECT_EQ(TellsOfTools(said), units != before && !doc->tools.empty());
    const std::string name = units == Inch ? "inches" : "millimeters";
    EXPECT_EQ(said.find("From now on, new parts are also in " + name + ".") != said.npos, isNews);
  }

  void Open() {
    units = AnyUnit();
    OpenFile(NameOf(units) + (random.Chance() ? ".dxf" : ".qxp"));
  }

  void OpenBare() {
    const bool isOther = units != chosen;
    units = chosen;
    const std::string said = OpenFile(Bare());
    EXPECT_EQ(said.find(chosen == Inch ? "read in inches" : "read in millimeters") != said.npos, isOther);
  }

  void OpenSolid() {
    units = chosen;
    OpenFile("solid.sldprt");
    EXPECT_NEAR(doc->GetGeometryBoundingBox().max.x, units == Inch ? kSolidLength / 25.4 : kSolidLength, 1e-3);
  }

  // In any unit it is as long as it is.
  void OpenStep() {
    units = chosen;
    OpenFile("cube.stp");
    // OpenFile clears `stepUnits`, so this can only be set afterwards.
    stepUnits = units;
    ExpectStepLength();
  }

  // Without operations only the geometry is taken: the part keeps its unit even where `chosen` is
  // another, and the cube must have its length in that unit.
  void Revise() {
    log += ", revise";
    EXPECT_OK(doc->OpenPath(TempPath("cube.stp"), {.operations = false}));
    stepUnits = units;
    ExpectStepLength();
  }

  void Reopen() {
    const std::optional<UnitMode> before = stepUnits;
    EXPECT_OK(doc->SaveTo(TempPath("saved.qxp")));
    OpenFile("saved.qxp");
    // The part can only be converted again if its unit is still that of the import. If Choose has
    // changed it in between, the reset in OpenFile stands, even if the unit is later changed back.
    if (before == units) stepUnits = before;
  }

  void ExpectStepLength() {
    EXPECT_NEAR(doc->GetPartBox().max.x, units == Inch ? kSolidLength / 25.4 : kSolidLength, 1e-9) << log;
  }

  void Add() {
    // Start and Clear leave `stepUnits` as it was. Load lets either unit into a part without
    // objects, so the old value starts to matter when something is added, and has to go before
    // that.
    if (doc->GetObjectCount() == 0) stepUnits.reset();
    const std::string name = Bare();
    log += ", add " + name;
    EXPECT_OK(doc->OpenPath(TempPath(name), {.geometry = false, .operations = random.Chance()}));
  }

  // Into a part of the other unit it doesn't come, unless that can be converted.
  void Load() {
    const UnitMode other = AnyUnit();
    log += ", load " + NameOf(other) + ".qkb";
    // A knowledge base in the other unit fits a part without objects, or one without operations
    // that still has the unit its STEP file was read in. Choose changes `units` but not
    // `stepUnits`, so a part whose unit was changed that way is refused.
    const bool isStep = stepUnits == units && doc->GetOperationRing().empty(),
               fits = other == units || doc->GetObjectCount() == 0 || isStep;
    // In millimetres, to compare across the conversion: 1.9685 inches times 25.4 is 50, and so is
    // 50 times 1 afterwards.
    const double length = doc->GetGeometryBoundingBox().max.x * kMillimetresPer[units];
    EXPECT_EQ(doc->fileMan.LoadKnowledgeBase(TempPath(NameOf(other) + ".qkb")) == Status::Ok, fits);
    if (!fits) return;
    if (isStep && doc->GetObjectCount() > 0) {
      EXPECT_NEAR(doc->GetGeometryBoundingBox().max.x * kMillimetresPer[other], length, 1e-9) << log;
      stepUnits = other;
    }
    units = other;
  }

  // A start in this unit brings them back.
  void LoadTools() {
    const std::string path = TempPath(random.Chance() ? "mine.csv" : "yours.csv");
    log += ", load " + path;
    ToolLibraryCounts counts;
    EXPECT_OK(doc->toolMan.ReadToolLibrary(path, counts));
    library[units] = path;
  }

  void RunJobOnFile() {
    const std::optional<UnitMode> wanted = MaybeUnit();
    const std::string name = Bare();
    RunJob("PartFileName := " + name, wanted);
    stepUnits.reset();
    // The job's unit is for this part alone, so `chosen` stays as it is.
    units = wanted.value_or(chosen);
  }

  void RunJobOnPart() {
    const std::optional<UnitMode> wanted = MaybeUnit();
    // Only an empty part takes its unit from the job or from `chosen`. One with content keeps its
    // own, whatever the job asks.
    if (doc->IsEmpty()) units = wanted.value_or(chosen);
    const int operations = ring_Count(doc->GetOperationRing());
    RunJob("RegionsFileName := bare.dxf", wanted);
    EXPECT_EQ(ring_Count(doc->GetOperationRing()), operations);
  }

  // By what means.

  static std::string KeyOf(UnitMode mode) { return mode == Millimetre ? "1" : "0"; }
  static bool TellsOfTools(const std::string &said) {
    return said.find("The sizes of the tools were not converted") != said.npos;
  }
  UnitMode AnyUnit() { return kUnitModes[random.Int(0, 1)]; }
  std::optional<UnitMode> MaybeUnit() { return random.Chance() ? std::optional(AnyUnit()) : std::nullopt; }
  const char *Bare() { return random.Chance() ? "bare.stl" : "bare.dxf"; }

  // Of the unit's library.
  bool HasTools(UnitMode mode) { return library[mode].ends_with("mine.csv") || library[mode].ends_with("yours.csv"); }

  // Tools of the other unit give way to the library of this one. A part file brings its own.
  std::string OpenFile(const std::string &name) {
    log += ", open " + name;
    const ToolEntry *before = doc->tools.head;
    // Callers set `units` to what the new part will have, while the document still has the old
    // unit here. Going from an inch part with tools to mm.dxf, a metric mine.csv replaces the
    // tools without a remark. With empty.csv they stay, and the remark must say that their sizes
    // were not converted.
    const bool isOther = doc->GetUnitMode() != units, stay = !before || !isOther || !HasTools(units);
    const RemarkCollector heard;
    EXPECT_OK(doc->OpenPath(TempPath(name)));
    stepUnits.reset();
    const std::string said = remarks_Text(heard.remarks);
    if (name.ends_with(".qxp")) return said;
    EXPECT_EQ(doc->tools.head == before, stay) << log;
    EXPECT_EQ(TellsOfTools(said), before && isOther && stay) << log;
    return said;
  }

  void RunJob(const std::string &step, std::optional<UnitMode> wanted) {
    std::string job = "[Job]\n" + step + '\n';
    if (wanted) job += std::string("ModelUnits := ") + (*wanted == Inch ? "0" : "1") + '\n';
    log += ", job " + job;
    std::FILE *console = std::fopen("/dev/null", "w");
    EXPECT_EQ(RunControlFile(WriteTempFile("job.txt", job), *doc, {console, console}), BatchResult::Done);
    std::fclose(console);
  }

  Random &random;
  User user;
  // Declared before `doc` and so destroyed after it, because the document's settings callbacks
  // reach in here.
  std::map<std::string, std::string> profile;
  std::optional<CLumDoc> doc;
  UnitMode chosen = Millimetre, units = Millimetre;  // of new parts, and of the open one
  std::optional<UnitMode> stepUnits;                 // in which a part from a STEP file has its size
  PerUnit<std::string> library;
  std::string log;
};

TEST(Units, OnlyWhatWasChosenOutlivesAPart) {
  WriteFiles();
  Random random;
  for (int day = Trials(20); day > 0; --day) {
    Shopfloor shopfloor(random);
    for (int step = 0; step < 20; ++step) shopfloor.DoSomething();
  }
}

}  // namespace
