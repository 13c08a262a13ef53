// Which way the passes run, and where they start.
#pragma once

#include "dialogs/groups/Section.h"

// "Cut Direction". Without the id of the third option there are two.
class Direction : public Section {
 public:
  enum class Wording {
    Cuts,    // "Climb (Down Cut)", "Conventional (Up Cut)", "Mixed"
    Short,   // "Climb", "Conventional", "Climb/Conventional"
    Cutting  // "Climb (Down Cutting)", "Conventional (Up Cutting)"
  };
  struct Ids {
    int climb = 1069, conventional = 1070, mixed = 1071;
    Wording wording = Wording::Cuts;
    std::optional<CutDirection> others = std::nullopt;  // what another code cuts like; else it shows no choice
  };

  using Section::Section;

  CutDirection cutDirection = CutDirection::Climb;

  Group Describe(const Ids &ids, std::vector<Cell> pictures = {});

 private:
  Ties<Cut> CutTies() override { return {{cutDirection, &Cut::cutDirection}}; }
};

// "ZigZag" or "Zig".
class Zigzag : public Section {
 public:
  static constexpr std::int32_t kZigZag = 0, kZig = 1;

  using Section::Section;

  std::int32_t cutPattern = kZigZag;
  bool OneWay() const { return cutPattern == kZig; }

  Group Describe(const QString &title);

 private:
  Ties<Cut> CutTies() override { return {Recoded(cutPattern, &Cut::finishStepoverMode)}; }
  void UpdateControls() override { Enable(cutPattern, true); }
};

// "Cut Direction" and "Start Side" of parallel passes over the part.
class ParallelLines : public Section {
 public:
  template <class Owner>
  explicit ParallelLines(Owner &owner) : Section(owner), direction(owner) {}

  Direction direction;
  CutSide startSide = CutSide::Bottom;

  Group DescribeDirection(const Direction::Ids &ids);
  Row StartRow();

 private:
  Ties<Cut> CutTies() override { return {{startSide, &Cut::cutSide}}; }
};

// Lines or offsets that fill an area: "Cut Pattern", and below it "Cut Direction", "Offset" and "Linear".
class AreaPattern : public Section {
 public:
  template <class Owner>
  explicit AreaPattern(Owner &owner) : Section(owner), direction(owner) {}

  Direction direction;
  CutPattern cutPattern = CutPattern::Linear;
  CutSide offsetStart = CutSide::Inside, startSide = CutSide::Bottom;  // one field, which the pattern's own fills
  double cutAngle = 0;
  std::int32_t cleanupPass = 0;
  bool offers3D = false;

  // `offsets` are the rows of the options besides "Linear".
  Group DescribePattern(std::vector<Row> offsets);
  Group DescribeDirection() { return direction.Describe({1049, 1048, 1383}); }
  Group DescribeOffset(const QString &label);
  Group DescribeLinear(const Bound &angleBound);

 private:
  Ties<Cut> CutTies() override;
  void UpdateControls() override;
  CutSide Start() const { return cutPattern == CutPattern::Linear ? startSide : offsetStart; }
  CutPattern Pictured() const;
};

// The same options side by side.
Group InOneRow(Group options);
// And one below the other.
Group InOneColumn(Group options);
