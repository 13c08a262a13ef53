/*
 * Checks mill and drill tools from creation through outline to storage. Tools are built from small
 * specs, and their outlines are compared with lists of corners. The Stored overloads write a tool
 * or a list to memory; those bytes are then searched for single fields at fixed offsets or, cut
 * short and patched, fed to the readers as older or damaged files.
 */
#include "cfiles/toolpath/tools/Tool.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/random.h"

namespace {

using Section = std::vector<std::pair<double, double>>;  // radius and height; a corner once

// The outline is expected on the negative X side, so radius 3 at height 20 is the point -3, 0, 20.
// Neighbouring points at one position count as one corner. The size check leaves the function on a
// mismatch, which keeps the last loop inside both lists.
void ExpectSection(const Trace &outline, const Section &expected) {
  std::vector<Vec3> corners;
  for (const TracePoint &point : outline) {
    if (corners.empty() || corners.back() != point.position) corners.push_back(point.position);
    EXPECT_NEAR(Length(point.vector), 1, 1e-12);
  }
  ASSERT_EQ(corners.size(), expected.size());
  for (std::size_t i = 0; i < corners.size(); ++i) {
    EXPECT_TRUE(IsNear(corners[i], {-expected[i].first, 0, expected[i].second}));
  }
}

// Copies the bytes because a field may start at an odd offset such as 133. The caller must keep
// the whole value inside the string.
template <class T>
T At(const std::string &bytes, int offset) {
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

template <class T>
std::string BytesOf(T value) {
  return {reinterpret_cast<const char *>(&value), sizeof value};
}

std::string Stored(const MillToolRecord &tool) {
  OutputFile file;
  EXPECT_OK(MTOOL_Write(file, tool));
  return file.Bytes();
}

std::string Stored(const DrillToolRecord &tool) {
  OutputFile file;
  EXPECT_OK(DTool_Write(file, tool));
  return file.Bytes();
}

std::string Stored(const ToolList &list) {
  OutputFile file;
  EXPECT_OK(Tool_WriteList(file, list));
  return file.Bytes();
}

template <class Record>
Owned<Record> WithLibraryData(Owned<Record> tool) {
  tool->flutes = 3;
  tool->toolNumber = 7;
  tool->adjustRegister = 8;
  tool->cutcomRegister = 9;
  tool->materialIndex = 2;
  tool->zOffset = 1.5;
  tool->shankDiameter = 4;
  tool->coolant = Coolant::Mist;
  tool->material = "HSS";
  tool->comment = "sharp";
  return tool;
}

TEST(DTool, KindAndOutlineFollowFromTheDimensions) {
  using enum DrillToolKind;
  const struct {
    DrillToolSpec spec;
    DrillToolKind kind;
    double shank;
    Section below;
  } cases[] = {
      {{.tipAngle = 118}, Drill, 3, {{3, 3 * std::tan(31 * kRadiansPerDegree)}}},
      {{.threadPitch = 1.25}, Tap, 3, {{3, 0}}},
      {{.threadPitch = -2}, Reamer, 3, {{3, 0}}},
      {{.shankDiameter = 4}, Bore, 2, {{3, 0}}},
      {{.threadPitch = -1, .shankDiameter = 4}, ReverseBore, 2, {{3, 20}, {2, 0}}},
      {{.tipAngle = 90, .tipDiameter = 2, .tipLength = 4}, CenterDrill, 3, {{3, 3}}},
      {{.tipAngle = 90, .tipDiameter = 2, .taperAngle = 45, .tipLength = 4}, CenterDrill, 3, {{3, 6}, {1, 4}, {1, 1}}},
      {{.tipAngle = 90, .tipDiameter = 2, .taperAngle = 90, .tipLength = 4}, CenterDrill, 3, {{3, 4}, {1, 4}, {1, 1}}}};
  // Each case is copied, so the shared dimensions can be filled in here. The 118 degree tip rises
  // at 90 - 59 = 31 degrees, to 3 * tan 31 = 1.8 at radius 3. On the centre drill with the 45
  // degree taper, the tip reaches height 1 at radius 1, the pilot goes on to 4, and the taper adds
  // 2 on its way to radius 3, hence 6.
  for (auto [spec, kind, shank, section] : cases) {
    spec.diameter = 6;
    spec.fluteLength = 20;
    spec.totalLength = 50;
    Owned<DrillToolRecord> tool;
    ASSERT_OK(DTool_Create(spec, tool));
    EXPECT_EQ(tool->kind, kind);
    section.insert(section.begin(), {{0, 50}, {shank, 50}, {shank, 20}});
    section.emplace_back(0, 0);
    ExpectSection(*tool->profile, section);
    // Flutes as long as the whole tool are already too long.
    spec.fluteLength = 50;
    EXPECT_EQ(DTool_Rebuild(spec, *tool), Status::BadArgument);
  }
}

TEST(Tool, HolderSitsOnTheTool) {
  const Owned<Trace> holder = Tool_BuildHolderOutline(50, {40, 16});
  // The 13 corners make 12 lines, and each line brings its own two points: 24.
  EXPECT_EQ(ring_Count(*holder), 24);
  ExpectSection(*holder, {{0, 90},
                          {10, 90},
                          {20, 66},
                          {20, 64},
                          {18, 64},
                          {18, 62},
                          {20, 62},
                          {20, 60},
                          {18, 60},
                          {18, 58},
                          {20, 58},
                          {20, 50},
                          {0, 50}});
  // Point 3 ends the cone from radius 10 at 90 to radius 20 at 66. That line runs along -10, 0,
  // -24, and its outward normal is -12, 0, 5 over 13.
  EXPECT_TRUE(IsNear(ring_GetAt(*holder, 3)->vector, Vec3{-12, 0, 5} / 13));
  EXPECT_FALSE(Tool_BuildHolderOutline(50, {0, 16}));
}

TEST(Tool, FieldsLieWhereFilesHaveThem) {
  const std::string mill = Stored(*WithLibraryData(ParseTool("taper:6:10:1")));
  const std::string drill = Stored(*WithLibraryData(MakeDrill(6)));
  ASSERT_EQ(mill.size(), 1823);
  ASSERT_EQ(drill.size(), 1839);
  using Values = std::vector<std::pair<int, double>>;
  for (const auto &[offset, value] :
       Values{{133, 7}, {185, 7}, {189, 3}, {193, 2}, {455, 1}, {459, 8}, {463, 9}, {1519, 2}}) {
    EXPECT_EQ(At<int>(mill, offset), value) << offset;
  }
  for (const auto &[offset, value] :
       Values{{137, 3}, {145, 1}, {153, 50}, {161, 100}, {169, 10}, {467, 1.5}, {1511, 4}}) {
    EXPECT_EQ(At<double>(mill, offset), value) << offset;
  }
  for (const auto &[offset, value] :
       Values{{133, 20}, {193, 1}, {197, 3}, {201, 2}, {463, 7}, {467, 8}, {1507, 1}, {1519, 2}}) {
    EXPECT_EQ(At<int>(drill, offset), value) << offset;
  }
  for (const auto &[offset, value] : Values{{137, 3}, {153, 48}, {161, 72}, {177, 118}, {475, 1.5}, {1511, 4}}) {
    EXPECT_EQ(At<double>(drill, offset), value) << offset;
  }
  EXPECT_EQ(mill.substr(197, 3) + mill.substr(487, 5) + drill.substr(205, 3) + drill.substr(483, 5),
            "HSSsharpHSSsharp");
}

ToolList OneOfEach() {
  const Owned<Trace> profile = trace_MakeArc3Points({0, 0, 0}, {-3, 1, 0}, {-5, 5, 0});
  // With a 30 degree taper, a corner radius of 5.7735 gives 5.7735 * cos 30 = 5, the tool's
  // radius, which makes the first mill a TaperBall. The last spec only points at the local
  // profile, so it must not be used after this function returns.
  const MillToolSpec specs[] = {{.clockwise = false, .cornerRadius = 5.7735, .taperAngle = 30},
                                {.name = std::string(200, 'n'), .inserts = true, .insertWidth = 2},
                                {.cornerRadius = 5, .shape = MillToolShape::Lollipop},
                                {.shape = MillToolShape::UserDefined, .profile = profile.get()}};
  ToolList list;
  for (MillToolSpec spec : specs) {
    spec.diameter = 10;
    spec.fluteLength = 20;
    spec.totalLength = 50;
    Owned<MillToolRecord> tool;
    EXPECT_OK(MTOOL_Create(spec, tool));
    tool->shankDiameter = 12;  // too wide for a new lollipop
    bslist_Append(Tool_Create(std::move(tool), {30, 20}), list);
  }
  bslist_Append(Tool_Create(WithLibraryData(MakeDrill(6))), list);
  return list;
}

TEST(Tool, ListSurvivesSavingCopyingAndDamage) {
  const ToolList list = OneOfEach();
  const std::string bytes = Stored(list);
  InputFile file(bytes);
  ToolList read;
  ASSERT_OK(Tool_ReadList(5, file, {}, read));
  // Saving the read list again compares all stored fields in one go, and EXPECT_TRUE keeps the raw
  // bytes out of a failure message.
  EXPECT_TRUE(Stored(read) == bytes);
  EXPECT_EQ(read.head->mill->shape, MillToolShape::TaperBall);
  EXPECT_EQ(Tool_GetMaxId(read), bslist_GetLast(list)->drill->id);
  for (const ToolEntry &entry : read) {
    const Owned<ToolEntry> copy = Tool_Copy(entry);
    EXPECT_GT(Tool_Record(*copy).id, Tool_GetMaxId(read));
    EXPECT_TRUE(entry.mill ? copy->mill->outline && copy->holderOutline : bool(copy->drill->profile));
  }

  const auto readList = [](InputFile &damaged) {
    ToolList ignored;
    return Tool_ReadList(5, damaged, {}, ignored);
  };
  ExpectSurvivesDamage(bytes, readList);
  // Each cut is shorter than the full list and must fail as a read. Trials may not return more
  // than the size, or the step would be 0 and the loop would never end.
  for (std::size_t size = 0; size < bytes.size(); size += bytes.size() / Trials(bytes.size())) {
    InputFile cut(bytes.substr(0, size));
    ASSERT_EQ(readList(cut), Status::ReadFailed) << size;
  }
  OutputFile full(std::ssize(bytes) - 1);
  EXPECT_EQ(Tool_WriteList(full, list), Status::WriteFailed);
}

// An older record is the front of today's.
TEST(Tool, ReadsOlderLists) {
  const std::string ball = Stored(*WithLibraryData(ParseTool("ball:10"))), flat = Stored(*ParseTool("flat:4"));
  const std::string oldBore = Stored(*WithLibraryData(MakeDrill(6))).replace(133, 4, BytesOf(12));
  // The shorter cuts fall right behind zOffset, at 467 + 8 = 475 for mills and 475 + 8 = 483 for
  // drills, so the comment is lost. The version 4 cuts keep the comment but end before the shank
  // diameter at 1511.
  for (const auto &[version, millBytes, drillBytes] : {std::tuple{2.5, 475, 483}, {3, 475, 483}, {4, 1511, 1507}}) {
    // The 9 has no record behind it and must be passed over. The flat mill is not wanted, yet it
    // has to be read to its end for the drill behind it to be found.
    InputFile file(BytesOf(4) + BytesOf(0) + ball.substr(0, millBytes) + BytesOf(9) + BytesOf(0) +
                   flat.substr(0, millBytes) + BytesOf(1) + oldBore.substr(0, drillBytes));
    const int wanted[] = {2, 12};
    ToolList list;
    ASSERT_OK(Tool_ReadList(version, file, wanted, list));
    ASSERT_TRUE(file.AtEnd() && bslist_Count(list) == 2);
    for (ToolEntry &entry : list) {
      ASSERT_OK(Tool_SetDefaultHolder(entry));
      const CuttingTool &tool = Tool_Record(entry);
      EXPECT_EQ(tool.id, At<int>(entry.mill ? ball : oldBore, 0));
      EXPECT_EQ(tool.comment, version == 4 ? "sharp" : "");
      EXPECT_EQ(tool.zOffset, 1.5);
      // These records hold neither a holder nor a shank diameter, so both follow from the radius:
      // the drill of radius 3 gets a holder 9 wide and 12 long and a shank of 6.
      EXPECT_EQ(Vec3(entry.holder.diameter, entry.holder.length, tool.shankDiameter), Vec3(3, 4, 2) * tool.radius);
    }
    ExpectSection(*bslist_GetLast(list)->drill->profile, {{0, 72}, {3, 72}, {3, 48}, {3, 0}, {0, 0}});
  }

  const std::string oldest = BytesOf(2) + ball.substr(0, 455) + flat.substr(0, 455);
  InputFile file(oldest);
  ToolList list;
  ASSERT_OK(Tool_ReadOldList(file, {}, list));
  ASSERT_EQ(bslist_Count(list), 2);
  EXPECT_EQ(list.head->mill->direction, SpindleDirection::Clockwise);
  ExpectSurvivesDamage(oldest, [&](InputFile &damaged) { return Tool_ReadOldList(damaged, {}, list); });
}

}  // namespace
