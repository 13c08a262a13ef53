// psfacet, the program that meshes bodies for the kernel (kits/pskernel). wire.h says how they talk; start reading at
// Facets.h. OpenCASCADE evaluates the curves and surfaces. It reports failures by exceptions, and so does this program.
#include <unistd.h>

#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <OSD.hxx>
#include <Standard_ErrorHandler.hxx>
#include <cstring>

#include "kits/opencascade/Helper.h"
#include "kits/psfacet/Facets.h"
#include "kits/psfacet/wire.h"

namespace {

// Copies the value's bytes as they lie in memory, without padding or a change of byte order; the
// kernel's side has to read the same types in the same order.
template <class Value>
void Put(const Value &value, std::string &bytes) {
  bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
}

void PutCount(std::size_t count, std::string &bytes) { Put(static_cast<std::int32_t>(count), bytes); }

// The coordinates go back from millimetres to metres here. One triangle with no narrow faces takes
// 4 + 3 * 24 + 4 + 16 + 4 = 100 bytes.
std::string Packed(const Facets &facets) {
  std::string bytes;
  PutCount(facets.points.size(), bytes);
  for (const gp_Pnt &point : facets.points) {
    for (int axis = 1; axis <= 3; ++axis) Put(point.Coord(axis) / kMillimetresPerMetre, bytes);
  }
  PutCount(facets.triangles.size(), bytes);
  for (const Triangle &triangle : facets.triangles) {
    for (const std::int32_t point : triangle.points) Put(point, bytes);
    Put(std::int32_t{triangle.face}, bytes);
  }
  PutCount(facets.narrow.size(), bytes);
  for (const std::int32_t face : facets.narrow) Put(face, bytes);
  return bytes;
}

std::string Packed(const BodyRefused &refused) {
  std::string bytes;
  Put(std::int32_t{refused.lostFaces}, bytes);
  PutCount(std::strlen(refused.what()), bytes);
  return bytes + refused.what();
}

// The request is packed to 12 bytes, so its fields are copied one by one and not as a struct,
// which may have padding. With another size both stay 0, and Answer refuses the tolerance.
struct FacetRequest {
  std::int32_t body = 0;
  double tolerance = 0;

  explicit FacetRequest(const std::string &bytes) {
    if (bytes.size() != sizeof body + sizeof tolerance) return;
    std::memcpy(&body, bytes.data(), sizeof body);
    std::memcpy(&tolerance, bytes.data() + sizeof body, sizeof tolerance);
  }
};

Facets Answer(const FacetRequest &request, const TransmitData &data) {
  const TransmitNode *body = data.Find(request.body);
  // Written as a negation so that a NaN tolerance is refused too.
  if (!body || body->Type() != XType::Body || !(request.tolerance > 0)) throw BodyRefused(0, "There is no such body.");
  return FacetBody(*body, request.tolerance * kMillimetresPerMetre);
}

void Answer(const FacetRequest &request, const TransmitData &data, std::FILE *output) {
  try {
    // Where OpenCASCADE converts signals, those raised below arrive as exceptions, so this has to
    // stand first in the block. The mesh is packed before helper_Send is called, so a failure in
    // meshing leaves no half answer in the output.
    OCC_CATCH_SIGNALS
    helper_Send(std::int32_t(PsAnswer::Mesh), Packed(Answer(request, data)), output);
  } catch (const BodyRefused &refused) {
    helper_Send(std::int32_t(PsAnswer::Failure), Packed(refused), output);
  } catch (...) {
    helper_Send(std::int32_t(PsAnswer::Failure), Packed(BodyRefused(0, "The body is too hard to mesh.")), output);
  }
}

}  // namespace

int main() {
  helper_Confine();
  std::FILE *output = helper_TakeOutput();
  // With false, floating point errors raise no signal but go on as infinity or NaN.
  OSD::SetSignal(false);
  // The default printer writes to standard output, where its text would mix with the answers.
  Message::DefaultMessenger()->ChangePrinters().Clear();
  TransmitData data;
  std::int32_t kind = 0;
  for (std::string bytes; helper_Receive(kind, bytes);) {
    if (kind == std::int32_t(PsRequest::Data)) {
      static_cast<void>(data.Decode(bytes));  // without data no body is found
    } else if (kind == std::int32_t(PsRequest::Facet)) {
      Answer(FacetRequest(bytes), data, output);
    }
  }
  // It also skips the flushing of stdio buffers, so an answer has to be flushed by the time it is
  // sent.
  _exit(0);  // freeing the shapes would only take time
}
