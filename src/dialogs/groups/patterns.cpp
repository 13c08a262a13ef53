/*
 * Describes the groups that choose cut direction, pattern and starting side, and ties them to the
 * cut block. ParallelLines and AreaPattern contain a Direction and read its current code for their
 * pictures, which callbacks work out instead of being fixed when the group is built. An area
 * pattern keeps two starting sides for one stored field, and the chosen pattern decides which of
 * them counts. Two helpers rearrange finished groups without changing their options.
 */
#include "dialogs/groups/patterns.h"

#include "dialogs/pictures/patterns.h"

namespace {

QStringList DirectionTexts(Direction::Wording wording) {
  switch (wording) {
    case Direction::Wording::Short: return {tr("Climb"), tr("Conventional"), tr("Climb/Conventional")};
    case Direction::Wording::Cutting: return {tr("Climb (Down Cutting)"), tr("Conventional (Up Cutting)"), tr("Mixed")};
    default: return {tr("Climb (Down Cut)"), tr("Conventional (Up Cut)"), tr("Mixed")};
  }
}

}  // namespace

Group Direction::Describe(const Ids &ids, std::vector<Cell> pictures) {
  const QStringList texts = DirectionTexts(ids.wording);
  const auto option = [&](int id, const QString &text, CutDirection own) {
    // Covers codes that are neither climb nor conventional: the option named by others is marked
    // for them too. With others set to Climb, a Mixed code shows as climb on a page without a
    // third option. own and others are copied because the callback outlives this call.
    return Option(id, text, cutDirection, own).AlsoWhile([this, own, others = ids.others] {
      return others == own && cutDirection != CutDirection::Climb && cutDirection != CutDirection::Conventional;
    });
  };
  std::vector<Row> rows{{option(ids.climb, texts[0], CutDirection::Climb)},
                        {option(ids.conventional, texts[1], CutDirection::Conventional)}};
  if (ids.mixed != kNoId) rows.push_back({Option(ids.mixed, texts[2], cutDirection, CutDirection::Mixed)});
  return {tr("Cut Direction"), rows, std::move(pictures)};
}

Group Zigzag::Describe(const QString &title) {
  return {title, {{Option(1028, tr("ZigZag"), cutPattern, kZigZag)}, {Option(1027, tr("Zig"), cutPattern, kZig)}}};
}

Group ParallelLines::DescribeDirection(const Direction::Ids &ids) {
  const auto picture = [this] { return kParallelPictures.NumberOf({direction.cutDirection, startSide}); };
  return direction.Describe(ids, {Picture(1068, picture)});
}

Row ParallelLines::StartRow() {
  return {Option(1402, tr("Bottom"), startSide, CutSide::Bottom), Option(1400, tr("Top"), startSide, CutSide::Top)};
}

Ties<MopCutParams> AreaPattern::CutTies() {
  // Loading fills both sides from one field, so a change of pattern finds a value in either.
  // Saving writes only the one Start() picks: startSide for Linear, offsetStart for the rest.
  const Tie<Cut> start{[this](const Cut &cut) { offsetStart = startSide = cut.cutSide; },
                       [this](Cut &cut) { cut.cutSide = Start(); }};
  return {{cutPattern, &Cut::pattern}, start, {cutAngle, &Cut::cutAngle}, {cleanupPass, &Cut::cleanup}};
}

// Where 3D offsets are offered, they share the plain offset's picture and greying; elsewhere the
// code passes through unchanged.
CutPattern AreaPattern::Pictured() const {
  return offers3D && cutPattern == CutPattern::Offset3D ? CutPattern::Offset : cutPattern;
}

Group AreaPattern::DescribePattern(std::vector<Row> offsets) {
  const auto picture = [this] {
    return PatternPicture({Pictured(), direction.cutDirection, Start() != CutSide::Bottom, cleanupPass != 0});
  };
  offsets.push_back({Option(1125, tr("Linear"), cutPattern, CutPattern::Linear)});
  return {tr("Cut Pattern "), std::move(offsets), {Picture(1068, picture)}};
}

Group AreaPattern::DescribeOffset(const QString &label) {
  const std::vector<Combo::Item> starts{{NumberedText(62091, "Inside"), CutSide::Inside},
                                        {NumberedText(62092, "Outside"), CutSide::Outside}};
  return Beside({tr("Offset "), {{Label(label)}, {Combo(1053, starts, offsetStart)}}});
}

Group AreaPattern::DescribeLinear(const Bound &angleBound) {
  return Beside({tr("Linear "),
                 {{Label(tr("Angle of Cuts")), Number(1054, cutAngle).Spin(1148, 1, angleBound)},
                  {Option(1402, tr("Start at Bottom"), startSide, CutSide::Bottom),
                   Option(1400, tr("Start at Top"), startSide, CutSide::Top)},
                  {Check(1138, tr("Cleanup Pass"), cleanupPass)}}});
}

void AreaPattern::UpdateControls() {
  Enable(offsetStart, cutPattern != CutPattern::Linear);
  Enable({cutAngle, startSide, cleanupPass}, Pictured() != CutPattern::Offset && Pictured() != CutPattern::PartOffset);
}

Group InOneRow(Group options) {
  Row all;
  for (const Row &row : options.rows) all.insert(all.end(), row.begin(), row.end());
  options.rows = {all};
  return options;
}

// Flattening first splits rows that hold several cells: two rows of two become four rows of one. A
// group without cells ends up with no rows, whereas InOneRow gives it one empty row.
Group InOneColumn(Group options) {
  const Row all = InOneRow(options).rows[0];
  options.rows.clear();
  for (const Cell &option : all) options.rows.push_back({option});
  return options;
}
