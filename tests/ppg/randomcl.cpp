/*
 * Writes random CL programs as text, one statement to a line. A Writer draws its choices from the
 * caller's Random and appends to one string, and it remembers position, tool, spindle direction
 * and whether a feed is in force, so that later statements agree with earlier ones. Each operation
 * is a header followed by steps, and a step is a move, a curve or a group of holes that starts
 * where the last one ended. The rotary programs do without Writer and carry the frame of a turned
 * table from one operation to the next.
 */
#include "ppg/randomcl.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"

namespace {

std::string Numbers(const Vec3 &v) { return text_Format("%f,%f,%f", v.x, v.y, v.z); }

// Thinks in millimetres.
class Writer {
 public:
  // `unit` is the millimetres in one unit of the program: dividing by it prints 25.4 as 1 in an
  // inch program.
  explicit Writer(Random &source) : random(source), unit(random.Chance() ? 1 : 25.4) {}

  std::string Program() {
    Say("SEQNO/OFF\r\nPARTNM/C:\\parts\\test (2).qxp\r\nSTKBOX/0,0,0,1,1,1");
    // The first operation has to load a tool and begin with a rapid, because until then there is
    // neither a tool number nor a position for a curve to start from.
    for (int operation = 0, count = random.Int(1, 4); operation < count; ++operation) {
      Header(operation == 0 || random.Chance(0.7));
      if (operation == 0 || random.Chance()) Rapid();
      for (int step = random.Int(1, 10); step > 0; --step) Step();
    }
    return text + "FINI\r\n";
  }

 private:
  void Say(const std::string &line) { text += line + "\r\n"; }
  std::string Length(double millimetres) const { return text_Fixed(millimetres / unit); }
  template <class T, std::size_t kCount>
  T OneOf(const T (&choices)[kCount]) {
    // An entry that is listed twice is twice as likely. The whole list is evaluated first, so
    // random entries are drawn even when another one is picked.
    return choices[random.Int(0, kCount - 1)];
  }

  // Few choices, so that often nothing changes but the tool.
  void Header(bool changesTool) {
    Say("MOPNM/Pocket [2] (rough) Z-99.\r\nMSYS/0,0,0,1,0,0,0,1,0,0,0,1\r\nFEDSET/CUT,100.000000,MMPM");
    Say(unit == 1 ? "MODE/UNIT,4" : "MODE/UNIT,1");
    Say("MACHINE/0\r\nTLCHPT/0,0,0\r\nCUTTER/6,0,3,0,0,0,50");
    // The new number always differs from the old one and stays within 1 to 11: tool 8 is followed
    // by 9, 10 or 11, and tool 10 by 2, 3 or 4.
    if (changesTool) tool = tool % 9 + random.Int(1, 3);
    if (changesTool) Say(text_Format("LOADTL/%d,LENGTH,50.000000", tool));
    if (changesTool) Say(std::string("COOLNT/") + OneOf<const char *>({"NONE", "FLOOD", "FLOOD", "MIST", "THROUGH"}));
    Say(text_Format("TLDATA/%d,2,%d,%d,", tool, tool, tool) + Length(zOffset));
    // Kept beyond the header, because CycleWords() must choose the tapping hand that fits the
    // spindle.
    clockwise = random.Chance(0.7);
    Say(text_Format("SPINDL/RPM,%d,%s", OneOf({600, 600, 1250}), clockwise ? "CLW" : "CCLW"));
  }

  void Step() {
    const int choice = random.Int(0, 19);
    if (choice < 2) return Rapid();
    if (choice < 5) return Holes();
    // After a rapid no feed is in force, so a cutting move must state one; otherwise it is
    // repeated now and then. Holes have returned by now, as their cycle carries its own feed.
    if (!feeding || random.Chance(0.2))
      Say((unit == 1 ? "FEDRAT/MMPM," : "FEDRAT/IPM,") + Length(OneOf({100., 333.3, 2500.})));
    feeding = true;
    choice < 10 ? Goto(Somewhere()) : Curve();
  }

  Vec3 Somewhere() {
    Vec3 point = random.Point(100);
    // Each axis has a chance of 0.36 to keep its coordinate exactly and of 0.04 to miss it by at
    // most 0.003 mm. Before the first Goto() there is no position to keep, hence `placed`.
    for (int axis = 0; axis < 3 && placed; ++axis) {
      if (random.Chance(0.4)) point[axis] = at[axis] + (random.Chance(0.9) ? 0 : random.Real(-0.003, 0.003));
    }
    return point;
  }

  void Goto(const Vec3 &point) {
    Say("GOTO/" + Numbers(point / unit));
    // The position stays in millimetres; only the text is divided by the unit.
    at = point;
    placed = true;
  }

  void Rapid() {
    Say("RAPID");
    feeding = false;
    Goto(Somewhere());
  }

  double Sweep(double radius) {
    // `tiny` is the angle of an arc 2e-4 to 1e-2 mm long. With the smallest radius of 0.1 it is at
    // most 0.1 rad, so the sweeps just short of a half and a whole turn stay positive.
    const double tiny = random.Magnitude(2e-4, 1e-2) / radius, any = random.Real(0.01, kTwoPi - 0.01);
    return OneOf({any, any, any, kTwoPi, kPi, kPi / 2, kPi / 6 + tiny, kPi - tiny, tiny, kTwoPi - tiny});
  }

  void Curve() {
    // Of the 40 values, 0 gives a tilted circle, 1 a spiral, 2 to 6 a helix and 36 to 39 an arc
    // that also climbs; the rest are flat arcs about a main axis.
    const int choice = random.Int(0, 39);
    const bool tilted = choice == 0, spiral = choice == 1, helix = choice >= 2 && choice < 7;
    const Vec3 axis = tilted ? random.Direction() : OneOf({kAxisX, kAxisY, kAxisZ, kAxisZ}) * OneOf({1., -1.});
    const double radius = random.Magnitude(0.1, tilted || spiral ? 5 : 200),
                 lead = std::min(random.Real(0.5, 2), 3 * radius);
    // Shifting the components of a main axis gives another main axis, so the arc then starts
    // exactly in line with its centre: Z gives X, and their cross product is Y. For a tilted axis
    // the shifted vector could be parallel to it.
    const Vec3 across = random.Chance(0.3) && !tilted ? Vec3{axis.z, axis.x, axis.y} : random.Direction();
    // The centre is derived from the current position, which makes that position the start of the
    // arc.
    const Vec3 outward = UnitOrZero(Cross(axis, across)), centre = at - outward * radius;
    const double turns = OneOf({1., 3., random.Real(0.2, 2.8)});
    const double sweep = helix || spiral ? turns * kTwoPi : tilted ? random.Real(0.1, 6) : Sweep(radius);
    // A spiral widens by its lead in each turn: from radius 4, lead 1 and 3 turns end at radius 7.
    const double endRadius = radius + (spiral ? lead * turns : 0);
    const double rise = helix          ? lead * turns * OneOf({1., -1.})
                        : choice >= 36 ? random.Real(-1, 1) * sweep * radius / 4
                                       : 0;
    if (helix || spiral) Say((helix ? "HELIX/" : "SPIRAL/") + Length(lead) + ',' + Length(lead * turns));
    Say((helix    ? "HPARMS/"
         : spiral ? "SPARMS/"
                  : "CIRCLE/") +
        Numbers(centre / unit) + ',' + Numbers(axis) + ',' + Length(endRadius));
    // A flat half turn of radius 10 ends 20 mm from its start, straight across the centre.
    Goto(centre + bs_RotateVector(outward, axis, sweep) * endRadius + axis * rise);
  }

  std::string CycleWords() {
    const std::string depth = Length(random.Real(1, 30)), clear = ",CLEAR," + Length(random.Real(1, 5));
    const std::string common = depth + ",IPM," + Length(OneOf({100., 75.})) + clear;
    const std::string dwell = OneOf<const char *>({",DWELL,0.000000", ",DWELL,0.500000"});
    const std::string pecks = ",INCR," + Length(2.5), orient = OneOf<const char *>({",ORIENT,0", ",ORIENT,90"});
    // Tapping is listed twice below, which makes it twice as likely as each other cycle.
    const std::string tap = (clockwise ? "TAP,RIGHT," : "TAP,LEFT,") + depth + ",TPI," + Length(1.27) + clear;
    return OneOf<std::string>({"DRILL," + common + dwell, "DRILL,DEEP," + common + pecks,
                               "DRILL,BRKCHP," + common + pecks, "DRILL,CSINK,90.000000," + common + dwell, tap, tap,
                               "BORE,DRAG," + common + dwell, "BORE,NODRAG," + common + dwell + orient,
                               "BORE,MANUAL," + common + dwell, "BORE,BACK," + common + dwell + orient});
  }

  void Holes() {
    if (random.Chance(0.8)) Rapid();
    if (random.Chance(0.3)) Say(unit == 1 ? "FEDRAT/MMPM,500" : "FEDRAT/IPM,20"), feeding = true;
    // The words are drawn once, so that a cycle resumed after LeaveHole() is the same one.
    const std::string cycle = "CYCLE/" + CycleWords();
    // Taken before the first hole, since Goto() overwrites the position.
    const double startHeight = at.z;
    Say(cycle);
    Goto(Somewhere());
    for (int more = random.Int(0, 3); more > 0; --more) {
      // Computed before LeaveHole() moves the tool, so a hole on the same level takes its height
      // from the previous hole and not from the retreat.
      const Vec3 next = random.Chance(0.3) ? random.Point(100) : InXY(random.Point(100)) + kAxisZ * at.z;
      if (random.Chance()) LeaveHole(startHeight), Say(cycle);
      Goto(next);
    }
    Say("CYCLE/OFF");
  }

  // Mostly straight back to the height from which the cycle began.
  void LeaveHole(double startHeight) {
    Say("CYCLE/OFF\r\nRAPID");
    feeding = false;
    Goto(random.Chance(0.7) ? InXY(at) + kAxisZ * startHeight : Somewhere());
  }

  // Must stay the first member: `unit` and `zOffset` draw from it while they are initialised, in
  // the order of declaration.
  Random &random;
  const double unit, zOffset = random.Chance(0.8) ? 0 : 1.27;
  std::string text;
  Vec3 at;
  int tool = 0;
  bool feeding = false, placed = false, clockwise = true;
};

// Where the points of the part are given once the table has turned it. The angles of ROT5AXIS are those of a head.
std::string TurnedFrame(double angle, const Vec3 &centre) {
  const auto back = [&](const Vec3 &v) { return bs_RotateVector(v, kAxisX, -angle); };
  // A point p lands on centre + back(p - centre), so the centre itself stays in place; an angle of
  // 0 gives the plain frame.
  return "MSYS/" + Numbers(centre - back(centre)) + ',' + Numbers(back(kAxisX)) + ',' + Numbers(back(kAxisY)) + ',' +
         Numbers(back(kAxisZ)) + "\nROT5AXIS/AAXIS,0,CCLW,BAXIS,0,CCLW\n";
}

}  // namespace

std::string RandomClProgram(Random &random) { return Writer(random).Program(); }

std::string RandomRotaryClProgram(Random &random, const Vec3 &centre) {
  std::string text, frame = "MSYS/0,0,0,1,0,0,0,1,0,0,0,1\n";
  for (int operation = 0; operation < 4; ++operation) {
    if (random.Chance()) {
      // The sign goes into the direction word: -90 is written as 90,CLW. The angle is absolute, so
      // the frame depends on the latest turn alone and holds until the next one.
      const int degrees = random.Int(-200, 200);
      text += text_Format("MOPNM/Turn\nMODE/UNIT,4\nROTABL/AAXIS,ABS,%d,%s\n", std::abs(degrees),
                          degrees < 0 ? "CLW" : "CCLW");
      frame = TurnedFrame(degrees * kRadiansPerDegree, centre);
    }
    text += "MOPNM/Rings\n" + frame + "MODE/UNIT,4\nMACHINE/1\nROTCTR/" + Numbers(centre) + "\nROTAXS/1,0,0\n";
    text += text_Format("LOADTL/%d\nCOOLNT/FLOOD\nSPINDL/RPM,900,CLW\n", random.Int(1, 2));
    if (random.Chance()) text += "RAPID\nGOTO/" + Numbers(random.Point(50)) + '\n';
    double angle = random.Real(-3, 3), station = 0, radius = 40;
    for (int move = 0; move < 30; ++move) {
      // Moves 0, 10 and 20 are rapids, and the nine after each are cut at the feed stated before
      // the first of them.
      if (move % 10 < 2) text += move % 10 == 0 ? "RAPID\n" : "FEDRAT/MMPM,450\n";
      // Half of the moves turn the tool, the others shift it along X or away from the axis. The
      // values only grow, so the radius never falls below 40.
      const int choice = random.Int(0, 3);
      (choice == 0 ? station : choice == 1 ? radius : angle) += random.Real(0.1, 1.5);
      const Vec3 toolAxis = bs_RotateVector(kAxisZ, kAxisX, angle);
      text += "GOTO/" + Numbers(centre + kAxisX * station + toolAxis * radius) + ',' + Numbers(toolAxis) + '\n';
    }
  }
  return text;
}
