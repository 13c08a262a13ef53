/*
 * Checks a post definition, reads it over the defaults and writes it with the current versions; a
 * failed check or read ends the run before the output is written.
 */
#include "lab/lab.h"
#include "ppg/ppgfile.h"

namespace {

void Spm(LabArguments &arguments) {
  const std::string in = arguments.Word("IN.spm"), out = arguments.Word("OUT.spm");
  arguments.End();
  const PostFileCheck check = ppg_CheckFile(in);
  if (check.notReadable) lab_Check(Status::CannotOpenFile, in);
  if (check.badHeader) lab_Fail(in + " is no post definition");
  if (check.cutShort) lab_Fail(in + " is cut short");
  PostDefinition definition;
  // Has to come before the read, as it would overwrite what the file gave.
  ppg_SetDefaults(definition);
  if (ppg_ReadDefinition(in, false, definition) == PostReadResult::CannotRead) lab_Check(Status::ReadFailed, in);
  ppg_SetCurrentVersions(definition);
  lab_Check(ppg_WriteDefinition(out, definition), out);
}

const LabVerb kVerb{"spm", "IN.spm OUT.spm", "reads a post definition and writes it in the current version", Spm};

}  // namespace
