#include "kits/pskernel/KernelRig.h"
#include "kits/pskernel/TurnedPart.h"
#include "support/check.h"

namespace {

constexpr double kTolerance = 1e-5;

TEST(FacetsTest, TurnedPartsHaveTheirVolume) {
  Random random;
  KernelRig kernel;
  for (int trial = 0; trial < Trials(200); ++trial) {
    TurnedPart part(random);
    TransmitWriter data;
    const int body = part.AddTo(data);
    SCOPED_TRACE("trial " + std::to_string(trial) + ": " + part.Story());
    kernel.files["part"] = data.Write({.form = TransmitForm::BigEndian, .root = body});
    const std::vector<KernelTag> parts = kernel.Receive("part");
    ASSERT_EQ(parts.size(), 1u) << kernel.reason;
    const FacetFacts facts = kernel.Facet(parts.front(), kTolerance);
    ASSERT_EQ(kernel.error, 0) << kernel.reason;
    EXPECT_EQ(facts.openFins, 0);
    EXPECT_NEAR(facts.volume, part.Volume(), kTolerance * part.Area());
    EXPECT_NEAR(facts.area, part.Area(), 0.01 * part.Area());
  }
}

}  // namespace
