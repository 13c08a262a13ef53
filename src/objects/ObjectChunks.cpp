/*
 * Writes lists of curves or surfaces to a file and reads them back. WriteObjects and ReadObjects
 * hold the loop that both kinds share, and a function pointer supplies the part that differs, the
 * shape. Each record is the shape followed by its attributes, and reading has to take them in that
 * same order. Layers are stored as positions in the layer list, so that list must have the same
 * order in both directions.
 */
#include "objects/ObjectChunks.h"

#include <unordered_map>

#include "cfiles/base/files/archive.h"
#include "cfiles/mesh/mesharchive.h"
#include "cfiles/trace/TraceBinary.h"

namespace {

// The attributes add up to 51 bytes: 32 for the name, four int32 fields of 4 and three colour
// bytes. A change to the fields in WriteAttributes must change this figure too, as it is what gets
// skipped after an empty shape.
constexpr int kNameBytes = 32, kAttributeBytes = 51;
constexpr double kTraceVersion = 4;

void WriteAttributes(OutputFile &file, const MGraphic &object, std::int32_t layerIndex) {
  archive_WriteText(object.name, kNameBytes, file);
  archive_Write(layerIndex, file);
  archive_WriteFlag(object.useLayerColor, file);
  archive_WriteAll(file, object.storedAttribute, object.color.red, object.color.green, object.color.blue,
                   object.GetId());
}

Status ReadAttributes(InputFile &file, const LayerList &layers, MGraphic &object) {
  std::int32_t layerIndex = 0;
  ObjectId id = 0;
  QX_TRY(archive_ReadText(object.name, kNameBytes, file));
  QX_TRY(archive_Read(layerIndex, file));
  QX_TRY(archive_ReadFlag(object.useLayerColor, file));
  QX_TRY(archive_ReadAll(file, object.storedAttribute, object.color.red, object.color.green, object.color.blue, id));
  // An index outside the list leaves the object on the layer its constructor was given, which
  // ReadObjects makes the first.
  if (layerIndex >= 0 && layerIndex < std::ssize(layers)) object.layer = layers[layerIndex].get();
  object.SetId(id);
  return Status::Ok;
}

Status WriteObjects(OutputFile &file, const ObjectList &objects, const LayerList &layers,
                    Status (*writeShape)(OutputFile &, const MGraphic &)) {
  std::unordered_map<const CLayer *, std::int32_t> indexOf;  // 0 for a layer that is not among them
  for (const Owned<CLayer> &layer : layers) indexOf.emplace(layer.get(), indexOf.size());
  archive_WriteCount(std::ssize(objects), file);
  for (const MGraphic *object : objects) {
    QX_TRY(writeShape(file, *object));
    WriteAttributes(file, *object, indexOf[object->layer]);
  }
  // WriteAttributes returns nothing, so its failures can be seen only in the status of the file.
  return file.status();
}

Status ReadObjects(InputFile &file, const LayerList &layers,
                   Status (*readShape)(InputFile &, CLayer &, Owned<MGraphic> &), OwnedObjects &objects) {
  int count = 0;
  QX_TRY(archive_ReadCount(count, kAttributeBytes, file));
  // Filled apart from the caller's list, which is replaced only once every record has been read. A
  // failure halfway leaves that list as it was.
  OwnedObjects read(count);
  for (Owned<MGraphic> &object : read) {
    QX_TRY(readShape(file, *layers.front(), object));
    // An empty shape still has its attributes behind it. They must be skipped, or the next record
    // would be read from the wrong place.
    QX_TRY(object ? ReadAttributes(file, layers, *object) : archive_Skip(kAttributeBytes, file));
  }
  objects = std::move(read);
  return Status::Ok;
}

Status WriteMesh(OutputFile &file, const MGraphic &surface) { return mesharchive_WriteV3(file, *surface.GetMesh()); }

Status WriteTrace(OutputFile &file, const MGraphic &curve) {
  return trace_WriteBinary(kTraceVersion, file, *curve.GetTrace());
}

Status ReadSurface(InputFile &file, CLayer &layer, Owned<MGraphic> &surface) {
  Owned<Mesh> mesh;
  QX_TRY(mesharchive_ReadV3(file, mesh));
  if (mesh) surface.reset(new MSurface(std::move(mesh), layer));
  return Status::Ok;
}

Status ReadCurve(InputFile &file, CLayer &layer, Owned<MGraphic> &curve) {
  Owned<Trace> trace;
  QX_TRY(trace_ReadBinary(kTraceVersion, file, trace));
  if (!trace) return Status::Ok;
  // An interior point of an arc needs a neighbour on both sides, so a trace can't start or end
  // with one.
  if (trace->front().IsArcInterior() || trace->back().IsArcInterior()) return Status::ReadFailed;
  curve.reset(new MCurve(std::move(trace), layer));
  return Status::Ok;
}

}  // namespace

Status objects_WriteSurfaces(OutputFile &file, const ObjectList &surfaces, const LayerList &layers) {
  return WriteObjects(file, surfaces, layers, WriteMesh);
}

Status objects_WriteCurves(OutputFile &file, const ObjectList &curves, const LayerList &layers) {
  return WriteObjects(file, curves, layers, WriteTrace);
}

Status objects_ReadSurfaces(InputFile &file, const LayerList &layers, OwnedObjects &surfaces) {
  return ReadObjects(file, layers, ReadSurface, surfaces);
}

Status objects_ReadCurves(InputFile &file, const LayerList &layers, OwnedObjects &curves) {
  return ReadObjects(file, layers, ReadCurve, curves);
}
