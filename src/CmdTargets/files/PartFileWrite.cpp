/*
 * Saves a part as a header followed by its chunks. First the chunks that have nothing to say for
 * this part are struck from the request, then a table pairs each remaining bit with a function
 * that writes its body. WriteChunk puts the tag and length around each body, and the first error
 * ends the saving. The order of the table is part of the format at both ends: the picture is
 * looked for at a fixed place, and only the last chunk may have an open length.
 */
#include <limits>

#include "CmdTargets/files/OperationChunk.h"
#include "CmdTargets/files/PartFileChunks.h"
#include "CmdTargets/files/ProgramChunk.h"
#include "CmdTargets/part/StockZeros.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/contact/stock/StockArchive.h"
#include "objects/ObjectChunks.h"

namespace {

// Stands in the length field until the body is done. It is a valid length in itself, so a reader
// takes an unfinished chunk to reach to the end of the file.
constexpr std::int32_t kToTheEnd = -1;
constexpr int kProgressSteps = 10;

struct ChunkWriter {
  PartChunks chunk;
  std::function<Status()> writeBody;
};

// The length is known only after the body, so it is filled in afterwards. With the tag at 40, the
// length is at 44 and the body starts at 48; if that ends at 60, 12 is written at 44.
Status WriteChunk(const ChunkWriter &writer, OutputFile &file) {
  archive_WriteAll(file, partfile_TagOf(writer.chunk), kToTheEnd);
  const std::int64_t start = file.Position();
  QX_TRY(writer.writeBody());
  const std::int64_t end = file.Position();
  // Such a body is too long for the 32-bit length field. Operations can keep the open length, but
  // behind any other chunk it would swallow the chunks that follow.
  if (end - start > std::numeric_limits<std::int32_t>::max()) {
    return writer.chunk == kChunkOperations ? Status::Ok : Status::WriteFailed;  // only they come last
  }
  file.Seek(start - sizeof kToTheEnd);
  archive_Write(static_cast<std::int32_t>(end - start), file);
  // Without this the next chunk would overwrite the body just written.
  file.Seek(end);
  return file.status();
}

Status WriteUnits(OutputFile &file, UnitMode units) {
  archive_Write(units, file);
  return file.status();
}

Status WriteProgrammedPoint(OutputFile &file, ProgrammedPoint point) {
  archive_Write(static_cast<std::int32_t>(point), file);
  return file.status();
}

Status WriteStockMaterial(OutputFile &file, const std::string &name) {
  archive_WriteLongText(name, file);
  return file.status();
}

Status WriteCamera(OutputFile &file, const StoredCamera &camera) {
  file.Write(camera.bytes);
  return file.status();
}

// The picture has no length of its own: it is whatever follows the signature up to the end of the
// chunk.
Status WritePreview(OutputFile &file, const std::string &jpeg) {
  archive_WriteText(kPreviewSignature, kSignatureBytes, file);
  file.Write(jpeg);
  return file.status();
}

}  // namespace

Status partfile_WritePart(OutputFile &file, PartChunks chunks, PartModel &part) {
  const Progress progress("Saving File", kProgressSteps);
  // A named local, so that the pause lasts until the function returns and covers all the writers
  // below.
  const StockMode::Pause usersVisibility(part.stockMode);
  zeros_NotePlaces(part);
  ViewSnapshot view;
  // The views are asked only if a chunk needs them, and they fill `view`.
  if (chunks & (kChunkCamera | kChunkPreview)) part.UpdateAllViews(HintCaptureView, &view);
  // No chunk is better than an empty one: ReadCamera expects a fixed number of bytes.
  if (view.camera.bytes.empty()) chunks &= ~kChunkCamera;
  if (!part.GetStock()) chunks &= ~kChunkStock;
  if (part.setup.stockMaterial.empty()) chunks &= ~kChunkStockMaterial;
  if (part.setup.posted.programs.empty()) chunks &= ~kChunkPrograms;
  // The chunk has no body to name a unit, and the reader takes the file's own. So it may be
  // written only if `convertible` is the unit of the part.
  if (part.setup.convertible != part.GetUnitMode()) chunks &= ~kChunkConvertible;
  const LayerList &layers = part.layerMan.GetLayers();
  const Toolpaths toolpaths = chunks & kWithToolpaths ? Toolpaths::With : Toolpaths::Without;
  // The curve chunk and the operations must share this one list, because regions are stored as
  // places in it. Without the curve chunk it is empty, and each region is written as -1.
  const ObjectList curves = chunks & kChunkCurves ? part.database.GetObjects(kAllCurves) : ObjectList{};

  // The first three keep their order and sizes: the preview of the file dialog finds the picture at a fixed place.
  const ChunkWriter writers[] = {
      {kChunkUnits, [&] { return WriteUnits(file, part.GetUnitMode()); }},
      {kChunkCamera, [&] { return WriteCamera(file, view.camera); }},
      {kChunkPreview, [&] { return WritePreview(file, view.jpeg); }},
      {kChunkLayers, [&] { return part.layerMan.WriteChunk(file); }},
      {kChunkCsys, [&] { return part.csysMan.WriteChunk(file); }},
      {kChunkPlane, [&] { return part.planeMan.WriteChunk(file); }},
      {kChunkSurfaces, [&] { return objects_WriteSurfaces(file, part.database.GetObjects(kAllSurfaces), layers); }},
      {kChunkCurves, [&] { return objects_WriteCurves(file, curves, layers); }},
      {kChunkStock, [&] { return StockArchive_WriteStock(version_GetCurrent(), file, part.GetStock()); }},
      {kChunkTools, [&] { return Tool_WriteList(file, part.tools); }},
      {kChunkMachine, [&] { return Machine_WriteChunk(file, part.machine); }},
      {kChunkProgrammedPoint, [&] { return WriteProgrammedPoint(file, part.settings.programmedPoint); }},
      {kChunkStockMaterial, [&] { return WriteStockMaterial(file, part.setup.stockMaterial); }},
      {kChunkConvertible, [] { return Status::Ok; }},
      {kChunkPrograms, [&] { return WritePrograms(file, part.setup.posted, part.GetOperationRing()); }},
      {kChunkOperations, [&] { return WriteOperations(file, toolpaths, part.GetOperationRing(), part.tools, curves); }},
  };
  archive_WriteText(kPartFileSignature, kSignatureBytes, file);
  archive_Write(version_GetCurrent(), file);
  for (const ChunkWriter &writer : writers) {
    if (chunks & writer.chunk) QX_TRY(WriteChunk(writer, file));
    if (!(writer.chunk & (kChunkUnits | kChunkPreview))) ProgressBar_StepIt();
  }
  return file.status();
}
