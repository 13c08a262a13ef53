/*
 * Gets the mesh of a body from a child process, or from the meshes that it made before. A call
 * looks for a known mesh first; otherwise it starts the process if needed, sends the transmit data
 * if they changed, asks for the body by its node, and checks the answer before handing it on. The
 * process, the data it holds and the known meshes are one shared state and must change together,
 * for a node's index means something only within its own data. Nothing here locks that state.
 */
#include "kits/pskernel/FacetProgram.h"

#include <set>

#include "cfiles/base/files/ChildProcess.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/text/text.h"
#include "kits/psfacet/wire.h"

namespace {

// The length is compared with this before the answer is read, so that a wrong one can't ask for a
// huge buffer.
constexpr std::int32_t kMostBytes = 1 << 30;  // of one answer

struct KnownMesh {
  double tolerance = 0;
  FacetMesh mesh;
};

struct FacetProgram {
  ChildProcess process;
  // Compared by address, not by content. Holding the pointer also keeps that address from being
  // reused for other data.
  std::shared_ptr<const std::string> data;  // that it has
  std::map<int, KnownMesh> placed;          // by the body's node, since assemblies repeat their bodies
};

FacetProgram &Program() {
  static FacetProgram program;
  return program;
}

template <class Value>
void Append(const Value &value, std::string &bytes) {
  bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
}

// The head is 8 bytes, the kind and the body's length, as wire.h lays them down.
Status Send(PsRequest kind, std::string_view body, ChildProcess &process) {
  std::string head;
  Append(kind, head);
  Append(static_cast<std::int32_t>(body.size()), head);
  QX_TRY(process.Write(head));
  return process.Write(body);
}

Status Prepare(const KernelEntity &body, FacetProgram &program) {
  if (!program.process.IsStarted()) {
    // A new process knows no data; forgetting the pointer makes the code below send them again,
    // even for the same part.
    program.data.reset();
    if (program.process.Start({process_ProgramPath("psfacet")}) != Status::Ok) return Status::CannotOpenFile;
  }
  // Renewed for each request: a body of 100 faces gets 30 + 25 = 55 seconds.
  program.process.AllowProcessorSeconds(PsAllowedSeconds(body.faceCount));
  if (program.data == body.data) return Status::Ok;
  program.data = body.data;
  program.placed.clear();
  return Send(PsRequest::Data, *body.data, program.process);
}

Status Ask(const KernelEntity &body, double tolerance, PsAnswer &kind, std::string &answer) {
  FacetProgram &program = Program();
  QX_TRY(Prepare(body, program));
  std::string request;
  Append(static_cast<std::int32_t>(body.node), request);
  Append(tolerance, request);
  QX_TRY(Send(PsRequest::Facet, request, program.process));
  QX_TRY(program.process.Read(2 * sizeof(std::int32_t), answer));
  InputFile head(answer);
  std::int32_t length = 0;
  QX_TRY(archive_ReadAll(head, kind, length));
  if (length < 0 || length > kMostBytes) return Status::ReadFailed;
  return program.process.Read(length, answer);
}

// Corners are checked because users of the mesh take them as indices into its points. The set
// collects each face once, however many triangles it has: a body of 6 faces passes with 5 of them
// in triangles and 1 in the narrow list, but not if one is in neither.
Status TakeMesh(InputFile &answer, const KernelEntity &body, FacetMesh &mesh) {
  int count = 0;
  QX_TRY(archive_ReadCount(count, sizeof(Vec3), answer));
  mesh.points.resize(count);
  for (Vec3 &point : mesh.points) QX_TRY(archive_Read(point, answer));
  std::set<std::int32_t> faces;
  QX_TRY(archive_ReadCount(count, 4 * sizeof(std::int32_t), answer));
  mesh.triangles.resize(count);
  for (auto &corners : mesh.triangles) {
    std::int32_t face = 0;
    QX_TRY(archive_ReadAll(answer, corners[0], corners[1], corners[2], face));
    for (const std::int32_t corner : corners) {
      if (corner < 0 || corner >= std::ssize(mesh.points)) return Status::ReadFailed;
    }
    faces.insert(face);
  }
  QX_TRY(archive_ReadCount(count, sizeof(std::int32_t), answer));
  for (std::int32_t face = 0; count > 0; --count) {
    QX_TRY(archive_Read(face, answer));
    faces.insert(face);
  }
  return std::ssize(faces) == body.faceCount ? Status::Ok : Status::ReadFailed;
}

// The count of faces is read only to get to the text behind it. If the text can't be read, the
// failure is reported without a reason.
PkCode TakeFailure(InputFile &answer) {
  std::int32_t faces = 0;
  int length = 0;
  std::string reason;
  if (archive_Read(faces, answer) == Status::Ok && archive_ReadCount(length, 1, answer) == Status::Ok) {
    reason.resize(length);
    if (answer.Read(reason.data(), length) != Status::Ok) reason.clear();
  }
  return kernel_Fail(kPkFacesFailed, reason.empty() ? "" : reason + " Please export the part as STEP.");
}

// A finer mesh also serves a coarser request: one made for 0.001 fits 0.002, but not 0.0005. The
// pointer holds only until `placed` changes, so the caller copies the mesh at once.
const FacetMesh *FindKnown(const KernelEntity &body, double tolerance) {
  constexpr double kRounding = 1 + 1e-9;  // a turn changes the tolerance by so little
  const FacetProgram &program = Program();
  const auto known = program.placed.find(body.node);
  const bool fits = program.data == body.data && known != program.placed.end();
  return fits && known->second.tolerance <= tolerance * kRounding ? &known->second.mesh : nullptr;
}

// Has the program make the body's facets. After a crash, a hang or a cancel it is started again for the next body.
PkCode Build(const KernelEntity &body, double tolerance, FacetMesh &mesh) {
  PsAnswer kind{};
  std::string bytes;
  const Status status = Ask(body, tolerance, kind, bytes);
  // After a broken exchange, the rest of an answer could still arrive and be taken for the next
  // one.
  if (status != Status::Ok) Program().process.Kill();
  if (status == Status::Aborted) return kPkCancelled;
  if (status == Status::CannotOpenFile) return kernel_Fail(kPkFacesFailed, "The program psfacet is missing.");
  if (status != Status::Ok) return kPkFacesFailed;
  InputFile answer(std::move(bytes));
  if (kind != PsAnswer::Mesh) return TakeFailure(answer);
  return TakeMesh(answer, body, mesh) == Status::Ok ? kPkOk : kPkFacesFailed;
}

}  // namespace

PkCode facetprogram_Mesh(const KernelEntity &body, double tolerance, FacetMesh &mesh) {
  if (const FacetMesh *known = FindKnown(body, tolerance)) {
    mesh = *known;
    return kPkOk;
  }
  const PkCode code = Build(body, tolerance, mesh);
  // Parts themselves aren't kept, only bodies placed in assemblies, whose copies share a node.
  // Prepare has already matched `placed` to this body's data, and a finer mesh replaces a coarser
  // one.
  if (code == kPkOk && !body.isPart) Program().placed[body.node] = {tolerance, mesh};
  return code;
}

void facetprogram_Stop() {
  Program().process.Kill();
  Program().data.reset();
  Program().placed.clear();
}
