/*
 * Checks that machine records survive being written and read, and that the rotary angles worked
 * out for a machine really turn the tool to the wanted direction. The archive tests look at sizes,
 * at single fields and at damaged bytes. The others solve for a frame and then either turn the
 * tool back through the result or look at the letters, the angles and the status.
 */
#include "cfiles/machining/Machine.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/random.h"

namespace {

TEST(Machine, SurvivesSavingAndDamage) {
  // The kind 7 is deliberately none that reading accepts: it comes back as ThreeAxis.
  const MachineRecord machine{9, MachineKind{7}, {1, 2, 3}, {4, 5, 6}, kAxisZ, {7, 8, 9}, kAxisY, false, true, 120};
  OutputFile out;
  ASSERT_OK(Machine_WriteChunk(out, machine));
  ASSERT_EQ(out.Bytes().size(), 244);
  double gage = 0;
  // Copied out because 164 is no multiple of 8, so a double can't be read in place there.
  std::memcpy(&gage, &out.Bytes()[164], sizeof gage);
  EXPECT_EQ(gage, 120);

  InputFile in(out.Bytes());
  MachineRecord read;
  ASSERT_OK(Machine_ReadChunk(in, read));
  EXPECT_EQ(read.kind, MachineKind::ThreeAxis);
  OutputFile again;
  ASSERT_OK(Machine_WriteChunk(again, read));
  // Only what follows the first four bytes has to come back the same.
  EXPECT_EQ(again.Bytes().substr(4), out.Bytes().substr(4));
  ExpectSurvivesDamage(out.Bytes(), [&](InputFile &file) { return Machine_ReadChunk(file, read); });
}

TEST(Machine, ReadsTheOlderForm) {
  OutputFile out;
  archive_WriteAll(out, 1, 1, Vec3{1, 2, 3});
  // The two numbers and the centre take 4 + 4 + 24 = 32 bytes, and zeros fill the form up to 152.
  // The primary axis expected below therefore can't come from the file.
  archive_WriteZeros(152 - 32, out);
  InputFile in(out.Bytes());
  MachineRecord read;
  ASSERT_OK(Machine_Read(in, read));
  EXPECT_TRUE(in.AtEnd() && read.kind == MachineKind::FourAxis);
  EXPECT_EQ(read.primaryAxis, kAxisY);
  EXPECT_EQ(read.primaryCentre, Vec3(1, 2, 3));
  ExpectSurvivesDamage(out.Bytes(), [&](InputFile &file) { return Machine_Read(file, read); });
}

// The way back: tilting about the secondary axis and then turning about the primary gives the tool's direction.
TEST(Machine, BothCandidatesBringTheToolAlongTheFrame) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const MachineRecord machine{
        .kind = MachineKind::FiveAxis, .primaryAxis = kAxisZ, .secondaryAxis = random.Chance() ? kAxisY : kAxisX};
    const Matrix3 frame = random.Frame(0).axes;
    RotarySolution solution;
    ASSERT_OK(machine_SolveRotaryAngles(frame, machine, solution));
    EXPECT_EQ(solution.primaryLetter, RotaryLetter::C);
    for (const RotaryAngles &angles : solution.candidates) {
      // The order matters: the secondary axis is given as it stands before the primary one has
      // turned.
      const Vec3 tilted = bs_RotateVector(kAxisZ, machine.secondaryAxis, angles.secondary);
      ASSERT_TRUE(IsNear(bs_RotateVector(tilted, kAxisZ, angles.primary), frame.z, 1e-5)) << machine.secondaryAxis;
      // Given the angles of one candidate, the choice must fall on that candidate again.
      EXPECT_EQ(machine_PickRotarySolution(angles, solution).primary, angles.primary);
    }
  }
}

TEST(Machine, DoesNotTurnWithoutNeedOrMeans) {
  MachineRecord machine{.kind = MachineKind::FiveAxis, .primaryAxis = kAxisZ, .secondaryAxis = kAxisY};
  RotarySolution solution;
  ASSERT_OK(machine_SolveRotaryAngles({kAxisY, -kAxisX, kAxisZ}, machine, solution));
  // The frame is turned by 90 degrees about Z, but its z axis is already the tool's, so the table
  // may stay where it is.
  EXPECT_EQ(solution.candidates[1].primary, 0);
  machine.noRotarySolution = true;
  // This frame's z axis lies along X and would need a tilt, but the flag forbids one and the
  // solver still succeeds.
  ASSERT_OK(machine_SolveRotaryAngles({kAxisY, kAxisZ, kAxisX}, machine, solution));
  EXPECT_EQ(solution.candidates[0].secondary, 0);
  machine.secondaryAxis = kAxisZ;
  // With both axes along Z the tool could never be tilted, and that is refused although the flag
  // is still set.
  EXPECT_EQ(machine_SolveRotaryAngles({}, machine, solution), Status::BadArgument);
}

TEST(Machine, ATableAboutYIsCalledBWhereverTheUnusedAxisLies) {
  // Includes the primary axis itself and a zero vector. On a machine with four axes neither may
  // cause a failure or take the letter B away from the table.
  for (const Vec3 &unused : {kAxisX, kAxisY, kAxisZ, Vec3{}}) {
    RotarySolution solution;
    ASSERT_OK(machine_SolveRotaryAngles({kAxisY, kAxisZ, kAxisX},
                                        {.kind = MachineKind::FourAxis, .primaryAxis = kAxisY, .secondaryAxis = unused},
                                        solution));
    EXPECT_EQ(solution.primaryLetter, RotaryLetter::B);
    EXPECT_NE(solution.secondaryLetter, RotaryLetter::B);
  }
}

}  // namespace
