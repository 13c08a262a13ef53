/*
 * Edits the values of one tool type and keeps them consistent while a tool is loaded, renamed,
 * resized or given a profile file. LoadTool fills the members and shows them, the form then edits
 * them in place, and Values hands out a copy with the typed texts put back in. For taps the thread
 * pitch follows name and diameter until it is typed itself. For user-defined tools ReadProfile
 * turns the typed path into a curve that the dialog owns.
 */
#include "dialogs/setup/tools/CToolShapeDlg.h"

#include "CmdTargets/files/ToolProfile.h"
#include "CmdTargets/part/CoarseThreads.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/util.h"
#include "cfiles/toolpath/tools/MTOOLOutline.h"
#include "classlib/controls/Text.h"
#include "classlib/recordtext.h"
#include "command/document/files.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/tools/ToolPicture.h"

namespace {

// The spins are numbered after their fields.
constexpr int kSpinOffset = 10000;

// The path may have been typed with backslashes.
Owned<Trace> ReadProfileAt(std::string path) {
  if (!util_FileExists(path)) std::ranges::replace(path, '\\', '/');
  return toolprofile_Read(path, Doc());
}

}  // namespace

// The type is kept by reference and must outlive the dialog. The name is taken from values, so
// values must stay declared before it.
CToolShapeDlg::CToolShapeDlg(const ToolType &shownType, UnitMode units, Action onNameEdited)
    : type(shownType),
      unit(units),
      values(DefaultToolValues(type, units)),
      name(FromRecordText(values.name)),
      nameEdited(std::move(onNameEdited)) {}

void CToolShapeDlg::LoadTool(const ToolEntry &tool) {
  const double insertRadius = values.insertRadius;
  values = ToolValuesOf(tool);
  if (!values.inserts) values.insertRadius = insertRadius;  // something to start from
  name = FromRecordText(values.name);
  typedPitch.reset();
  // Only a pitch that differs from the coarse one for this diameter is remembered: where coarse is
  // 1.5, a pitch of 1.25 is kept, while 1.5 leaves ownPitch empty.
  const bool isCoarse = bs_IsEqualTol(values.threadPitch, threads_CoarsePitch(values.diameter, unit), kPointTolerance);
  ownPitch = isCoarse ? std::nullopt : std::optional(values.threadPitch);
  isDiameterTyped = false;
  profileFile = QString::fromStdString(values.profileFile);
  const Trace *own = tool.mill ? MTOOL_SpecOf(*tool.mill).profile : nullptr;
  profile = own ? ring_Copy(*own) : nullptr;
  UpdateData(false);
}

ToolValues CToolShapeDlg::Values() const {
  ToolValues typed = values;
  // The typed name goes into the copy only. values.name stays that of the loaded tool, which
  // FollowDiameter needs to tell a new name from the old one.
  typed.name = ToRecordText(name);
  typed.profileFile = profileFile.toStdString();
  return typed;
}

// The file of a tool from elsewhere may be gone; the tool has its profile all the same.
const Trace *CToolShapeDlg::ReadProfile() {
  if (!type.Is(MillToolShape::UserDefined) || profileFile.isEmpty()) return profile.get();
  const std::string path = profileFile.toStdString();
  Owned<Trace> read = ReadProfileAt(path);
  // Under an unchanged path the curve that came with the tool still counts. A new path that gives
  // no curve returns null and leaves the old curve and path in place.
  if (!read) return path == values.profileFile ? profile.get() : nullptr;
  profile = std::move(read);
  values.profileFile = path;
  return profile.get();
}

// A tap that gets another name becomes a new one. Its pitch is that of the last one only while nothing else tells it:
// neither name, nor another diameter.
void CToolShapeDlg::FollowDiameter() {
  if (!type.Is(DrillToolKind::Tap) || typedPitch) return;
  const std::string newName = ToRecordText(name);
  const bool isNew = newName != values.name;
  // The first that applies wins: the own pitch under an unchanged name, the pitch that the name
  // tells, the own pitch again if the diameter is untouched and the old name told none, the coarse
  // pitch. So a renamed tap keeps its 1.25, if neither name tells a pitch, until a diameter is
  // typed.
  std::optional<double> pitch = isNew ? std::nullopt : ownPitch;
  if (!pitch) pitch = threads_NamedPitch(newName, values.diameter, unit);
  const bool isOldNamed = threads_NamedPitch(values.name, values.diameter, unit).has_value();
  if (!pitch && !isDiameterTyped && !isOldNamed) pitch = ownPitch;
  values.threadPitch = pitch.value_or(threads_CoarsePitch(values.diameter, unit));
  ShowTexts({values.threadPitch});
}

Number CToolShapeDlg::FieldOf(const ToolField &field) {
  Number number(field.id, values.*field.measure);
  number.Spin(field.id + kSpinOffset, 0.1, BelowZeroTo(0));
  if (!type.Is(DrillToolKind::Tap) && !type.Is(MillToolShape::UserDefined)) return number;
  const Action diameterTyped = [this] {
    isDiameterTyped = true;
    FollowDiameter();
  };
  if (field.measure == &ToolValues::diameter) number.OnEdit(diameterTyped).OnChange(diameterTyped);
  if (field.measure == &ToolValues::threadPitch) {
    number.TypedInto(typedPitch).OnChange([this] { typedPitch = values.threadPitch; });
  }
  return number;
}

Dialog CToolShapeDlg::Describe() {
  const Action renamed = [this] {
    nameEdited();
    FollowDiameter();
  };
  Group sizes{tr("Tool"),
              {{Label(tr("Name")), Text(1023, name).AtMost(kToolNameBytes - 1).OnEdit(renamed)}},
              {Placeholder(1169)}};
  for (const ToolField &field : type.Fields()) sizes.rows.push_back({Label(tr(field.label)), FieldOf(field)});
  if (type.offersInserts) {
    // Subtracting the bool steps back one row where the type has an insert radius, so the check
    // box lands just above it. This needs that field to come last.
    const auto place = sizes.rows.end() - type.Has(&ToolValues::insertRadius);
    sizes.rows.insert(place, {Check(1318, tr("Inserts"), values.inserts)});
  }
  if (type.Is(MillToolShape::UserDefined)) {
    sizes = WithRows(sizes, {{Label(tr("User Defined Tool File"))},
                             {Text(1179, profileFile), Button(1180, tr("&Browse..."), [this] { Browse(); })}});
  }
  return {{{sizes}}};
}

void CToolShapeDlg::UpdateControls() {
  if (type.Has(&ToolValues::insertRadius)) Show(values.insertRadius, values.inserts);
}

QWidget *CToolShapeDlg::FillPlaceholder(int) { return MakeToolPicture(type); }

void CToolShapeDlg::Browse() {
  const QFileInfo last(profileFile);
  FileDialog dialog(FileDialog::Open, FileKindsFor(ImportUse::Curves),
                    profileFile.isEmpty() ? "" : last.absolutePath().toStdString());
  dialog.setWindowTitle(tr("User Defined Tool File"));
  dialog.ChooseKindOf(last.suffix());
  const std::optional<std::string> path = dialog.Ask();
  if (!path) return;
  profileFile = QString::fromStdString(*path);
  // The curve is read here just for its diameter, and not at all once a diameter was typed.
  // profile and values.profileFile stay as they were until ReadProfile reads the new path.
  const Owned<Trace> chosen = isDiameterTyped ? nullptr : toolprofile_Read(*path, Doc());
  if (chosen) values.diameter = MTOOL_ProfileDiameter(*chosen);
  UpdateData(false);
}
