/*
 * Holds the built-in table of which values each node type has, in the order of the data, and turns
 * such a list into offsets. The table is put together from four maps on first use, and the reader
 * takes a layout from it as it is or edits a copy. Values that nobody needs are listed too,
 * because the data carry no marks between fields: one letter too many or too few would shift all
 * that follows. The constructor then counts only the fields with a use, links and numbers apart.
 */
#include "kits/transmit/TransmitLayout.h"

#include <map>

namespace {

using Fields = std::vector<TransmitField>;
using enum XField;

constexpr int kVariable = TransmitField::kVariable;

// Fields that nobody needs, one for each letter.
Fields Passed(std::string_view codes) {
  Fields fields;
  // Use and count keep their defaults, so each letter is one single value. It must also remain a
  // field of its own, since the edits in the data copy or drop base fields one at a time.
  for (const char code : codes) fields.push_back({code});
  return fields;
}

// Keeps the order of its operands, which is the order in the data.
Fields operator+(Fields fields, const Fields &more) {
  fields.insert(fields.end(), more.begin(), more.end());
  return fields;
}

// The helpers from here to Whole fix the code, and with it how many bytes a value takes in binary
// and whether it is kept as a link or a number.
TransmitField Link(XField use, int count = TransmitField::kOne) { return {'p', use, count}; }
TransmitField Real(XField use, int count = TransmitField::kOne) { return {'f', use, count}; }
TransmitField Place(XField use) { return {'v', use}; }
TransmitField Truth(XField use) { return {'l', use}; }
TransmitField Letter(XField use) { return {'c', use}; }
TransmitField Short(XField use) { return {'n', use}; }
TransmitField Whole(XField use) { return {'d', use}; }
// Makes the variable field, so it can only stand at the end of a layout.
Fields List(char code, XField use = None) { return {{code, use, kVariable}}; }

// The keys are the numbers of XType. A face (14) keeps the links Next, FirstLoop and Surface at
// offsets 0, 1 and 2, and its Sense as number 0; its other values are read and dropped.
std::map<int, Fields> StructureLayouts() {
  return {
      {10, Passed("dpppppppffpppupu") + Fields{Link(FirstInstance)}},
      {11, Passed("dpu") + Fields{Link(Part), Link(Transform)} + Passed("p") + Fields{Link(Next)} + Passed("ppp")},
      {12, Passed("dppppppffp") + Fields{Link(Next)} + Passed("pup") + Fields{{'u', Kind}} + Passed("upppp") +
               Fields{Link(FirstRegion)} + Passed("pp")},
      {13, Passed("dpp") + Fields{Link(Next), Link(FirstFace)} + Passed("pppp")},
      {14, Passed("dpf") + Fields{Link(Next)} + Passed("p") + Fields{Link(FirstLoop)} + Passed("p") +
               Fields{Link(Surface), Letter(Sense)} + Passed("ppppp")},
      {15, Passed("dp") + Fields{Link(Fin)} + Passed("p") + Fields{Link(Next)}},
      {16, Passed("dp") + Fields{Real(Tolerance), Link(Fin)} + Passed("pp") + Fields{Link(Curve)} + Passed("ppp")},
      {17, Passed("p") + Fields{Link(Loop), Link(Forward)} + Passed("p") +
               Fields{Link(Vertex), Link(Other), Link(Edge), Link(Curve)} + Passed("p") + Fields{Letter(Sense)}},
      {18, Passed("dpppp") + Fields{Link(Point), Real(Tolerance)} + Passed("p")},
      {19, Passed("dpp") + Fields{Link(Next)} + Passed("p") + Fields{Link(FirstShell), Letter(Kind)}},
      {100, Passed("dppp") + Fields{Real(Matrix, 9), Place(Translation), Real(Scale)} + Passed("dv")},
      {101, Passed("pp") + Fields{Link(FirstBody)} + Passed("pppplpdd")},
  };
}

// Like fields may come in another order from type to type. A circle (31) keeps Sense at 0, P at 1,
// A at 4, X at 7 and Radius at 10, but a cylinder (51) has Radius at 7 and X at 8. An array such
// as Real(None, 2) is one field to the edits, so it can't be written as two letters.
std::map<int, Fields> GeometryLayouts() {
  // Points, charts and limits (29, 40 and 41) don't begin with this.
  const Fields head = Passed("dppppp") + Fields{Letter(Sense)};
  return {
      {29, Passed("dpppp") + Fields{Place(P)}},
      {30, head + Fields{Place(P), Place(D)}},
      {31, head + Fields{Place(P), Place(A), Place(X), Real(Radius)}},
      {32, head + Fields{Place(P), Place(A), Place(X), Real(Radius), Real(Radius2)}},
      {38, head + Fields{Link(Surfaces, 2), Link(Chart), Link(Start), Link(End)}},
      {40, Fields{Real(T0), Real(Scale)} + Passed("dff") + Fields{Real(None, 2)} + List('h', Points)},
      {41, Fields{Letter(Kind)} + List('h', Points)},
      {50, head + Fields{Place(P), Place(A), Place(X)}},
      {51, head + Fields{Place(P), Place(A), Real(Radius), Place(X)}},
      {52, head + Fields{Place(P), Place(A), Real(Radius), Real(Sin), Real(Cos), Place(X)}},
      {53, head + Fields{Place(P), Real(Radius), Place(A), Place(X)}},
      {54, head + Fields{Place(P), Place(A), Real(Radius), Real(Radius2), Place(X)}},
      {56, head + Fields{Letter(Kind), Link(Supports, 2), Link(Spine), Real(Range, 2), Real(None, 2), Link(None, 2)} +
               Passed("pp")},
      {59, head + Fields{Short(Side), Link(Blend)}},
      {60, head + Passed("cl") + Fields{Link(Surface), Real(Offset)} + Passed("f")},
      {67, head + Fields{Link(Curve), Place(D)} + Passed("f")},
      {68, head + Fields{Link(Curve), Place(P), Place(A)} + Passed("vv") + Fields{Real(T0), Real(T1)} + Passed("vf")},
      {133, head + Fields{Link(Basis), Place(P1), Place(P2), Real(T1), Real(T2)}},
      {137, head + Fields{Link(Surface), Link(BCurve)} + Passed("pf")},
  };
}

// A curve or surface leads by Nurbs to a data node (136 or 126), which has the degrees and counts
// and links to separate nodes for control points, multiplicities and knots. Those are bare lists,
// and all keep their numbers as Values.
std::map<int, Fields> SplineLayouts() {
  const Fields spline = Passed("dppppp") + Fields{Letter(Sense), Link(Nurbs)} + Passed("p");
  return {
      {45, List('f', Values)},
      {124, spline},
      {126, Fields{Truth(UPeriodic), Truth(VPeriodic), Short(UDegree), Short(VDegree), Whole(UCount), Whole(VCount)} +
                Passed("uu") + Fields{Whole(UKnotCount), Whole(VKnotCount), Truth(Rational)} + Passed("llu") +
                Fields{Short(Dimension), Link(ControlPoints), Link(UMults), Link(VMults), Link(UKnots), Link(VKnots)}},
      {127, List('n', Values)},
      {128, List('f', Values)},
      {134, spline},
      {136, Fields{Short(Degree), Whole(Count), Short(Dimension), Whole(KnotCount)} + Passed("u") +
                Fields{Truth(Periodic)} + Passed("l") + Fields{Truth(Rational)} + Passed("u") +
                Fields{Link(ControlPoints), Link(Mults), Link(Knots)}},
  };
}

// The layouts of nodes that are only passed over: attributes, lists, and geometry of other systems, which can't be
// evaluated.
std::map<int, Fields> OtherLayouts() {
  // Ends in a list, so nothing may be added behind it.
  const Fields foreign = Passed("dpppppc") + Passed("cpp") + List('p');
  std::map<int, Fields> layouts{
      {70, Passed("dpppddddppdl")},
      {74, Passed("dp") + List('p')},
      {80, Passed("ppd") + Fields{{'u', None, 8}} + Passed("p") + Fields{{'l', None, 14}} + List('u')},
      {81, Passed("dpppppp") + List('p')},
      {83, List('f')},
      {90, Passed("dppppup")},
      {91, Passed("dpppppp")},
      {98, List('w')},
      {99, List('p')},
      {120, foreign},
      {125, Passed("iiiiu") + Passed("cccccccccccc") + Passed("pppp")},
      {130, foreign},
      {135, Passed("up")},
      {141, Passed("pppp")},
      {150, Passed("vv")},
      {163, Passed("vvcifff")},
      {184, Passed("vvvciff")},
  };
  // These types are a single list each, and differ only in the code of its items.
  for (const int type : {79, 84, 102}) layouts[type] = List('c');
  for (const int type : {82, 88}) layouts[type] = List('d');
  for (const int type : {85, 86, 87, 89}) layouts[type] = List('v');
  return layouts;
}

// merge leaves out a key that is already there, so a type listed in two tables would silently keep
// its first layout.
std::map<int, Fields> AllLayouts() {
  std::map<int, Fields> layouts = StructureLayouts();
  layouts.merge(GeometryLayouts());
  layouts.merge(SplineLayouts());
  layouts.merge(OtherLayouts());
  return layouts;
}

}  // namespace

TransmitLayout::TransmitLayout(XType itsType, std::vector<TransmitField> itsFields)
    : type(itsType), fields(std::move(itsFields)) {
  // Links and numbers lie in separate arrays of the store, so each has its own count.
  std::uint32_t links = 0, numbers = 0;
  for (const TransmitField &field : fields) {
    if (field.use == None) continue;
    std::uint32_t &used = field.code == 'p' ? links : numbers;
    // A variable field counts as one item here, which does no harm as no field comes after it.
    const int items = field.count == TransmitField::kOne ? 1 : field.count;
    // There is one place for each use, so a second field with the same use would hide the first.
    // Numbers() is at least 1, which tells a kept field from a lacking one, whose place has 0.
    places[static_cast<std::size_t>(field.use)] = {used, static_cast<std::uint8_t>(field.Numbers()), field.code,
                                                   field.count};
    used += items * field.Numbers();
  }
}

const std::vector<TransmitField> *transmit_BaseLayout(int type) {
  // Made once, even if several threads call at the same time, and not changed afterwards, so the
  // pointers stay valid until the program ends.
  static const std::map<int, Fields> kLayouts = AllLayouts();
  const auto found = kLayouts.find(type);
  return found == kLayouts.end() ? nullptr : &found->second;
}
