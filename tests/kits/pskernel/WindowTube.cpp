/*
 * Draws a random hollow tube whose wall has windows in columns and rows, writes it as a solid and
 * gives its exact volume and area. The constructor settles the sizes, which Volume, Area and AddTo
 * only read. AddTo makes the four rims first and keeps a list of loops for either wall. AddWindow
 * then adds the edges and the four cut faces of one window and appends a loop to both lists, so
 * the walls themselves must be added after the last window.
 */
#include "kits/pskernel/WindowTube.h"

#include <cmath>

namespace {

Vec3 At(double radius, double angle, double z) { return {radius * std::cos(angle), radius * std::sin(angle), z}; }

int AddRound(XType type, double radius, double z, TransmitWriter &data) {
  return data.Add(type, {{XField::P, kAxisZ * z}, {XField::A, kAxisZ}, {XField::X, kAxisX}, {XField::Radius, radius}});
}

int AddPlane(const Vec3 &at, const Vec3 &outwards, TransmitWriter &data) {
  // Has to be square to `outwards`, which is either level or along z here.
  const Vec3 across = outwards.z == 0 ? kAxisZ : kAxisX;
  return data.Add(XType::Plane, {{XField::P, at}, {XField::A, outwards}, {XField::X, across}});
}

}  // namespace

// Some are slender and have long slits. The rims begin at an angle of 0, where a column may begin or end, too.
WindowTube::WindowTube(Random &random) {
  const bool isSlender = random.Chance(0.3), isEven = random.Chance();
  const int columns = random.Int(1, 12), rows = random.Int(1, isSlender ? 3 : 16);
  const double cell = kTwoPi / columns, pitch = isSlender ? random.Real(0.01, 0.12) : random.Real(0.003, 0.02);
  outer = isSlender ? random.Real(0.003, 0.012) : random.Real(0.01, 0.04);
  inner = outer * random.Real(0.5, 0.9);
  height = rows * pitch;
  story = std::to_string(columns) + " by " + std::to_string(rows) + (isSlender ? ", slender" : "");

  // A window ends at 0.9 of its cell and 0.95 of its pitch at the most, so neighbours and rims
  // stay clear of it.
  const double left = cell * random.Real(0.05, 0.4), right = left + cell * random.Real(0.1, 0.5);
  const double low = pitch * random.Real(0.05, 0.4), high = low + pitch * random.Real(0.1, 0.55);
  // The last two bring the left or the right sides of column 0 to an angle of 0.
  const double turns[] = {random.Real(0, kTwoPi), -left, -right}, turn = turns[random.Int(0, 2)];
  for (int i = 0; i < columns * rows; ++i) {
    const double from = turn + cell * (i % columns), foot = pitch * (i / columns);
    const double between = from + left + (right - left) * random.Real(0.1, 0.9);
    Window window{from + left, from + right, foot + low, foot + high};
    switch (isEven ? 0 : random.Int(0, 3)) {
      case 1: window.right = between; break;
      case 2: window.left = between; break;
      // Begins where the even ones end. As `right` is at most 0.9 of a cell, at least 0.05 of one
      // is left for the width.
      case 3:
        window.left = window.right;
        window.right = from + 0.95 * cell;
        break;
      default: break;
    }
    windows.push_back(window);
  }
}

double WindowTube::Volume() const {
  // Angle times height, which is the area at a radius of 1. The integral of r from `inner` to
  // `outer` turns it into a volume.
  double unrolled = kTwoPi * height;
  for (const Window &window : windows) unrolled -= window.Width() * window.Height();
  return unrolled * (outer * outer - inner * inner) / 2;
}

double WindowTube::Area() const {
  const double wall = outer - inner, both = outer + inner, sector = wall * both / 2;
  double area = kTwoPi * (height * both + 2 * sector);
  for (const Window &window : windows) {
    // Two upright and two level cut faces come in; the window's share of both walls goes.
    area += 2 * (wall * window.Height() + sector * window.Width()) - both * window.Width() * window.Height();
  }
  return area;
}

int WindowTube::AddTo(TransmitWriter &data) const {
  TransmitBody body(data);
  const auto addRim = [&](double radius, double z) { return body.AddEdge(AddRound(XType::Circle, radius, z, data)); };
  const int outerFoot = addRim(outer, 0), innerFoot = addRim(inner, 0), outerHead = addRim(outer, height),
            innerHead = addRim(inner, height);
  // A face lies to the left of its loops, seen from where its normal points to, so the inner wall
  // has them the other way round.
  Faces faces{{{{outerFoot}}, {{outerHead, false}}}, {{{innerFoot, false}}, {{innerHead}}}};
  for (const Window &window : windows) AddWindow(window, data, body, faces);
  body.AddFace(AddRound(XType::Cylinder, outer, 0, data), '+', faces.outside);
  body.AddFace(AddRound(XType::Cylinder, inner, 0, data), '-', faces.inside);
  body.AddFace(AddPlane({}, -kAxisZ, data), '+', {{{outerFoot, false}}, {{innerFoot}}});
  body.AddFace(AddPlane(kAxisZ * height, kAxisZ, data), '+', {{{outerHead}}, {{innerHead, false}}});
  return body.Finish();
}

// Its corners go round from the lower left, as seen from outside. Edges run to the right, upwards and outwards.
void WindowTube::AddWindow(const Window &window, TransmitWriter &data, TransmitBody &body, Faces &faces) const {
  const auto &[left, right, low, high] = window;
  struct Rim {
    int corners[4], low, right, high, left;
  };
  const auto addRim = [&](double radius) {
    const int a = body.AddVertex(At(radius, left, low)), b = body.AddVertex(At(radius, right, low)),
              c = body.AddVertex(At(radius, right, high)), d = body.AddVertex(At(radius, left, high));
    const int foot = AddRound(XType::Circle, radius, low, data), head = AddRound(XType::Circle, radius, high, data);
    return Rim{
        {a, b, c, d}, body.AddEdge(foot, a, b), body.AddLine(b, c), body.AddEdge(head, d, c), body.AddLine(a, d)};
  };
  const Rim in = addRim(inner), out = addRim(outer);
  int posts[4];
  for (int i = 0; i < 4; ++i) posts[i] = body.AddLine(in.corners[i], out.corners[i]);
  // Clockwise as seen from outside, with the wall on the left. The cut faces below take each of
  // these edges the other way.
  faces.outside.push_back({{out.left}, {out.high}, {out.right, false}, {out.low, false}});
  faces.inside.push_back({{in.low}, {in.right}, {in.high, false}, {in.left, false}});

  // Tangents that point from either side into the window, away from the material.
  const Vec3 fromLeft = At(1, left + kPi / 2, 0), fromRight = At(1, right - kPi / 2, 0);
  body.AddFace(AddPlane(At(inner, left, low), fromLeft, data), '+',
               {{{out.left, false}, {posts[0], false}, {in.left}, {posts[3]}}});
  body.AddFace(AddPlane(At(inner, right, low), fromRight, data), '+',
               {{{out.right}, {posts[2], false}, {in.right, false}, {posts[1]}}});
  body.AddFace(AddPlane(kAxisZ * low, kAxisZ, data), '+',
               {{{out.low}, {posts[1], false}, {in.low, false}, {posts[0]}}});
  body.AddFace(AddPlane(kAxisZ * high, -kAxisZ, data), '+',
               {{{out.high, false}, {posts[3], false}, {in.high}, {posts[2]}}});
}
