// The modeless sheets of the 2.5-axis operations. Their first pages are in pocketing.cpp (facing too), profiling.cpp
// and following.cpp (re-machining and engraving); pages.h has those that several of them show.
#pragma once

#include "dialogs/CCutPropertySheetModeless.h"

// What such a sheet is made with.
struct PlanarSheetJob {
  MopType type;
  QString caption;
  MopSheetRequest request;
  SheetScene scene;
};

class PlanarSheet : public CCutPropertySheetModeless {
 protected:
  explicit PlanarSheet(const PlanarSheetJob &job)
      : CCutPropertySheetModeless(job.caption, nullptr, 0, job.request, job.scene), type(job.type) {}

  const MopType type;
};

class CFaceParamsSheet final : public PlanarSheet {
 public:
  explicit CFaceParamsSheet(const PlanarSheetJob &job) : PlanarSheet(job) { BuildPages(); }

 private:
  void BuildPages() override;
};

// Plain or advanced, as the type says.
class CPocketParamsSheet final : public PlanarSheet {
 public:
  explicit CPocketParamsSheet(const PlanarSheetJob &job) : PlanarSheet(job) { BuildPages(); }

 private:
  void BuildPages() override;
};

// Likewise.
class CProfileParamsSheet final : public PlanarSheet {
 public:
  explicit CProfileParamsSheet(const PlanarSheetJob &job) : PlanarSheet(job) { BuildPages(); }

 private:
  void BuildPages() override;
};

class CRemachineParamsSheet final : public PlanarSheet {
 public:
  explicit CRemachineParamsSheet(const PlanarSheetJob &job) : PlanarSheet(job) { BuildPages(); }

 private:
  void BuildPages() override;
};

class CEngraveParamsSheet final : public PlanarSheet {
 public:
  explicit CEngraveParamsSheet(const PlanarSheetJob &job) : PlanarSheet(job) { BuildPages(); }

 private:
  void BuildPages() override;
};
