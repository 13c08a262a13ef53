// lab mill JOB.txt OUT.qxp: the job as a part file, for quarrix.
#include "CmdTargets/files/PartFile.h"
#include "CmdTargets/part/JobAsPart.h"
#include "lab/mill.h"

namespace {

constexpr RgbColor kSteelBlue{120, 140, 170};

// "ball:6" becomes "Ball 6".
void NameForUsers(CuttingTool &tool) {
  std::ranges::replace(tool.name, ':', ' ');
  if (!tool.name.empty()) tool.name.front() = static_cast<char>(std::toupper(tool.name.front()));
}

void WritePart(MillJob &job, const std::string &path) {
  PartModel part;
  CopyJobIntoPart(job, part);
  CLayer &layer = part.layerMan.AddLayer({.name = "Part", .color = kSteelBlue});
  for (MGraphic *surface : part.database.GetObjects(kAllSurfaces)) surface->layer = &layer;
  for (ToolEntry &tool : part.tools) NameForUsers(Tool_Record(tool));
  OutputFile file;
  lab_Check(file.Open(path), path);
  lab_Check(partfile_WritePart(file, kWholePart, part), path);
  lab_Check(file.Commit(), path);
}

const MillWriter kPartWriter{".qxp", WritePart};

}  // namespace
