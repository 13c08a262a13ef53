// The milling tool in a part file.
#include "cfiles/base/files/archive.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "cfiles/trace/TraceBinary.h"

namespace {

// That is 292 bytes with 8-byte doubles. MTOOL_Write fills them with zeros and ReadFields skips
// them, so both must use the same count, or the profile that follows would be read from the wrong
// place.
constexpr int kSpareBytes = 24 * sizeof(double) + 25 * sizeof(std::int32_t);
constexpr int kProfileFileBytes = 1024;

// The order of the reads must match MTOOL_Write. Each version check returns early for an older
// file, and the fields that it did not hold keep the defaults of a new record.
Status ReadFields(double version, InputFile &file, MillToolRecord &tool) {
  QX_TRY(archive_Read(tool.id, file));
  QX_TRY(archive_ReadText(tool.name, kToolNameBytes, file));
  QX_TRY(archive_ReadAll(file, tool.shape, tool.radius, tool.cornerRadius, tool.fluteLength, tool.totalLength,
                         tool.taperAngle, tool.tipAngle, tool.toolNumber, tool.flutes, tool.materialIndex));
  QX_TRY(archive_ReadText(tool.material, kToolMaterialBytes, file));
  if (version < kToolRegistersVersion) return Status::Ok;

  QX_TRY(archive_ReadAll(file, tool.direction, tool.adjustRegister, tool.cutcomRegister, tool.zOffset));
  if (version < kToolCommentVersion) return Status::Ok;

  QX_TRY(archive_ReadFlag(tool.inserts, file));
  QX_TRY(archive_Read(tool.insertWidth, file));
  QX_TRY(archive_ReadText(tool.comment, kToolCommentBytes, file));
  if (version < kToolShankVersion) return Status::Ok;

  QX_TRY(archive_ReadAll(file, tool.shankDiameter, tool.coolant, tool.threadPitch));
  QX_TRY(archive_Skip(kSpareBytes, file));
  // Only a user-defined tool has a profile behind the spare bytes. Reading on for another shape
  // would eat into whatever comes next in the file.
  if (tool.shape != MillToolShape::UserDefined) return Status::Ok;

  QX_TRY(archive_ReadText(tool.profileFile, kProfileFileBytes, file));
  return trace_ReadBinary(version, file, tool.exactOutline);
}

// A stored lollipop may have a shank that a new one is refused; its part must still open.
Status RebuildStored(MillToolRecord &tool) {
  // MTOOL_Rebuild gives the tool a new id, so the stored one is kept aside and put back.
  const ObjectId id = tool.id;
  const double shankDiameter = tool.shankDiameter;
  MillToolSpec spec = MTOOL_SpecOf(tool);
  // With a diameter of 10 and a stored shank of 12, the rebuild sees 10 and accepts it, and 12 is
  // restored afterwards. The outline is the same for both, since DrawLollipop caps the neck at the
  // tool's radius.
  if (spec.shape == MillToolShape::Lollipop) spec.shankDiameter = std::min(shankDiameter, spec.diameter);
  QX_TRY(MTOOL_Rebuild(spec, tool));
  tool.id = id;
  tool.shankDiameter = shankDiameter;
  return Status::Ok;
}

}  // namespace

Status MTOOL_Write(OutputFile &file, const MillToolRecord &tool) {
  const bool hasProfile = tool.shape == MillToolShape::UserDefined;
  // Checked before the first byte goes out, so that a refused tool leaves no partial record.
  if (hasProfile && !tool.exactOutline) return Status::NullReference;
  archive_Write(tool.id, file);
  archive_WriteText(tool.name, kToolNameBytes, file);
  archive_WriteAll(file, tool.shape, tool.radius, tool.cornerRadius, tool.fluteLength, tool.totalLength,
                   tool.taperAngle, tool.tipAngle, tool.toolNumber, tool.flutes, tool.materialIndex);
  archive_WriteText(tool.material, kToolMaterialBytes, file);
  archive_WriteAll(file, tool.direction, tool.adjustRegister, tool.cutcomRegister, tool.zOffset);
  archive_WriteFlag(tool.inserts, file);
  archive_Write(tool.insertWidth, file);
  archive_WriteText(tool.comment, kToolCommentBytes, file);
  archive_WriteAll(file, tool.shankDiameter, tool.coolant, tool.threadPitch);
  archive_WriteZeros(kSpareBytes, file);
  // The single writes are not checked one by one; the file is asked for its status once at the
  // end.
  if (!hasProfile) return file.status();

  archive_WriteText(tool.profileFile, kProfileFileBytes, file);
  return trace_WriteBinary(kToolShankVersion, file, *tool.exactOutline);
}

Status MTOOL_Read(double version, InputFile &file, Owned<MillToolRecord> &tool) {
  // Read into a record of its own, so that the caller's tool is replaced only after both reading
  // and rebuilding have succeeded.
  Owned<MillToolRecord> read = MakeOwned<MillToolRecord>();
  QX_TRY(ReadFields(version, file, *read));
  QX_TRY(RebuildStored(*read));
  tool = std::move(read);
  return Status::Ok;
}

Status MTOOL_ReadList(double version, InputFile &file, MillToolList &list) {
  std::int32_t count = 0;
  QX_TRY(archive_Read(count, file));
  // The caller's list is likewise replaced only when the last tool is in. A count of zero gives an
  // empty list.
  MillToolList read;
  while (read.size() < count) QX_TRY(MTOOL_Read(version, file, array_Append(nullptr, read)));
  list = std::move(read);
  return Status::Ok;
}
