/*
 * Makes new objects from the pieces of an edit and swaps them for the old curves. Execute empties
 * the four lists, Edit fills them through Replace and AddCurve, and only then is the change asked
 * about and carried out.
 */
#include "command/cad/CurveEditCommand.h"

Traces CurveEditCommand::Boundaries() const {
  Traces traces;
  for (const MGraphic *curve : part.database.GetDisplayedCurves()) traces.push_back(curve->GetTrace());
  return traces;
}

Status CurveEditCommand::Replace(MGraphic &curve, TraceList pieces, Relink relink) {
  OwnedObjects objects = part.database.CreateCurves(std::move(pieces));
  // Assigns only the GraphicAttributes part of the curve, so the piece keeps its own geometry.
  for (const Owned<MGraphic> &piece : objects) static_cast<GraphicAttributes &>(*piece) = curve;
  const bool goesOn = relink == Relink::Yes && !objects.empty();
  (goesOn ? succeeded : gone).push_back(&curve);
  if (goesOn) successors.push_back(std::move(objects.front()));
  std::ranges::move(objects, std::back_inserter(others));
  return Status::Ok;
}

TraceList CurveEditCommand::Only(Owned<Trace> piece) {
  TraceList list;
  trace_AppendToList(std::move(piece), list);
  return list;
}

void CurveEditCommand::AddCurve(Owned<Trace> trace) { others.push_back(part.database.CreateCurve(std::move(trace))); }

bool CurveEditCommand::Execute() {
  succeeded.clear();
  gone.clear();
  successors.clear();
  others.clear();
  if (Edit() != Status::Ok) return false;
  // One question covers both lists, so that a refusal comes before either change is made.
  ObjectList changing = succeeded;
  changing.insert(changing.end(), gone.begin(), gone.end());
  if (!MayChange(changing)) return false;
  // Two changes, as operations go on with the successors alone.
  removedObjects = std::exchange(succeeded, {});
  newObjects = std::exchange(successors, {});
  CommitChanges(Relink::Yes);
  // This second change is not committed here but left in the two members on return.
  removedObjects = std::exchange(gone, {});
  newObjects = std::exchange(others, {});
  return true;
}
