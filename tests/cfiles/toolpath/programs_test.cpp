// Thousands of short random programs, edited, written and read: does the tool still do what it should?
#include <functional>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/edit/clscleanup.h"
#include "cfiles/toolpath/edit/clscopies.h"
#include "cfiles/toolpath/edit/clsreverse.h"
#include "cfiles/toolpath/files/clsarchive.h"
#include "cfiles/toolpath/tracer.h"

namespace {

// It serves wherever text is on one side of a comparison, since writing the text has rounded the
// positions there.
constexpr double kTextTolerance = 1e-3;  // six decimals of an axis, times the radius, over a short chord

// `check` gets a program and what it does. Whatever it leaves must do the same when written as text.
void ForRandomPrograms(const std::function<void(Random &, ClsToolpath &, const Deeds &)> &check) {
  Random random;
  // A failure ends the loop after its own trial, so the report is about one program.
  for (int trial = Trials(2000); trial > 0 && !testing::Test::HasFailure(); --trial) {
    const Owned<ClsToolpath> toolpath = RandomProgram(random);
    SCOPED_TRACE(Outline(*toolpath));
    check(random, *toolpath, TraceRecords(*toolpath));
    // Both sides are traced afresh: the edited program is held against its own text, not against
    // the deeds from before the edit.
    EXPECT_TRUE(SameDeeds(TraceText(TextOf(*toolpath)), TraceRecords(*toolpath), kTextTolerance)) << Outline(*toolpath);
  }
}

// The outline printed here is that of the edited program; the scoped trace adds the one from
// before.
#define EXPECT_DOES(toolpath, deeds) EXPECT_TRUE(SameDeeds(TraceRecords(toolpath), deeds)) << Outline(toolpath)

// Moves the ends and the arc middles only. Speed, hole depth and spindle stay, so a test that uses
// it also claims that the edit left these alone.
Deeds Mapped(Deeds deeds, const std::function<Vec3(const Vec3 &)> &map) {
  for (Deed &deed : deeds) {
    deed.to = map(deed.to);
    if (deed.arcMiddle) deed.arcMiddle = map(*deed.arcMiddle);
  }
  return deeds;
}

Deeds Moved(const Deeds &deeds, const Vec3 &vector) {
  return Mapped(deeds, [&](const Vec3 &point) { return point + vector; });
}

// Takes its first list by value, so the deeds a test adds to are still whole for its next use.
Deeds operator+(Deeds a, const Deeds &b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// Whether the program does the parts in order, with nothing between them but straight moves that drill nothing.
// How the start of a part is reached is up to these, unless it is a hole.
testing::AssertionResult DoesLinked(const ClsToolpath &toolpath, const std::vector<Deeds> &parts) {
  const Deeds all = TraceRecords(toolpath);
  auto at = all.begin();
  for (Deeds part : parts) {
    // An arc or a hole is never a link. Before a part that starts with a hole every straight move
    // may be skipped; before another part only those that end away from its first position, so
    // with a first position of 1,2,3 the search stops at the move that arrives there.
    const auto isLink = [&](const Deed &deed) {
      return !deed.arcMiddle && !deed.holeDepth && (part[0].holeDepth || Distance(deed.to, part[0].to) > 1e-7);
    };
    at = std::find_if_not(at, all.end(), isLink);
    // Checked before the first move is read below, which would otherwise lie past the end when
    // nothing is left.
    if (all.end() - at < std::ssize(part)) return testing::AssertionFailure() << "too short: " << Outline(toolpath);
    // The link decides how the first position is reached, so its speed and spindle are taken over
    // from the trace and cannot differ. For a hole they are compared.
    if (!part[0].holeDepth) part[0].speed = at->speed, part[0].spindle = at->spindle;
    if (auto same = SameDeeds({at, at + std::ssize(part)}, part); !same) return same << " in " << Outline(toolpath);
    at += std::ssize(part);
  }
  // One move may be left over after the last part; two or more fail.
  return all.end() - at <= 1 ? testing::AssertionSuccess() : testing::AssertionFailure() << "too long";
}

// The first writing may round the positions, but the second must give the very same characters, so
// nothing may drift when a program is read and written repeatedly.
TEST(RandomPrograms, TextThatIsReadAndWrittenAgainStaysTheSame) {
  ForRandomPrograms([](Random &, ClsToolpath &toolpath, const Deeds &deeds) {
    const std::string text = TextOf(toolpath);
    const Owned<ClsToolpath> read = ReadText(text);
    EXPECT_TRUE(SameDeeds(TraceRecords(*read), deeds, kTextTolerance));
    EXPECT_EQ(TextOf(*read), text);
  });
}

TEST(RandomPrograms, CopiedSavedAndOpenedTheyGiveTheSameText) {
  // Kept outside the loop, so each trial copies and reads over the program of the trial before,
  // and anything left behind from that one would show in the text.
  Owned<ClsToolpath> copy;
  ForRandomPrograms([&](Random &, ClsToolpath &toolpath, const Deeds &) {
    cls_CopyToolpath(toolpath, copy);
    OutputFile saved;
    ASSERT_OK(cls_WriteToolpath(*copy, saved));
    InputFile file(saved.Bytes());
    ASSERT_OK(cls_ReadToolpath(file, copy));
    EXPECT_EQ(TextOf(*copy), TextOf(toolpath));
  });
}

// Exact comparison is enough, because the tracer stores this very constant for a rapid move.
bool IsRapid(const Deed &deed) { return deed.speed == kRapidSpeed; }

// But what comes down by it never does so at rapid.
TEST(RandomPrograms, ReversedEachMoveRunsBackAtItsSpeed) {
  ForRandomPrograms([](Random &, ClsToolpath &toolpath, const Deeds &deeds) {
    // The speeds expected after one reversal and after two. A rapid rise becomes a descent the
    // first time and so gets the plunge feed, which it then keeps. A rapid descent rises at rapid
    // after the first reversal and comes down again after the second, so by then either one has
    // the plunge feed.
    Deeds once = deeds, twice = deeds;
    for (std::size_t i = 1; i < deeds.size(); ++i) {
      const double rise = deeds[i].to.z - deeds[i - 1].to.z;
      // Moves to or from a hole are left at the speed they had.
      if (!IsRapid(deeds[i]) || deeds[i].holeDepth || deeds[i - 1].holeDepth) continue;
      if (rise > 1e-6) once[i].speed = kTracedFeeds.plunge;
      if (std::abs(rise) > 1e-6) twice[i].speed = kTracedFeeds.plunge;
    }
    Deeds backwards(deeds.rbegin(), deeds.rend());
    for (std::size_t i = 0; i < deeds.size(); ++i) {
      // A move belongs to the way between two positions, so reversing shifts it by one. With 4
      // deeds, backwards[1] runs from deeds[3] to deeds[2] and takes speed, arc and spindle from
      // move 3. The first position has no way before it and takes those of deed 0.
      const Deed &way = once[i == 0 ? 0 : deeds.size() - i];
      // The hole depth stays with its position, since a hole is drilled at a place and not on a
      // way.
      backwards[i] = {backwards[i].to, way.speed, way.arcMiddle, backwards[i].holeDepth, way.spindle};
    }
    // A repeated position next to a hole is a move one way and none the other.
    const std::string outline = Outline(toolpath);
    // The tracer drops repeated positions, which shows as a count of moves above the deeds, with
    // an arc reckoned as two. Programs with holes are compared after one reversal only when the
    // counts agree; after two reversals all are compared.
    const bool comparable =
        outline.find("CYCLE") == std::string::npos ||
        cls_CountMoves(toolpath) ==
            std::ssize(deeds) + std::ranges::count_if(deeds, [](auto &deed) { return deed.arcMiddle.has_value(); });
    cls_ReverseToolpath(toolpath);
    if (comparable) {
      EXPECT_DOES(toolpath, backwards);
    }
    cls_ReverseToolpath(toolpath);
    EXPECT_DOES(toolpath, twice);
  });
}

// The arc middles are mapped like any other point, so an arc that keeps its ends but bulges to the
// wrong side fails. Mirroring needs this: it turns the sense of an arc round, and an axis that was
// merely mirrored would put the middle on the other side.
TEST(RandomPrograms, TransformedArcsAreTheImagesOfTheArcs) {
  ForRandomPrograms([](Random &random, ClsToolpath &toolpath, const Deeds &deeds) {
    const Vec3 pivot = random.Point(30), axis = random.Direction(), shift = random.Point(30);
    // One factor serves all three axes, which keeps circles circular.
    const double angle = random.Real(-7, 7), factor = random.Real(0.5, 2);
    const int plane = random.Int(0, 2);
    cls_Rotate(toolpath, pivot, axis, angle);
    cls_Mirror(toolpath, MirrorPlane{plane}, pivot);
    cls_Translate(toolpath, shift);
    ASSERT_OK(cls_Scale(toolpath, {factor, factor, factor}));
    EXPECT_DOES(toolpath, Mapped(deeds, [&](const Vec3 &point) {
                  Vec3 turned = bs_RotateVector(point - pivot, axis, angle);
                  // Plane 0 turns z round, plane 1 y and plane 2 x.
                  turned[2 - plane] *= -1;
                  // The steps follow the order of the calls above: the scaling comes last and is
                  // about the origin, so it multiplies the pivot and the shift too.
                  return (pivot + turned + shift) * factor;
                }));
  });
}

TEST(RandomPrograms, CopiesWithoutLinksDoWhatTheFirstDoes) {
  ForRandomPrograms([](Random &random, ClsToolpath &toolpath, const Deeds &deeds) {
    const auto turned = [&](double angle) {
      return Mapped(deeds, [&](const Vec3 &point) { return bs_RotateVector(point, kAxisZ, angle); });
    };
    if (const int choice = random.Int(0, 2); choice == 0) {
      ASSERT_OK(cls_RotateCopies(2, {}, kAxisZ, 1, toolpath));
      EXPECT_DOES(toolpath, deeds + turned(1) + turned(2));
    } else if (choice == 1) {
      ASSERT_OK(cls_AppendMirroredCopy(toolpath, MirrorPlane::YZ, {}));
      EXPECT_DOES(toolpath, deeds + Mapped(deeds, [](const Vec3 &p) { return Vec3{-p.x, p.y, p.z}; }));
    } else {
      // With `true` the copies run along y first: 0,300 comes before 200,0. The linked test below
      // passes `false` and expects x first.
      ASSERT_OK(cls_InstanceXY(99, true, {2, 2, 200, 300}, toolpath));
      EXPECT_DOES(toolpath,
                  deeds + Moved(deeds, {0, 300, 0}) + Moved(deeds, {200, 0, 0}) + Moved(deeds, {200, 300, 0}));
    }
  });
}

TEST(RandomPrograms, LinkedCopiesDoWhatTheFirstDoes) {
  ForRandomPrograms([](Random &random, ClsToolpath &toolpath, const Deeds &deeds) {
    const auto at = [&](double x, double y, double z) { return Moved(deeds, {x, y, z}); };
    if (const int choice = random.Int(0, 2); choice == 0) {
      // Two copies are added to the original, at once and twice the vector.
      ASSERT_OK(cls_CopyAlongVector(2, {1, 2, 3}, toolpath));
      EXPECT_TRUE(DoesLinked(toolpath, {deeds, at(1, 2, 3), at(2, 4, 6)}));
    } else if (choice == 1) {
      ASSERT_OK(cls_InstanceXY(999, false, {2, 2, 200, 300}, toolpath));
      EXPECT_TRUE(DoesLinked(toolpath, {deeds, at(200, 0, 0), at(0, 300, 0), at(200, 300, 0)}));
    } else {
      // Three levels 4 apart, the highest first: 8, then 4, and the program itself last.
      ASSERT_OK(cls_InstanceZ(999, 3, 4, toolpath));
      EXPECT_TRUE(DoesLinked(toolpath, {at(0, 0, 8), at(0, 0, 4), deeds}));
    }
  });
}

// The ways at a feed that go sideways, with where they begin; holes by their bottom.
std::vector<std::pair<Vec3, Deed>> CutsIn(const Deeds &deeds) {
  std::vector<std::pair<Vec3, Deed>> cuts;
  // Starts at 1, since a cut needs a position to come from.
  for (std::size_t i = 1; i < deeds.size(); ++i) {
    // An arc counts even when its ends coincide, as those of a full circle do.
    const bool sideways = deeds[i].arcMiddle || DistanceXY(deeds[i - 1].to, deeds[i].to) > 1e-6;
    if (!IsRapid(deeds[i]) && !deeds[i].holeDepth && sideways) cuts.emplace_back(deeds[i - 1].to, deeds[i]);
  }
  return cuts;
}

TEST(RandomPrograms, LoweredTheyCutDeeperAndCrossNoDeeper) {
  ForRandomPrograms([](Random &random, ClsToolpath &toolpath, const Deeds &deeds) {
    const double depth = random.Real(1, 9);
    const std::string before = Outline(toolpath);
    // With no copies asked for, the program itself is moved.
    ASSERT_OK(cls_CopyAlongVector(0, {3, 0, -depth}, toolpath));
    const Deeds lowered = TraceRecords(toolpath);
    const auto wanted = CutsIn(Moved(deeds, {3, 0, -depth})), made = CutsIn(lowered);
    auto next = wanted.begin();
    // Looks for the wanted cuts in their order and passes over others in between, so added plunges
    // or links do no harm while a lost or swapped cut leaves `next` short of the end.
    for (const auto &[from, cut] : made) {
      if (next != wanted.end() && IsNear(cut.to, next->second.to, 1e-6) && cut.speed == next->second.speed &&
          IsNear(from, next->first, 1e-6))
        ++next;
    }
    EXPECT_EQ(wanted.end() - next, 0) << before << "\n" << Outline(toolpath);
    // Every crossing of the old program is still there, at its old height. A helix cuts, at whatever speed.
    if (before.find("HELIX") != std::string::npos) return;
    // `k` is not set back between crossings, so they must also come in their old order. It starts
    // at 1 because the move before it is read as well.
    for (std::size_t i = 1, k = 1; i < deeds.size(); ++i) {
      // Shifted by 3 in x like the cuts, but not in z: rapid crossings keep their height.
      const Vec3 from = deeds[i - 1].to + kAxisX * 3, to = deeds[i].to + kAxisX * 3;
      if (!IsRapid(deeds[i]) || deeds[i].holeDepth || deeds[i - 1].holeDepth || DistanceXY(from, to) < 1e-6) continue;
      while (k < lowered.size() &&
             !(IsRapid(lowered[k]) && IsNear(lowered[k].to, to, 1e-6) && IsNear(lowered[k - 1].to, from, 1e-6)))
        ++k;
      EXPECT_LT(k, lowered.size()) << before << "\n" << Outline(toolpath);
    }
  });
}

TEST(RandomPrograms, CleanUpsKeepTheTimeAndTheBox) {
  ForRandomPrograms([](Random &, ClsToolpath &toolpath, const Deeds &deeds) {
    // None of these three may change what the program does, so the deeds are compared before
    // circles are stroked.
    cls_PaintToMotionTypes(toolpath);
    cls_RemoveRepeatedMarkers(toolpath);
    cls_RemoveInvalidRecords(toolpath);
    EXPECT_DOES(toolpath, deeds);

    constexpr ClsTimeFeeds kFeeds{400, 120, 3000, 150};
    double before = 0, after = 0;
    BoundingBox round, stroked;
    ASSERT_OK(cls_EstimateMachiningTime(true, kFeeds, toolpath, before));
    ASSERT_OK(cls_GetBoundingBox(toolpath, round));
    ASSERT_OK(cls_StrokeCircles(0.01, toolpath));
    ASSERT_OK(cls_EstimateMachiningTime(true, kFeeds, toolpath, after));
    ASSERT_OK(cls_GetBoundingBox(toolpath, stroked));
    EXPECT_EQ(Outline(toolpath).find("CIRCLE"), std::string::npos);
    // Chords are a little shorter than their arcs, so the time may change by 0.4 percent: a time
    // of 50 by 0.2. The box may shift by twice the 0.01 given to the stroking.
    EXPECT_NEAR(after, before, before * 0.004);
    EXPECT_TRUE(IsNear(stroked.min, round.min, 0.02) && IsNear(stroked.max, round.max, 0.02));
  });
}

}  // namespace
