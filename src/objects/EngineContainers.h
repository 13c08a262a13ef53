// The engine takes meshes in a Geom and traces in a TraceList, both of which own what they hold. These two lend it
// those of database objects in that form, without a copy. The borrower adds, removes and replaces nothing.
#pragma once

#include "cfiles/mesh/geom.h"
#include "cfiles/trace/cvgeom.h"
#include "objects/MGraphic.h"

// Good for as long as the objects live.
class LentGeom {
 public:
  explicit LentGeom(const ObjectList &objects = {}) { Fill(objects); }
  ~LentGeom() { GiveBack(); }

  // With the surfaces among the objects. The geometry keeps its address and gets a new id.
  void Fill(const ObjectList &objects);
  Geom &Get() const { return *geom; }

 private:
  void GiveBack();

  Owned<Geom> geom = geom_Create(false, GeomSource::Built);
};

// Good for as long as the objects live.
class LentCurves {
 public:
  // The curves among the objects.
  explicit LentCurves(const ObjectList &objects);
  ~LentCurves();

  const CurveSet &Get() const { return *set; }
  const TraceList &GetTraces() const { return set->traces; }
  // For routines that put the list in another order.
  TraceList &GetTraces() { return set->traces; }

 private:
  Owned<CurveSet> set = cvgeom_Create(CurveUnits::Unknown, CurveSource::Built);
};
