/*
 * Writes small IGES and STEP files as text and lists the real STEP samples with their figures. For
 * IGES, each entity is turned into directory and parameter lines that refer to each other by line
 * number, and the sections are joined once all their lengths are known. For STEP, entities are
 * added from the inside out, because each is named when it is added and its parent needs that
 * name.
 */
#include "Interfaces/cadfiles.h"

#include <array>
#include <sstream>

#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "support/files.h"

namespace {

struct IgesSection {
  char letter;
  std::string text;
  int lines = 0;

  // 72 columns of data, the section's letter and a line number of 7 digits make 80. Longer data
  // would not be cut but would push the letter out of its column.
  void Add(const std::string &data) { text += text_Format("%-72s%c%7d\n", data.c_str(), letter, ++lines); }
};

std::string Hollerith(const std::string &text) { return text_Format("%zuH%s", text.size(), text.c_str()); }

void AddEntity(const IgesEntity &entity, IgesSection &directory, IgesSection &data) {
  // Both numbers must be taken before any line is added. An entity fills two directory lines, so
  // own runs 1, 3, 5, which is the 2 n + 1 by which others refer to it.
  const int first = data.lines + 1, own = directory.lines + 1;
  const auto addLine = [&](const std::string &text) { data.Add(text_Format("%-64s%8d", text.c_str(), own)); };
  addLine(text_Format("%d,", entity.type));
  for (const double &number : entity.parameters) {
    // The last number is told by its address, not its value, and carries the closing semicolon, so
    // an entity needs at least one parameter.
    addLine(text_Format("%.15G%c", number, &number == &entity.parameters.back() ? ';' : ','));
  }
  directory.Add(text_Format("%8d%8d%8d%8d%8d%8d%8d%8d%02d%02d0000", entity.type, first, 0, 0, entity.level, 0, 0, 0,
                            entity.blanked, entity.subordinate));
  // The difference is the number of parameter lines, so those must be written first: three
  // parameters and the type make 4.
  directory.Add(text_Format("%8d%8d%8d%8d%8d%16s%8s%8d", entity.type, 0, entity.color, data.lines + 1 - first,
                            entity.form, "", entity.label.c_str(), 0));
}

void Append(const Vec3 &point, IgesEntity &entity) {
  entity.parameters.insert(entity.parameters.end(), {point.x, point.y, point.z});
}

class StepData {
 public:
  // Gives its name, such as #12.
  std::string Add(const std::string &entity) {
    // Counting starts above 100 and so keeps clear of #1 to #9, which StepCube writes itself.
    const std::string name = text_Format("#%d", ++count);
    text += name + "=" + entity + ";\n";
    return name;
  }
  std::string Add(const char *type, const Vec3 &v) {
    return Add(text_Format("%s('',(%.6f,%.6f,%.6f))", type, v.x, v.y, v.z));
  }

  std::string AddSquare(const Vec3 &corner, const Vec3 &first, const Vec3 &second) {
    std::string points;
    // The corners run counterclockwise about first x second, the same direction that the plane
    // gets as its normal below.
    for (const Vec3 &point : {corner, corner + first, corner + first + second, corner + second}) {
      points += (points.empty() ? "" : ",") + Add("CARTESIAN_POINT", point);
    }
    const std::string bound = Add("FACE_OUTER_BOUND(''," + Add("POLY_LOOP('',(" + points + "))") + ",.T.)");
    const std::string origin = Add("CARTESIAN_POINT", corner);
    const std::string normal = Add("DIRECTION", UnitOrZero(Cross(first, second)));
    const std::string plane = Add("PLANE(''," + Add("AXIS2_PLACEMENT_3D(''," + origin + "," + normal + ",$)") + ")");
    return Add("FACE_SURFACE('',(" + bound + ")," + plane + ",.T.)");
  }

  std::string text;

 private:
  int count = 100;
};

}  // namespace

std::string IgesFileOf(int unitFlag, const std::string &unitName, const std::vector<IgesEntity> &entities) {
  IgesSection start{'S'}, global{'G'}, directory{'D'}, data{'P'}, end{'T'};
  start.Add("");
  // The name "a,b;c d" holds both separators on purpose: a reader has to go by the count of 7 and
  // not stop at them.
  global.Add("1H,,1H;,7Ha,b;c d,5Ht.igs,4Htest,1H1,32,38,6,308,15,1Ht,1.0,");
  global.Add(text_Format("%d,%s,1,0.1,", unitFlag, Hollerith(unitName).c_str()));
  global.Add("15H20260101.120000,1.0D-7,100.0,2HAl,4HShop,11,0;");
  for (const IgesEntity &entity : entities) AddEntity(entity, directory, data);
  end.Add(text_Format("S%7dG%7dD%7dP%7d", start.lines, global.lines, directory.lines, data.lines));
  return start.text + global.text + directory.text + data.text + end.text;
}

IgesEntity IgesPolyline(const std::vector<Vec3> &points) {
  const double last = points.size() - 1;
  // A curve of degree 1 that passes point i at parameter i. The first knot stands here already and
  // the last is repeated below, so three points give 0, 0, 1, 2, 2. It needs at least two points.
  IgesEntity curve{126, {last, 1, 0, 0, 1, 0, 0}};
  for (double knot = 0; knot <= last; ++knot) curve.parameters.push_back(knot);
  curve.parameters.push_back(last);
  curve.parameters.insert(curve.parameters.end(), points.size(), 1);
  for (const Vec3 &point : points) Append(point, curve);
  curve.parameters.insert(curve.parameters.end(), {0, last, 0, 0, 1});
  return curve;
}

IgesEntity IgesPatch(const Vec3 &low, const Vec3 &high) {
  IgesEntity patch{128, {1, 1, 1, 1, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 1, 1, 1, 1, 1, 1}};
  // The first parameter runs fastest, so x changes before y. The corners lie level only if low and
  // high have the same z.
  for (const Vec3 &corner : {low, Vec3{high.x, low.y, low.z}, Vec3{low.x, high.y, low.z}, high}) Append(corner, patch);
  patch.parameters.insert(patch.parameters.end(), {0, 1, 0, 1});
  return patch;
}

std::string StepCube(double size) {
  StepData data;
  std::string faces;
  const Vec3 x = kAxisX * size, y = kAxisY * size, z = kAxisZ * size;
  // In each triple first x second points along up, so that face looks out of the cube; its partner
  // at the origin swaps the two sides and looks the other way.
  for (const auto &[up, first, second] : {std::array{z, x, y}, std::array{x, y, z}, std::array{y, z, x}}) {
    faces += (faces.empty() ? "" : ",") + data.AddSquare(up, first, second);
    faces += "," + data.AddSquare({}, second, first);
  }
  const std::string solid = data.Add("FACETED_BREP(''," + data.Add("CLOSED_SHELL('',(" + faces + "))") + ")");
  data.Add("SHAPE_DEFINITION_REPRESENTATION(#7," +
           data.Add("FACETED_BREP_SHAPE_REPRESENTATION('',(" + solid + "),#9)") + ")");
  return R"(ISO-10303-21;
HEADER;
FILE_DESCRIPTION((''),'2;1');
FILE_NAME('','',(''),(''),'','','');
FILE_SCHEMA(('AUTOMOTIVE_DESIGN'));
ENDSEC;
DATA;
#1=APPLICATION_CONTEXT('');
#2=PRODUCT_CONTEXT('',#1,'mechanical');
#3=PRODUCT('1','W\X2\00FC\X0\rfel','',(#2));
#4=PRODUCT_DEFINITION_FORMATION('','',#3);
#5=PRODUCT_DEFINITION_CONTEXT('part definition',#1,'design');
#6=PRODUCT_DEFINITION('design','',#4,#5);
#7=PRODUCT_DEFINITION_SHAPE('','',#6);
#8=(LENGTH_UNIT()NAMED_UNIT(*)SI_UNIT(.MILLI.,.METRE.));
#9=(GEOMETRIC_REPRESENTATION_CONTEXT(3)GLOBAL_UNIT_ASSIGNED_CONTEXT((#8))REPRESENTATION_CONTEXT('',''));
)" + data.text +
         "ENDSEC;\nEND-ISO-10303-21;\n";
}

std::vector<CadSample> CadSamples() {
  const std::string folder = SourcePath("../shared/samples/step/"), table = folder + "expected.tsv";
  std::vector<CadSample> samples;
  // An absent table becomes an empty stream; reading the heading then fails, the loop never starts
  // and the list stays empty.
  std::istringstream rows(util_FileExists(table) ? ReadFile(table) : "");
  std::string heading, name, volume;
  std::getline(rows, heading);
  for (CadSample one; rows >> name >> one.unit >> one.faces >> one.area >> volume;) {
    for (Vec3 *corner : {&one.box.min, &one.box.max}) rows >> corner->x >> corner->y >> corner->z;
    rows >> one.referenceTriangles;
    one.path = folder + name;
    // Text that is no number, as for loose faces, becomes a volume of 0.
    one.volume = text_ParseDouble(volume).value_or(0);
    samples.push_back(one);
  }
  return samples;
}
