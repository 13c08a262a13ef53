// The step and the read-outs that know the main program.
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/TRI.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "drive/targets.h"

namespace {

// Tests for the frame first, so that a script run in a program without a document fails with a
// message and doesn't reach for one.
CLumDoc &Doc() {
  Require(SheetFrame::Get(), "this program has no part");
  return CLumDoc::Get();
}

// Starts with a space so that the parts of a line can be strung together. A caller that puts it
// first cuts the space off with mid(1).
QString Whole(const char *name, int number) { return QString(" %1 %2").arg(name).arg(number); }
// A tiny negative such as -0.00001 rounds to "-0.0000". The sign is removed so that read-outs
// don't differ over rounding noise.
QString Figure(double value) { return ' ' + QString::number(value, 'f', 4).replace("-0.0000", "0.0000"); }
// The program's texts are in code page 1252 and are converted before Qt takes them as UTF-8.
QString Quoted(const std::string &text) { return " \"" + QString::fromStdString(text_Cp1252ToUtf8(text)) + '"'; }

QString BoxText(const BoundingBox &box) {
  QString text = " box";
  // A box to which nothing was added has its minimum above its maximum. It is printed as zeros,
  // not as the limits it starts from.
  const bool empty = box.min.x > box.max.x;
  for (const Vec3 &corner : {empty ? Vec3{} : box.min, empty ? Vec3{} : box.max}) {
    text += Figure(corner.x) + Figure(corner.y) + Figure(corner.z);
  }
  return text;
}

void PrintPart(StepWords &) {
  const CLumDoc &doc = Doc();
  Print(QString(doc.IsMetric() ? "part mm" : "part inch") + Whole("surfaces", doc.GetSurfaceCount()) +
        Whole("triangles", doc.database.GetTriangleCount()) + Whole("curves", doc.GetCurveCount()) +
        Whole("selected", doc.database.GetObjects(kSelectedObjects).size()) + BoxText(doc.GetGeometryBoundingBox()) +
        (doc.IsModified() ? " (modified)" : ""));
}

QString ShapeText(const Trace &trace) {
  int lines = 0, arcs = 0;
  for (const TraceElement &element : trace_Elements(trace)) {
    // An element that is neither curved nor a line counts as nothing. A trace made only of such
    // elements is therefore open, however small its gap.
    arcs += element.IsCurved();
    lines += element.kind == ElementKind::Line;
  }
  const bool closed = lines + arcs > 0 && trace_GetGap(trace) <= kPointTolerance;
  return (closed ? " closed" : " open") + Whole("lines", lines) + Whole("arcs", arcs) + " length" +
         Figure(trace_GetLength(trace)) + BoxText(trace_GetTightBox(trace));
}

QString ShapeText(const Mesh &mesh) {
  double area = 0;
  // The area is the sum over the triangles, so it is that of the surface itself and not of its
  // outline.
  for (const MeshTriangle &triangle : mesh.triangles) area += tri_Area(mesh_GetTriangleCorners(triangle));
  return Whole("triangles", mesh.triangles.size()) + " area" + Figure(area) + BoxText(mesh.box);
}

void PrintObjects(const char *kind, ObjectScope scope) {
  for (int number = 0; const MGraphic *object : Doc().database.GetObjects(scope)) {
    // An object without a trace is taken to have a mesh, so the scope must hold no other kind.
    const QString shape = object->GetTrace() ? ShapeText(*object->GetTrace()) : ShapeText(*object->GetMesh());
    Print(Whole(kind, ++number).mid(1) + Quoted(object->name) + " layer" + Quoted(object->layer->record->name) + shape +
          Marks(object->IsSelected()));
  }
}

void PrintTools(StepWords &) {
  for (int number = 0; const ToolEntry &entry : Doc().tools) {
    const CuttingTool &tool = Tool_Record(entry);
    // The record holds the radius, so it is doubled. The current tool is recognised by its
    // address, not by its name, which another may share.
    Print(Whole("tool", ++number).mid(1) + Quoted(tool.name) + " diameter" + Figure(2 * tool.radius) +
          Marks(&entry == Doc().currentTool));
  }
}

void PrintStock(StepWords &) {
  const StockRecord *stock = Doc().GetStock();
  if (!stock) return Print("stock none");
  BoundingBox box;
  // The part's box goes along because the stock's size may depend on it. A failure here ends the
  // step and prints no line.
  Require(stock_GetBox(nullptr, &Doc().GetGeometryBoundingBox(), *stock, box) == Status::Ok, "the stock has no box");
  Print(Whole("stock", static_cast<int>(stock->kind)).mid(1) + BoxText(box));
}

void PrintOperations(StepWords &) {
  for (int number = 0; const Owned<MopRecord> &op : Doc().GetOperationRing()) {
    // An operation may lack a tool, regions or a toolpath. These print as an empty name or as 0,
    // so the line keeps its form.
    Print(Whole("operation", ++number).mid(1) + Whole("type", static_cast<int>(op->type)) + Quoted(op->name) + " tool" +
          Quoted(op->tool ? Tool_Record(*op->tool).name : "") +
          Whole("regions", op->regions ? op->regions->traces.size() : 0) +
          Whole("moves", op->toolpath ? cls_CountMoves(*op->toolpath) : 0) +
          Marks(Doc().IsOperationSelected(op.get())) + (mop_GetOutdatedParts(*op) != 0 ? " (outdated)" : ""));
  }
}

// The number is checked while the step is planned, so an unknown one fails at once and is not
// silently ignored when routed.
void CommandStep(StepWords &words) {
  const int id = words.TakeInt();
  auto *frame = dynamic_cast<CMainFrame *>(&FreeMainWindow());
  Require(frame && frame->commands.Find(id), "there is no such command");
  Later([=] { frame->RouteCommand(id); });  // like a key, it does nothing while it is disabled
}

// No command of the program throws on purpose.
const Command kThrowing{{.id = 65000, .name = "Throw", .run = [] {
                           const Abortable busy;
                           throw std::logic_error("a handler's mistake");
                         }}};

const Step kCommand{"command", CommandStep};
// Curves and surfaces share one printer and differ in the word and the scope; the numbers they
// print start at 1 within each scope.
const ReadOut kReadOuts[] = {{"part", PrintPart},
                             {"curves", [](StepWords &) { PrintObjects("curve", kAllCurves); }},
                             {"surfaces", [](StepWords &) { PrintObjects("surface", kAllSurfaces); }},
                             {"tools", PrintTools},
                             {"stock", PrintStock},
                             {"operations", PrintOperations}};

}  // namespace
