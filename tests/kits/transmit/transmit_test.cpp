/*
 * Writes data with TransmitWriter, decodes it with TransmitData and checks what comes back. One
 * test fills nodes of all types that have a layout with random values and compares them field by
 * field. The others start from Box(), a partition of a box and a sphere, and spoil a field, the
 * format's name or the bytes, to see the data refused or at least survived. Numbers of the writer
 * and indices of the file differ by firstIndex - 1, which the comparison reckons back.
 */
#include "kits/transmit/Transmit.h"

#include <cmath>

#include "kits/transmit/TransmitBodies.h"
#include "kits/transmit/TransmitLayout.h"
#include "support/check.h"
#include "support/damage.h"

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr TransmitForm kForms[] = {TransmitForm::Text, TransmitForm::BigEndian, TransmitForm::MarkedBigEndian,
                                   TransmitForm::MarkedLittleEndian, TransmitForm::LittleEndian};

// Whole numbers fill the width their code has in binary, but 'c' and 'u' stay within 0 to 127,
// which a signed byte holds. Reals stay below 1000, since places beyond that are refused.
double RandomNumber(char code, Random &random) {
  switch (code) {
    case 'c': return random.Int(0, 127);
    case 'l': return random.Int(0, 1);
    case 'u': return random.Int(0, 127);
    case 'n':
    case 'w': return random.Int(-32768, 32767);
    case 'd':
    case 't': return random.Int(std::numeric_limits<int>::min(), std::numeric_limits<int>::max());
    default: return random.Chance(0.1) ? kNaN : random.Real(-1, 1) * random.Magnitude(1e-9, 999);
  }
}

// Links within a part must make sense; those to geometry may lead anywhere.
bool MayLeadAnywhere(XField field) {
  using enum XField;
  return std::ranges::count(std::initializer_list{Surface, Curve, Basis, Spine, Supports, Surfaces, Chart, Start, End,
                                                  Nurbs, BCurve, Blend, ControlPoints, Mults, Knots},
                            field) > 0;
}

void SetAtRandom(TransmitWriter &data, int node, const TransmitField &field, Random &random) {
  // Left unset, the link is written as 0 and leads nowhere.
  if (field.code == 'p' && !MayLeadAnywhere(field.use)) return;
  const int count = field.count == TransmitField::kVariable ? random.Int(0, 9) : std::max(field.count, 1);
  std::vector<double> values(count * field.Numbers());
  for (double &value : values) {
    value = field.code == 'p' ? random.Int(0, data.Count()) : RandomNumber(field.code, random);
  }
  if (field.Numbers() == 3 && !values.empty() && std::isnan(values[0])) values[1] = values[2] = kNaN;
  // A vector is set as a whole or not at all, because text has a single mark for an unset one:
  // {NaN, 2, 3} would lose its 2 and 3. The sum is NaN as soon as one part is.
  for (std::size_t i = 0; i + 2 < values.size() && field.Numbers() == 3; i += 3) {
    if (std::isnan(values[i] + values[i + 1] + values[i + 2])) values[i] = values[i + 1] = values[i + 2] = kNaN;
  }
  data.Set(node, field.use, values);
}

// One of each type that has a layout, after those that lead there.
TransmitWriter EveryType(Random &random) {
  TransmitWriter data;
  // All nodes are added before any is filled, so Count() is final and random links can lead
  // forwards too. Types start at 2 because 1 ends the data.
  for (int type = 2; type < 255; ++type) {
    if (transmit_BaseLayout(type)) data.Add(static_cast<XType>(type));
  }
  for (int node = 1, type = 2; type < 255; ++type) {
    const std::vector<TransmitField> *layout = transmit_BaseLayout(type);
    if (!layout) continue;
    for (const TransmitField &field : *layout) {
      if (field.use != XField::None || field.count == TransmitField::kVariable) SetAtRandom(data, node, field, random);
    }
    // Counts just the types with a layout, to keep in step with the numbers that Add gave.
    ++node;
  }
  return data;
}

void ExpectSame(const TransmitWriter &written, const TransmitStyle &style, const TransmitData &read) {
  ASSERT_EQ(std::ssize(read.Nodes()), written.Count());
  EXPECT_EQ(read.Root(), read.Find(style.root + style.firstIndex - 1));
  for (int number = 1; number <= written.Count(); ++number) {
    const TransmitNode *node = read.Find(number + style.firstIndex - 1);
    ASSERT_TRUE(node);
    for (int i = 1; i < kTransmitFieldCount; ++i) {
      const XField field{static_cast<std::uint8_t>(i)};
      const std::vector<double> &values = written.Get(number, field);
      if (values.empty()) continue;
      for (std::size_t item = 0; item < values.size(); ++item) {
        const TransmitNode *target = node->Link(field, item);
        // With a firstIndex of 40'000, a link to node 3 is read as 40'002 and reckoned back to 3.
        const double value = target ? target->Index() - style.firstIndex + 1 : node->Number(field, item);
        // A link written as 0 has no target, and asked for as a number it may be NaN; that counts
        // as the same.
        if (std::isnan(value) && (std::isnan(values[item]) || values[item] == 0)) continue;
        ASSERT_EQ(value, values[item]) << "field " << i << " of type " << static_cast<int>(node->Type());
      }
    }
  }
}

TEST(TransmitTest, EveryFormAndLayoutGivesWhatWasWritten) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    const TransmitWriter data = EveryType(random);
    for (const TransmitForm form : kForms) {
      const bool withLayouts = random.Chance(0.8);
      // The higher first indices begin just below 32'767, where a binary index grows from one word
      // to two.
      const TransmitStyle style{.form = form,
                                .firstIndex = random.Chance() ? 1 : random.Int(32'700, 2'000'000),
                                .root = random.Int(1, data.Count()),
                                .withHeader = random.Chance(),
                                .withLayouts = withLayouts,
                                .userWords = random.Int(0, 2),
                                .edits = withLayouts && random.Chance(0.8) ? &random : nullptr};
      TransmitData read;
      ASSERT_OK(read.Decode(data.Write(style))) << "trial " << trial << ", form " << static_cast<int>(form);
      // A failed ASSERT in ExpectSame leaves just that function; this ends the test as well.
      ASSERT_NO_FATAL_FAILURE(ExpectSame(data, style, read)) << "trial " << trial;
    }
  }
}

TransmitWriter Box() {
  TransmitWriter data;
  // The partition is the last node, so tests that need it as the root pass Count().
  transmit_AddPartition(data, {transmit_AddBox(data, {0, 0, 0}, {1, 2, 3}), transmit_AddSphere(data, {}, 1)});
  return data;
}

// With the default firstIndex of 1 the index read is also the writer's number, fit for Set. The
// type must occur in the data.
int FirstOf(XType type, const TransmitWriter &data) {
  TransmitData read;
  EXPECT_OK(read.Decode(data.Write({.root = data.Count()})));
  return std::ranges::find(read.Nodes(), type, &TransmitNode::Type)->Index();
}

TEST(TransmitTest, WhatMakesNoSenseIsRefused) {
  const struct {
    const char *what;
    XType type;
    XField field;
    TransmitValue value;
  } cases[] = {
      {"a link to nowhere", XType::Face, XField::Surface, 1'000'000},
      {"a link to the wrong type", XType::Face, XField::FirstLoop, 1},
      {"a chain that is a ring", XType::Shell, XField::Next, FirstOf(XType::Shell, Box())},
      {"two fins before the same one", XType::Fin, XField::Forward, FirstOf(XType::Fin, Box())},
      {"a place beyond 1000 m", XType::Point, XField::P, Vec3{0, 0, 1000.1}},
      {"a number that isn't finite", XType::Sphere, XField::Radius, INFINITY},
  };
  // Box() gives the same numbers each time, so those found while listing the cases fit the box
  // made here. A shell whose Next is itself is the shortest ring.
  for (const auto &[what, type, field, value] : cases) {
    TransmitWriter data = Box();
    data.Set(FirstOf(type, data), field, value);
    for (const TransmitForm form : kForms) {
      TransmitData read;
      EXPECT_EQ(read.Decode(data.Write({.form = form, .root = data.Count()})), Status::ReadFailed) << what;
      EXPECT_EQ(read.Problem(), "The file is damaged.");
      EXPECT_EQ(read.Root(), nullptr);
    }
  }
}

TEST(TransmitTest, AnOldFormIsNamed) {
  std::string bytes = Box().Write();
  // The new text is as long as the old, since the name's length stands before it. The name ends at
  // character 55, so the line end after 80 doesn't split it.
  bytes.replace(bytes.find("_13006"), 6, "_12006");
  TransmitData read;
  EXPECT_EQ(read.Decode(bytes), Status::Unsupported);
  EXPECT_NE(read.Problem().find("too old"), std::string::npos);
}

// Every node can be asked for everything.
void AskAll(const TransmitData &data) {
  double sum = 0;
  for (const TransmitNode &node : data.Nodes()) {
    for (int i = 0; i < kTransmitFieldCount; ++i) {
      const XField field{static_cast<std::uint8_t>(i)};
      sum += node.Flag(field) + node.Letter(field) + node.Numbers(field).size();
      // Asks for one item beyond the last, too.
      for (std::size_t item = 0; item <= node.Count(field); ++item) {
        const TransmitNode *target = node.Link(field, item);
        sum += target ? target->Index() : 0;
      }
    }
  }
  EXPECT_FALSE(std::isnan(sum));
}

TEST(TransmitTest, SurvivesDamage) {
  for (const TransmitForm form : {TransmitForm::Text, TransmitForm::BigEndian}) {
    Random random;
    const TransmitWriter data = Box();
    const std::string good = data.Write({.form = form, .root = data.Count(), .edits = &random});
    ExpectSurvivesDamage(good, [](InputFile &file) {
      std::string bytes(file.Size(), '\0');
      QX_TRY(file.Read(bytes.data(), bytes.size()));
      TransmitData read;
      const Status status = read.Decode(bytes);
      // Comes before the status is returned, so data that Decode refused must bear the questions
      // as well.
      AskAll(read);
      return status;
    });
  }
}

}  // namespace
