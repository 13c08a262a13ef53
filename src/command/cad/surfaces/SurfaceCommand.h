// SurfaceCommand: a command that makes surfaces, from points or from curves that the user picks.
#pragma once

#include "cfiles/trace/splines/NlibConstruct.h"
#include "command/cad/CadCommand.h"

class SurfaceCommand : public CadCommand {
 protected:
  // Adds surfaces. A failure has the last step asked again.
  virtual Status Build() = 0;
  // Within the general tolerance.
  Status AddPatch(NurbsSurfaceRecord patch, KindFlags kind = kKindSurface);
  Status AddMesh(Owned<Mesh> mesh, KindFlags kind = kKindSurface);

  // Asks for as many curves as the user wants, until the right button.
  static CommandInputStep CurvesStep(const UserText &prompt) {
    return PickStep(PickMode::Repeated, kKindCurve, prompt, kInvalidCurve);
  }

  // The normal of a curve turned to the side to which the construction plane faces.
  Vec3 Upwards(const Vec3 &normal) const;

  bool Execute() override;
};
