/*
 * Reads a STEP or IGES file with OpenCASCADE, gathers its roots into one shape and meshes that;
 * the result is dropped, as only the time spent matters to the caller.
 */
#include "reference.h"

#include <BRepMesh_IncrementalMesh.hxx>
#include <IGESControl_Reader.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <STEPControl_Reader.hxx>

namespace {

// Takes a temporary of either reader through their common base class.
TopoDS_Shape Read(XSControl_Reader &&reader, const std::string &path) {
  reader.ReadFile(path.c_str());
  reader.TransferRoots();
  return reader.OneShape();
}

}  // namespace

void ReadAndMeshByReference(const std::string &path, bool isIges, double tolerance) {
  // In radians, and so wide that in practice the tolerance alone decides how fine the mesh gets.
  constexpr double kAngle = 3;
  // Without its printers OpenCASCADE can't write messages in between the benchmark's rows.
  Message::DefaultMessenger()->ChangePrinters().Clear();
  const TopoDS_Shape shape = isIges ? Read(IGESControl_Reader(), path) : Read(STEPControl_Reader(), path);
  BRepMesh_IncrementalMesh(shape, tolerance, false, kAngle, false);
}
