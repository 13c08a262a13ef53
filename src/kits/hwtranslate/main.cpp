/*
 * Reads a STEP or IGES file and writes its items as a stream of messages: the count, then one
 * message for each item that was converted, then an end message with the losses. A failing item is
 * dropped and the rest go on, whereas a failure while reading ends the program with status 1.
 * Signals must be set up before the reader runs, since crashes inside it count as losses.
 */
#include <unistd.h>

#include <BRep_Tool.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <OSD.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopoDS.hxx>
#include <csignal>
#include <cstdio>
#include <map>

#include "kits/hwnlib/wire.h"
#include "kits/hwtranslate/Source.h"
#include "kits/hwtranslate/Splines.h"
#include "kits/opencascade/Helper.h"

namespace {

volatile std::sig_atomic_t crashes = 0;

// OpenCASCADE's readers then take a crash for the failure of one entity and go on, but do not always say so.
void SurviveAndCountCrashes() {
  static struct sigaction theirs;
  OSD::SetSignal(false);
  // OpenCASCADE's handler must be in place before it is fetched here. Ours copies its flags and
  // mask, and stays in front of it.
  sigaction(SIGSEGV, nullptr, &theirs);
  struct sigaction ours = theirs;
  ours.sa_sigaction = [](int number, siginfo_t *info, void *context) {
    // Counted first, since their handler raises an exception and may not return.
    crashes = crashes + 1;
    theirs.sa_sigaction(number, info, context);
  };
  sigaction(SIGSEGV, &ours, nullptr);
}

class Answer {
 public:
  template <class... Values>
  void Send(HwMessage kind, const Values &...values) {
    // The message is put together in full before it is sent, so a failure in converting leaves no
    // partial one.
    bytes.clear();
    (Put(values), ...);
    helper_Send(static_cast<std::int32_t>(kind), bytes, out);
  }

 private:
  void Put(char value) { bytes.push_back(value); }
  void Put(std::int32_t value) { bytes.append(reinterpret_cast<const char *>(&value), sizeof value); }
  void Put(double value) { bytes.append(reinterpret_cast<const char *>(&value), sizeof value); }
  void Put(const gp_Pnt &point) { PutAll(point.X(), point.Y(), point.Z()); }
  void Put(const Pole &pole) { PutAll(pole.position, pole.weight); }
  void Put(const Knots &knots) { PutAll(knots.degree, knots.values); }
  void Put(const SplineCurve &curve) { PutAll(curve.knots, curve.poles); }
  void Put(const SplineFace &face) { PutAll(face.u, face.v, face.net, face.loops); }
  void Put(const Attributes &attributes) {
    // Without a color, three zeros follow the flag 0, so the fields after them keep their place.
    const auto [red, green, blue] = attributes.color.value_or(std::array<double, 3>{});
    PutAll(std::int32_t{attributes.color.has_value()}, red, green, blue, attributes.level, attributes.label);
  }
  // The count comes first, then the elements. Lists nest: a face's loops are a count of loops,
  // each a count of curves. Strings go this way too, char by char.
  template <std::ranges::range List>
  void Put(const List &list) {
    Put(static_cast<std::int32_t>(list.size()));
    for (const auto &item : list) Put(item);
  }
  template <class... Values>
  void PutAll(const Values &...values) {
    (Put(values), ...);
  }

  std::FILE *out = helper_TakeOutput();
  std::string bytes;
};

class Translator {
 public:
  Translator(const Source &read, Answer &to) : source(read), answer(to) {}

  void Run() {
    answer.Send(HwMessage::Count, static_cast<std::int32_t>(source.items.size()));
    // A crash in the reader does not tell how many faces it cost, so it stands for at least one:
    // no lost faces and 2 crashes give 1, while 3 lost faces stay 3. Crashes in the loop below are
    // counted through TryToSend.
    std::int32_t lost = std::max(source.lostFaces, crashes > 0 ? 1 : 0);
    for (const Item &item : source.items) {
      // A face without area counts as sent although no message goes out, so fewer messages than
      // the count may follow.
      if (!TryToSend(item) && item.shape.ShapeType() == TopAbs_FACE) ++lost;
    }
    answer.Send(HwMessage::End, lost, std::int32_t{source.lostPlaces}, std::int32_t{source.onlySolids});
  }

 private:
  bool TryToSend(const Item &item) try {
    OCC_CATCH_SIGNALS
    switch (item.shape.ShapeType()) {
      case TopAbs_FACE: SendFace(item); break;
      case TopAbs_EDGE: SendCurve(item); break;
      default: answer.Send(HwMessage::Point, item.attributes, Scaled(BRep_Tool::Pnt(TopoDS::Vertex(item.shape))));
    }
    return true;
  } catch (...) {
    return false;
  }

  gp_Pnt Scaled(const gp_Pnt &point) const { return point.XYZ() * source.scale; }

  void Place(const TopoDS_Shape &shape, std::vector<Pole> &poles) const {
    // The location is in millimetres, so it must be applied before the scale.
    for (Pole &pole : poles) pole.position = Scaled(pole.position.Transformed(shape.Location()));
  }

  void SendCurve(const Item &item) {
    SplineCurve curve = SplineOfEdge(TopoDS::Edge(item.shape));
    if (item.shape.Orientation() == TopAbs_REVERSED) Reverse(curve);
    Place(item.shape, curve.poles);
    answer.Send(HwMessage::Curve, item.attributes, curve);
  }

  void SendFace(const Item &item) {
    const TopoDS_TShape *shared = item.shape.TShape().get();
    // A conversion that throws stores nothing, so each instance of that face tries again and
    // counts as lost.
    if (!converted.contains(shared)) converted.emplace(shared, SplineOfFace(TopoDS::Face(item.shape)));
    // A copy, because turning and placing differ between instances.
    std::optional<SplineFace> face = converted[shared];
    if (!face) return;
    const bool mirrored = item.shape.Location().Transformation().VectorialPart().Determinant() < 0;
    // A mirroring location already swaps the sides of the face, so a face that is both reversed
    // and mirrored is left as it is.
    if ((item.shape.Orientation() == TopAbs_REVERSED) != mirrored) TurnOver(*face);
    Place(item.shape, face->net);
    answer.Send(HwMessage::Face, item.attributes, *face);
  }

  // Held by reference: main passes a temporary, which lives until Run returns.
  const Source &source;
  Answer &answer;
  // The key leaves out location and orientation, as SplineOfFace does. The items keep the shapes
  // alive, so an address stands for one shape throughout.
  std::map<const TopoDS_TShape *, std::optional<SplineFace>> converted;  // once for all instances
};

}  // namespace

int main(int argc, char **argv) try {
  const std::string format = argc == 3 ? argv[1] : "";
  if (format != "step" && format != "iges") {
    std::fputs("hwtranslate is started by quarrix, as: hwtranslate step|iges PATH\n", stderr);
    return 2;
  }
  helper_Confine();
  Answer answer;
  SurviveAndCountCrashes();
  Message::DefaultMessenger()->ChangePrinters().Clear();
  OCC_CATCH_SIGNALS
  Translator(format == "step" ? ReadStep(argv[2]) : ReadIges(argv[2]), answer).Run();
  // This flushes no stdio buffers, so the messages must have been written out by now.
  _exit(0);  // freeing the shapes would only take time
} catch (...) {
  _exit(1);
}
