/*
 * Drives the kernel's C interface with data that each test builds node by node in memory. The data
 * goes from a TransmitWriter, through Write, into the rig's named files or a memory stream, and
 * receiving it gives tags. The tests then check placed bodies, facets, errors and their reasons,
 * and what is left behind: session parts, open files and allocations. Callbacks are registered for
 * the session, so a test that sets one also takes it back.
 */
#include "kits/pskernel/pskernel.h"

#include <algorithm>
#include <chrono>

#include "cfiles/base/geometry/Affine.h"
#include "kits/pskernel/KernelRig.h"
#include "kits/transmit/TransmitBodies.h"
#include "support/check.h"
#include "support/damage.h"

namespace {

constexpr double kTolerance = 1e-9;
// The sides differ (0.02, 0.05 and 0.08) and the middle is off the origin in y and z, so swapped
// axes or a lost mirroring in z change the box that comes out.
const Vec3 kLow{-0.01, -0.02, -0.03}, kHigh{0.01, 0.03, 0.05};

TEST(KernelTest, GivesThePartsThatStandByThemselves) {
  TransmitWriter data;
  const int loose = transmit_AddBox(data, kLow, kHigh);
  const int held = transmit_AddBox(data, kLow, kHigh), alsoHeld = transmit_AddSphere(data, {}, 0.01);
  const int inner = transmit_AddAssembly(data, {{.part = held}, {.part = alsoHeld, .isPlain = true}});
  // Inner holds two bodies and stands here twice, and held comes once more, which makes 2 + 2 + 1
  // = 5 placed bodies.
  const int outer = transmit_AddAssembly(data, {{.part = inner}, {.part = inner}, {.part = held}});
  // All five parts are listed, but three of them are also placed in an assembly, so outer and
  // loose are the two to be given, in the order of the list.
  const int root = transmit_AddPartList(data, {held, alsoHeld, inner, outer, loose});
  KernelRig kernel;
  kernel.files["all"] = data.Write({.root = root});
  const std::vector<KernelTag> parts = kernel.Receive("all");
  ASSERT_EQ(parts.size(), 2u) << kernel.reason;
  EXPECT_EQ(kernel.SessionParts(), parts);
  EXPECT_EQ(kernel.openFiles, 0);
  std::int32_t kind = 0;
  EXPECT_EQ(PK_ENTITY_ask_class(parts[0], &kind), 0);
  EXPECT_EQ(kind, 5008);
  EXPECT_EQ(kernel.PlacedBodies(parts[0]).size(), 5u);
  EXPECT_EQ(PK_ENTITY_ask_class(parts[1], &kind), 0);
  EXPECT_EQ(kind, 5006);
  EXPECT_EQ(PK_ENTITY_delete(2, parts.data()), 0);
  EXPECT_TRUE(kernel.SessionParts().empty());
  EXPECT_EQ(PK_ENTITY_delete(1, parts.data()), kPkBadArgument);
  EXPECT_EQ(kernel.allocations, 0);
}

TEST(KernelTest, APartitionHasItsBodies) {
  TransmitWriter data;
  const int root = transmit_AddPartition(data, {transmit_AddBox(data, kLow, kHigh), transmit_AddSphere(data, {}, 1)});
  KernelRig kernel;
  kernel.files["partition"] = data.Write({.form = TransmitForm::BigEndian, .root = root});
  KernelTag partition = 0, *bodies = nullptr;
  std::int32_t count = 0;
  ASSERT_EQ(PK_PARTITION_receive("partition", nullptr, &partition), 0);
  ASSERT_EQ(PK_PARTITION_ask_bodies(partition, &count, &bodies), 0);
  EXPECT_EQ(std::vector<KernelTag>(bodies, bodies + count), kernel.SessionParts());
  EXPECT_EQ(count, 2);
  // The array belongs to the caller, who gives it back to the kernel; the bodies go when their
  // partition is deleted.
  PK_MEMORY_free(bodies);
  EXPECT_EQ(PK_ENTITY_delete(1, &partition), 0);
  EXPECT_TRUE(kernel.SessionParts().empty());
}

// Its stream gives only what is there as a whole.
struct MemoryStream {
  // Static, because lambdas without captures have nowhere else to keep their state. There is thus
  // one stream at a time.
  static inline std::string bytes;
  static inline std::size_t position;

  static PkApplio Callbacks() {
    PkApplio applio{};
    applio.openRead = [](const char *, int *stream) {
      *stream = 1;
      position = 0;
      return 0;
    };
    applio.readBytes = [](int, int count, unsigned char *items) {
      // A request past the end is refused without moving the position: with 100 bytes left, asking
      // for 4096 gives 13 and no bytes, and a smaller request can still fetch the rest.
      if (bytes.size() - position < static_cast<std::size_t>(count)) return 13;
      std::copy_n(bytes.data() + position, count, items);
      position += count;
      return 0;
    };
    applio.close = [](int) { return 0; };
    return applio;
  }
};

TEST(KernelTest, ReadsDataThatTheApplicationHolds) {
  TransmitWriter data;
  std::vector<int> bodies;
  for (int i = 0; i < 50; ++i) bodies.push_back(transmit_AddBox(data, kLow, kHigh));
  KernelRig kernel;
  MemoryStream::bytes = data.Write({.form = TransmitForm::BigEndian, .root = transmit_AddPartition(data, bodies)});
  ASSERT_GT(MemoryStream::bytes.size(), 100'000u);
  const PkApplio applio = MemoryStream::Callbacks();
  PK_SESSION_register_applio(&applio);
  const PkPartitionReceiveOptions options{.version = 2, .form = kPkApplioPartition};
  KernelTag partition = 0;
  EXPECT_EQ(PK_PARTITION_receive("XmitData", &options, &partition), 0);
  EXPECT_EQ(kernel.SessionParts().size(), bodies.size());
  // Without callbacks the same name and options must be refused.
  PK_SESSION_register_applio(nullptr);
  EXPECT_EQ(PK_PARTITION_receive("XmitData", &options, &partition), kPkBadArgument);
}

TEST(KernelTest, SaysWhyItRefusesData) {
  TransmitWriter ring;
  const int first = transmit_AddAssembly(ring, {{.part = 1}}), second = transmit_AddAssembly(ring, {{.part = first}});
  // Node 1 is the first assembly's instance, as it was added first. Pointing it at second closes
  // the ring: second holds first, which holds second.
  ring.Set(1, XField::Part, second);
  TransmitWriter growing;
  int assembly = transmit_AddAssembly(growing, {});
  // Each turn doubles the placements, so the innermost assembly stands there 2^60 times. It is
  // empty, so no count of bodies would reveal it.
  for (int i = 0; i < 60; ++i) assembly = transmit_AddAssembly(growing, {{.part = assembly}, {.part = assembly}});
  TransmitWriter flat;
  // The third row repeats the first, so the matrix has no volume and would press the box flat.
  const int flattened =
      transmit_AddAssembly(flat, {{.part = transmit_AddBox(flat, kLow, kHigh), .rows = {kAxisX, kAxisY, kAxisX}}});
  TransmitWriter box;
  transmit_AddBox(box, kLow, kHigh);
  // The body is the last node that its Finish adds, so the count of nodes is also the number of
  // the root.
  const std::string good = box.Write({.root = box.Count()});
  std::string old = good;
  // Six characters replace six, so the bytes behind them stay where they are. If the text were not
  // found, replace would throw.
  old.replace(old.find("_13006"), 6, "_12006");
  const struct {
    std::string bytes;
    int error;
    std::string reason;
  } cases[] = {
      {ring.Write({.root = second}), kPkDamaged, "The file is damaged."},
      {growing.Write({.root = assembly}), kPkDamaged, "The file is damaged."},
      {flat.Write({.root = flattened}), kPkDamaged, "The file is damaged."},
      {good.substr(0, good.size() / 2), kPkDamaged, "The file is damaged."},
      {"", kPkDamaged, "The file is damaged."},
      {std::string(1 << 20, 'x'), kPkDamaged, "The file is damaged."},
      {old, kPkTooOld, "The file's format is too old. Please export the part as STEP."},
  };
  // One rig serves all cases, so anything a refused file left behind could show up in the next
  // one.
  KernelRig kernel;
  for (const auto &[bytes, error, reason] : cases) {
    kernel.files["part"] = bytes;
    EXPECT_TRUE(kernel.Receive("part").empty());
    EXPECT_EQ(kernel.error, error);
    EXPECT_EQ(kernel.reason, reason);
    EXPECT_TRUE(kernel.SessionParts().empty());
    EXPECT_EQ(kernel.openFiles, 0);
  }
  EXPECT_TRUE(kernel.Receive("missing").empty());
  EXPECT_EQ(kernel.error, kPkCannotOpen);
  kernel.files["part"] = good;
  EXPECT_EQ(kernel.Receive("part").size(), 1u);
  EXPECT_EQ(kernel.reason, "");
}

// Few lines of data can place a body so often that no memory would hold it.
TEST(KernelTest, CopiesMustFitIntoMemory) {
  TransmitWriter data;
  int part = transmit_AddSphere(data, {}, 0.01);
  // Fourteen doublings place the one sphere 2^14 = 16384 times.
  for (int i = 0; i < 14; ++i) part = transmit_AddAssembly(data, {{.part = part}, {.part = part}});
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = part});
  const std::vector<KernelTag> bodies = kernel.PlacedBodies(kernel.Receive("part").front());
  ASSERT_EQ(bodies.size(), 1u << 14);
  EXPECT_GT(kernel.Facet(bodies.front(), 1e-3).facets, 0);
  kernel.Facet(bodies.front(), 1e-6);
  EXPECT_EQ(kernel.reason, "There is not enough memory.");
}

TEST(KernelTest, SurvivesDamage) {
  TransmitWriter data;
  const int box = transmit_AddBox(data, kLow, kHigh);
  const int inner = transmit_AddAssembly(data, {{.part = box}, {.part = box, .isPlain = true}});
  const int root = transmit_AddPartList(data, {transmit_AddAssembly(data, {{.part = inner}, {.part = box}})});
  KernelRig kernel;
  ExpectSurvivesDamage(data.Write({.root = root}), [&](InputFile &file) {
    std::string &bytes = kernel.files["part"];
    bytes.resize(file.Size());
    QX_TRY(file.Read(bytes.data(), bytes.size()));
    // Damaged data may still be received. Its parts are deleted at once, so that the checks after
    // the last round find an empty session.
    for (const KernelTag part : kernel.Receive("part")) {
      EXPECT_EQ(PK_ENTITY_delete(1, &part), 0);
    }
    return kernel.error == 0 ? Status::Ok : Status::KernelFailed;
  });
  EXPECT_TRUE(kernel.SessionParts().empty());
  EXPECT_EQ(kernel.allocations, 0);
}

TEST(KernelTest, TellsTheVersionFromTheStart) {
  TransmitWriter data;
  transmit_AddBox(data, kLow, kHigh);
  KernelRig kernel;
  kernel.files["part"] = data.Write({.withHeader = true});
  std::int32_t version = 0;
  EXPECT_EQ(PK_PART_receive_version("part", kPkText, &version), 0);
  EXPECT_EQ(version, 30);
  EXPECT_EQ(PK_PART_receive_version("missing", kPkText, &version), kPkCannotOpen);
}

// Where a box is that one instance after the other has turned, mirrored, scaled and moved.
TEST(KernelTest, PlacesBodiesAtAnyDepth) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(20); ++trial) {
    TransmitWriter data;
    int part = transmit_AddBox(data, kLow, kHigh);
    Affine whole;
    for (int depth = 0; depth < 3; ++depth) {
      const CoordFrame frame = random.Frame(0.1);
      const double mirror = random.Chance() ? -1 : 1, scale = random.Chance() ? 1 : random.Real(0.5, 2);
      part = transmit_AddAssembly(data, {{.part = part,
                                          .rows = {frame.axes.x, frame.axes.y, frame.axes.z * mirror},
                                          .translation = frame.origin,
                                          .scale = scale}});
      const auto move = [&](const Vec3 &v) {
        return Vec3{Dot(frame.axes.x, v), Dot(frame.axes.y, v), mirror * Dot(frame.axes.z, v)} * scale;
      };
      // The scale also stretches the translation: 0.1 at scale 2 moves by 0.2. The new step stands
      // on the left, since the outer assembly acts after the inner ones.
      whole = Affine{move(kAxisX), move(kAxisY), move(kAxisZ), frame.origin * scale} * whole;
    }
    BoundingBox box;
    // The bits of i choose the corner: 5 is binary 101 and takes the high x, the low y and the
    // high z.
    for (int i = 0; i < 8; ++i) {
      bbox_AddPoint(box, whole({(i & 1 ? kHigh : kLow).x, (i & 2 ? kHigh : kLow).y, (i & 4 ? kHigh : kLow).z}));
    }
    kernel.files["part"] = data.Write({.root = part});
    const std::vector<KernelTag> parts = kernel.Receive("part");
    ASSERT_EQ(parts.size(), 1u) << kernel.reason;
    const std::vector<KernelTag> bodies = kernel.PlacedBodies(parts.front());
    ASSERT_EQ(bodies.size(), 1u);
    const FacetFacts facts = kernel.Facet(bodies.front());
    ASSERT_EQ(kernel.error, 0) << kernel.reason;
    EXPECT_EQ(facts.facets, 12);
    EXPECT_EQ(facts.openFins, 0);
    EXPECT_TRUE(IsNear(facts.box.min, box.min, kTolerance));
    EXPECT_TRUE(IsNear(facts.box.max, box.max, kTolerance));
    const Vec3 size = kHigh - kLow;
    // The determinant is negative after an odd number of mirrorings, but the volume must stay
    // positive. Scales of 2, 1 and 1 give 8 times the box's 0.00008.
    const double stretch = std::abs(Dot(Cross(whole.x, whole.y), whole.z));
    EXPECT_NEAR(facts.volume, size.x * size.y * size.z * stretch, kTolerance);
  }
}

TEST(KernelTest, FacetsCloserOnDemand) {
  TransmitWriter data;
  const int sphere = transmit_AddSphere(data, {0.1, 0.2, 0.3}, 0.05);
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = sphere});
  const std::vector<KernelTag> parts = kernel.Receive("part");
  ASSERT_EQ(parts.size(), 1u);
  for (const double tolerance : {1e-3, 1e-4, 1e-5}) {
    const FacetFacts facts = kernel.Facet(parts.front(), tolerance);
    ASSERT_EQ(kernel.error, 0) << kernel.reason;
    const double volume = 4 * kPi / 3 * 0.05 * 0.05 * 0.05;
    EXPECT_EQ(facts.openFins, 0);
    // Facets with their corners on a sphere lie inside it, so the volume falls short, by at most a
    // layer as thick as the tolerance: at 1e-3 about 3.1e-5 of 5.2e-4.
    EXPECT_LT(facts.volume, volume);
    EXPECT_NEAR(facts.volume, volume, facts.area * tolerance);
  }
  EXPECT_EQ(kernel.allocations, 0);
}

TEST(KernelTest, CancelEndsItSoon) {
  // Static, so that the callback can read it without a capture.
  static std::chrono::steady_clock::time_point cancelTime;
  TransmitWriter data;
  const int sphere = transmit_AddSphere(data, {}, 1);
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = sphere});
  const std::vector<KernelTag> parts = kernel.Receive("part");
  ASSERT_EQ(parts.size(), 1u);
  cancelTime = std::chrono::steady_clock::now() + std::chrono::milliseconds(300);
  // The callback says yes from 300 ms on, so that the cancel arrives while the facets are being
  // made.
  PK_SESSION_register_cancel([] { return std::chrono::steady_clock::now() > cancelTime; });
  kernel.Facet(parts.front(), 1e-7);  // would take minutes
  EXPECT_EQ(kernel.error, kPkCancelled);
  EXPECT_LT(std::chrono::steady_clock::now() - cancelTime, std::chrono::seconds(1));
  // The callback would go on saying yes, so it has to go before the kernel can facet again.
  PK_SESSION_register_cancel(nullptr);
  EXPECT_GT(kernel.Facet(parts.front(), 1e-3).facets, 0) << kernel.reason;
}

}  // namespace
