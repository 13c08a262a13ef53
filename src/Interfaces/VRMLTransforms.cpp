#include "Interfaces/VRMLTransforms.h"

#include <cmath>
#include <utility>

#include "cfiles/base/text/text.h"

namespace {

constexpr double kAny = NAN;
constexpr double kNoShift[] = {0, 0, 0}, kNoTurn[] = {kAny, kAny, kAny, 0}, kNoScale[] = {1, 1, 1};
constexpr double kUnitMatrix[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Whether the token is the name of a node that transforms. Its fields alone don't tell: textures and extrusions have
// fields of the same names.
bool NamesTransform(std::string_view token) {
  return token == "Transform" || token == "MatrixTransform" || token == "Translation" || token == "Rotation" ||
         token == "Scale";
}

// The value with which the field transforms nothing; empty for all other fields. A centre or an orientation of the
// scale does nothing by itself.
std::span<const double> IdentityOf(std::string_view field) {
  if (field == "translation") return kNoShift;
  if (field == "rotation") return kNoTurn;
  if (field == "scale" || field == "scaleFactor") return kNoScale;
  if (field == "matrix") return kUnitMatrix;
  return {};
}

}  // namespace

void VRMLTransformWatch::NoteInTransform(std::string_view token) {
  const std::optional<double> number = identity.empty() ? std::nullopt : text_ParseDouble(token);
  if (number) {
    met |= !std::isnan(identity.front()) && *number != identity.front();
    identity = identity.subspan(1);
  } else {
    identity = IdentityOf(token);
  }
}

void VRMLTransformWatch::Note(std::string_view token) {
  const bool afterName = std::exchange(namedTransform, NamesTransform(token));
  if (!nodesAreTransforms.empty() && nodesAreTransforms.back()) NoteInTransform(token);
  if (token == "{") nodesAreTransforms.push_back(afterName);
  if (token == "}" && !nodesAreTransforms.empty()) nodesAreTransforms.pop_back();
}
