/*
 * Takes one message of hwtranslate apart and adds the point, curve or face in it to the model.
 * HwTakeEntity chooses by kind; each Take function reads the attributes, then the geometry through
 * the Read overloads, and judges the result last. The reads have no names or tags to go by, so
 * their order must match wire.h exactly.
 */
#include "kits/hwnlib/HwAnswer.h"

#include "cfiles/base/files/archive.h"

namespace {

Status Read(InputFile &bytes, double &number) { return archive_Read(number, bytes); }
// Declared ahead of the template because it couldn't find them later: argument-dependent lookup
// doesn't see into an unnamed namespace.
Status Read(InputFile &bytes, NlibPoint &point);
Status Read(InputFile &bytes, NlibCurve &curve);
Status Read(InputFile &bytes, HwNlibTrimLoop &loop);

template <class T>
Status Read(InputFile &bytes, std::vector<T> &list) {
  int count = 0;
  // The smallest item of any list here is a loop without curves, which is just its own int32
  // count.
  QX_TRY(archive_ReadCount(count, sizeof(std::int32_t), bytes));
  while (count-- > 0) QX_TRY(Read(bytes, list.emplace_back()));
  return Status::Ok;
}

Status Read(InputFile &bytes, NlibPoint &point) {
  Vec3 position;
  double weight = 0;
  QX_TRY(archive_ReadAll(bytes, position, weight));
  point = NlibPointAt(position, weight);
  return Status::Ok;
}

Status Read(InputFile &bytes, NlibKnots &knots) {
  QX_TRY(archive_Read(knots.degree, bytes));
  return Read(bytes, knots.values);
}

Status Read(InputFile &bytes, NlibCurve &curve) {
  QX_TRY(Read(bytes, curve.knots));
  return Read(bytes, curve.points);
}

// Only curves of the parameter plane are sent, so modelCurves stays empty.
Status Read(InputFile &bytes, HwNlibTrimLoop &loop) { return Read(bytes, loop.parameterCurves); }

Status ReadAttributes(InputFile &bytes, HwNlibEntity &entity) {
  bool hasColor = false;
  HwNlibColor color;
  int length = 0;
  QX_TRY(archive_ReadFlag(hasColor, bytes));
  // The three colour values are sent even when there is no colour, so they are read in any case.
  QX_TRY(archive_ReadAll(bytes, color.red, color.green, color.blue, entity.level));
  if (hasColor) entity.color = color;
  QX_TRY(archive_ReadCount(length, 1, bytes));
  return archive_ReadText(entity.label, length, bytes);
}

// One bad trimming curve condemns the whole face: without it the loop would no longer bound the
// right region.
bool IsSound(const HwNlibTrimmedSurface &face) {
  for (const HwNlibTrimLoop &loop : face.loops) {
    for (const NlibCurve &curve : loop.parameterCurves) {
      if (E_curdef(curve) != Status::Ok) return false;
    }
  }
  return E_surdef(face.nurbs) == Status::Ok;
}

Status TakePoint(InputFile &bytes, HwNlibModel &model) {
  HwNlibPoint point;
  QX_TRY(ReadAttributes(bytes, point));
  QX_TRY(archive_Read(point.position, bytes));
  // Passing over a bad point is no failure, as its bytes were read in full and the next message
  // can follow.
  if (IsFinite(point.position)) model.points.push_back(std::move(point));
  return Status::Ok;
}

Status TakeCurve(InputFile &bytes, HwNlibModel &model) {
  HwNlibCurve curve;
  QX_TRY(ReadAttributes(bytes, curve));
  QX_TRY(Read(bytes, curve.nurbs));
  if (E_curdef(curve.nurbs) == Status::Ok) model.curves.push_back(std::move(curve));
  return Status::Ok;
}

Status TakeFace(InputFile &bytes, HwNlibModel &model) {
  HwNlibTrimmedSurface face;
  QX_TRY(ReadAttributes(bytes, face));
  QX_TRY(Read(bytes, face.nurbs.u));
  QX_TRY(Read(bytes, face.nurbs.v));
  QX_TRY(Read(bytes, face.nurbs.net));
  QX_TRY(Read(bytes, face.loops));
  if (IsSound(face)) {
    model.trimmedSurfaces.push_back(std::move(face));
  } else {
    // ReadLosses later adds the faces that the program itself lost.
    ++model.lostFaces;
  }
  return Status::Ok;
}

}  // namespace

Status HwTakeEntity(HwMessage kind, InputFile &bytes, HwNlibModel &model) {
  switch (kind) {
    case HwMessage::Point: QX_TRY(TakePoint(bytes, model)); break;
    case HwMessage::Curve: QX_TRY(TakeCurve(bytes, model)); break;
    case HwMessage::Face: QX_TRY(TakeFace(bytes, model)); break;
    default: return Status::ReadFailed;
  }
  // Bytes left over mean that the two sides disagree about the format. The entity may already be
  // in the model by then, so a caller should drop the model on failure, as Translate does.
  return bytes.AtEnd() ? Status::Ok : Status::ReadFailed;
}
