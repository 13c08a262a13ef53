/*
 * Writes small parts in transmit format, receives them through ParaInt and checks the meshes made
 * from them. In most tests a KernelRig holds the files in memory under short names;
 * ParaInt_ReceivePartFile fills the list of bodies, which ParaInt_FacetBodies then turns into a
 * Geom. Sizes in the files are in metres, while the meshes come in millimetres or inches.
 */
#include "Interfaces/ParaInt.h"

#include <filesystem>

#include "Interfaces/readers.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/facts.h"
#include "kits/pskernel/KernelRig.h"
#include "kits/transmit/TransmitBodies.h"
#include "support/check.h"
#include "support/files.h"

namespace {

const Vec3 kLow{-0.01, -0.02, -0.03}, kHigh{0.01, 0.03, 0.05};

// An assembly of two bodies, one of them twice, and a loose body before and after it.
std::string LooseAndPlaced() {
  TransmitWriter data;
  const int box = transmit_AddBox(data, kLow, kHigh), cylinder = transmit_AddCylinder(data, {}, 0.01, 0.02);
  const int assembly = transmit_AddAssembly(
      data, {{.part = box}, {.part = cylinder, .translation = {0.1, 0, 0}}, {.part = box, .translation = {0.2, 0, 0}}});
  const int sphere = transmit_AddSphere(data, {0, 0, 0.1}, 0.01), other = transmit_AddSphere(data, {0, 0, 0.2}, 0.01);
  // The assembly stands between the two spheres, so bodies taken simply in file order would not
  // put both spheres first.
  return data.Write({.root = transmit_AddPartList(data, {sphere, assembly, other})});
}

TEST(ParaIntTest, LooseBodiesComeFirst) {
  KernelRig kernel;
  kernel.files["part"] = LooseAndPlaced();
  std::vector<KernelTag> bodies;
  Owned<Geom> geom;
  ASSERT_OK(ParaInt_ReceivePartFile("part", kPkText, bodies));
  ASSERT_OK(ParaInt_FacetBodies(true, "part", 0.01, bodies, geom));
  std::vector<Vec3> centres;
  for (const Owned<Mesh> &mesh : geom->meshes) centres.push_back(bbox_Centre(mesh->box));
  // Centres in millimetres: the spheres, then the assembly in its own order. The box runs from
  // -0.02 to 0.03 in y and from -0.03 to 0.05 in z, so its centre is (0, 5, 10), and its second
  // copy is moved by 200.
  const std::vector<Vec3> expected{{0, 0, 100}, {0, 0, 200}, {0, 5, 10}, {100, 0, 10}, {200, 5, 10}};
  ASSERT_EQ(centres.size(), expected.size());
  for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_TRUE(IsNear(centres[i], expected[i], 0.02));
  EXPECT_EQ(geom->source, GeomSource::SolidKernel);
  // What was allocated for the kernel has been given back by now, although the meshes are still in
  // use.
  EXPECT_EQ(kernel.allocations, 0);
}

TEST(ParaIntTest, NumbersAreInTheUnitOfThePart) {
  TransmitWriter data;
  // Radius and height are 1 and 2 inches, so the volume is 2 * pi cubic inches, times 25.4 cubed
  // when metric.
  const int root = transmit_AddCylinder(data, {}, 0.0254, 0.0508);
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = root});
  std::vector<KernelTag> bodies;
  ASSERT_OK(ParaInt_ReceivePartFile("part", kPkText, bodies));
  // The bodies are received once and faceted twice, so faceting must leave them as they are.
  for (const bool metric : {true, false}) {
    const double perInch = metric ? kMillimetresPerInch : 1, tolerance = 0.001 * perInch;
    Owned<Geom> geom;
    ASSERT_OK(ParaInt_FacetBodies(metric, std::string(200, 'n'), tolerance, bodies, geom));
    const MeshFacts facts = FactsOf(*geom);
    EXPECT_EQ(geom->metric, metric);
    // The name of 200 letters is cut to 131.
    EXPECT_EQ(geom->meshes.front()->name.size(), 131u);
    EXPECT_EQ(facts.boundaryEdges + facts.flippedEdges, 0);
    EXPECT_NEAR(facts.volume, 2 * kPi * perInch * perInch * perInch, facts.area * tolerance);
    EXPECT_TRUE(IsNear(geom->box.max, {perInch, perInch, 2 * perInch}, 2 * tolerance));
  }
}

TEST(ParaIntTest, APartWithAHoleIsRefusedWithTheReason) {
  TransmitWriter data;
  const int box = transmit_AddBox(data, kLow, kHigh);
  TransmitBody open(data);
  // Three of the four faces of a tetrahedron; the one through corners 1, 2 and 3 is left out.
  open.AddPolyhedron({{0, 0, 0}, {0.01, 0, 0}, {0, 0.01, 0}, {0, 0, 0.01}}, {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}});
  const int lidless = open.Finish();
  KernelRig kernel;
  kernel.files["part"] = data.Write({.root = transmit_AddPartition(data, {box, lidless})});
  std::vector<KernelTag> bodies;
  Owned<Geom> geom;
  ASSERT_OK(ParaInt_ReceivePartFile("part", kPkText, bodies));
  // Receiving accepts the open body and only faceting refuses it. The sound box beside it is not
  // delivered either.
  EXPECT_EQ(ParaInt_FacetBodies(true, "part", 0.01, bodies, geom), Status::KernelFailed);
  EXPECT_EQ(geom, nullptr);
  EXPECT_NE(ParaInt_Reason().find("STEP"), std::string::npos) << ParaInt_Reason();
}

// Not its neighbour, whose name differs in case only; and however long the path is.
TEST(ParaIntTest, ReadsTheFileThatWasChosen) {
  const std::string folder = std::string(200, 'a') + '/' + std::string(200, 'b');
  std::filesystem::create_directories(TempPath(folder));
  TransmitWriter data;
  const int box = transmit_AddBox(data, {}, {0.01, 0.02, 0.03}), sphere = transmit_AddSphere(data, {}, 0.01);
  WriteTempFile(folder + "/part.x_t", data.Write({.root = sphere}));
  const std::string chosen = WriteTempFile(folder + "/part.X_T", data.Write({.root = box}));
  Owned<Geom> geom;
  std::string reason;
  ASSERT_OK(ReadSolidPart(chosen, 0.01, geom, reason)) << reason;
  // The box has 10 * 20 * 30 = 6000 cubic millimetres; the sphere next to it would give about
  // 4189.
  EXPECT_NEAR(FactsOf(*geom).volume, 6000, 1e-3);
}

TEST(ParaIntTest, WhatIsNoPartLeavesTheSessionAlone) {
  KernelRig kernel;
  kernel.files["part"] = LooseAndPlaced();
  kernel.files["other"] = "a letter";
  kernel.files["cut"] = kernel.files["part"].substr(0, 2000);
  std::vector<KernelTag> bodies;
  ASSERT_OK(ParaInt_ReceivePartFile("part", kPkText, bodies));
  EXPECT_EQ(ParaInt_ReceivePartFile("other", kPkText, bodies), Status::KernelFailed);
  // A file that is no part at all fails before the bodies and the three parts of the session are
  // touched.
  EXPECT_EQ(bodies.size(), 5u);
  EXPECT_EQ(kernel.SessionParts().size(), 3u);
  EXPECT_EQ(ParaInt_ReceivePartFile("cut", kPkText, bodies), Status::KernelFailed);
  EXPECT_EQ(ParaInt_Reason(), "The file is damaged.");
  // The cut file does begin like a part, and after its failure the earlier parts are gone from the
  // session too.
  EXPECT_TRUE(kernel.SessionParts().empty());
}

}  // namespace
