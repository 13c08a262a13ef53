/*
 * Turns a status into the text that the user reads and that text's number, with one switch over
 * the named codes and no state. The texts are literals, so the view in the result stays good for
 * the whole run. Codes that the switch doesn't answer leave it for the general text at the end.
 */
#include "cfiles/base/status.h"

// A new status needs a case here as well as its enumerator. The switch has no default, so a
// compiler that warns of unhandled enumerators can point out a forgotten one, which would
// otherwise get the general text. The id can't be computed from the code: -2 has 61497, but -3 has
// 61495.
StatusMessage status_Message(Status status) {
  using enum Status;
  // The odd spellings and the blanks at some ends are part of the texts.
  switch (status) {
    case AlgorithmFailed: return {61496, "Algorithmic failure - cannot proceed!"};
    case BadArgument: return {61497, "Invalid arguments encountered!  Please check settings and report problem."};
    case Degenerate: return {61495, "Degenrate geometry encountered!"};
    case NotPlanar: return {61498, "Non planar geometry encountered when expecting planar geometry!"};
    case InfiniteSolutions: return {61477, "Infinite solution scenario encountered!"};
    case NoSolution: return {61478, "No valid solution could be found!"};
    // What status_Guard returns after a std::bad_alloc. Building this answer allocates nothing, so
    // it works even then.
    case OutOfMemory: return {61479, "Out of dynamic memory - cannot proceed further!"};
    // tempdir.cpp returns this code too, for a folder that it can't make or may not use, so the
    // text doesn't prove that a file was looked for.
    case CannotOpenFile: return {61480, "File of specified filename not found!"};
    case NullReference: return {61481, "Null reference encountered - serious internal error!"};
    // This and the next code read alike, but their numbers, 61482 and 61483, tell them apart in a
    // report.
    case BadGeometry10: return {61482, "Invalid geometric condition encountered!"};
    case BadGeometry11: return {61483, "Invalid geometric condition encountered!"};
    case Collinear: return {61484, "Unexpected collinear geometry found!"};
    case DivisionByZero: return {61485, "Divide by zero encountered!"};
    case BadGeometry14: return {61486, "Invalid Geometryic condition encountered!"};
    case Unsupported: return {61487, "Unsupported condition encountered!  Please check input parameters."};
    case DiskFull:
      return {62006, "No disk space left!  Please make room in your disk before attempting this operation."};
    case WriteFailed: return {62009, "Failed to write to external file"};
    // Callers can tell the end of the data (-75) from a failed read (-18), but the user is told
    // the same of both. A caller for which the end is normal must test for it before reporting.
    case EndOfData:
    case ReadFailed: return {62008, "Failed to read from external file"};
    case NoValidData: return {62010, "Could not find valid data.  Internal algorithm failure."};
    case Aborted: return {62022, "Processing aborted!"};
    case UnknownArchiveVersion: return {62034, "Unknown version # of archive file!"};
    case FlatTool: return {62043, "Flat tool cannot used to create toolpath! Please use a tool with a corner radius."};
    case BadZLevels: return {62080, "Invalid Z levels settings!  Please correct before proceeding."};
    case MoreThanOneLoop: return {62081, "Can handle only one region loop!"};
    case SelfIntersecting: return {62218, "Self-Intersections found.  Cannot proceed further!"};
    case OpenLoop: return {62219, "Open loops found.  Cannot proceed further!"};
    // Shares number 61487 with Unsupported. The number picks the translation, so a change of the
    // text here belongs in that line too.
    case Unsupported27: return {61487, "Unsupported condition encountered!  Please check input parameters."};
    case NestedRegions: return {62231, "Nested regions not allowed!"};
    case BadFileType: return {61499, "Bad file type supplied!"};
    case BadFileHandle: return {61500, "Bad file handle encountered!"};
    case ExceptionCaught: return {61501, "Exception encountered!"};
    case Interrupted: return {61502, "Processing interrupted!"};
    case BadTolerances: return {62235, "Invalid machining tolerances!  Please check tolerances and try again."};
    case NoToolpath: return {61490, "Error creating toolpath!  Please check settings and input parameters."};
    case BadSpiralDiameter: return {62326, "Bad diameter for Spiral Motion!"};
    case BadHoleDiameter: return {62327, "Bad hole diameter!"};
    case BadHelixPitch: return {62328, "Bad helix pitch!"};
    case BadDrillDepth: return {62329, "Bad drill depth!"};
    case KernelFailed: return {62012, "Internal Parasolid Error Encountered! "};
    case TranslationFailed: return {62051, "Translation failed.  Please correct input file and try again."};
    case NurbsFailed: return {62085, "NURBS Library error!"};
    case Reader3dmFailed: return {62083, "Rhino internal error!"};
    case Unreadable3dm: return {62084, "Error reading Rhino file!"};
    case LoadFailed: return {62185, "Failed to load file!"};
    case NotAPartFile: return {62196, "Not a Quarrix Part File!"};
    case BadFileVersion: return {62228, "Invalid file version #!"};
    case BadClearance: return {62264, "Invalid clearance control parameters!"};
    case BadStepover: return {62265, "Invalid stepover parameters!"};
    case BadStepdown: return {62266, "Invalid step down parameters!"};
    case BadRegionCount: return {62292, "Invalid number of regions selected!  Please try again."};
    case TwoRegionsNeeded: return {62293, "Two and only two regions need to be selected!  Please try again."};
    case BallToolNeeded: return {62283, "Please use ball tool for flat areas greater than 1 degree!"};
    case OpenAndClosedMixed: return {62294, "Open and Closed regions cannot be mixed together!  "};
    case RegionsIntersect: return {62295, "Regions cannot intersect!  "};
    case RegionsNotNested: return {62296, "Regions have to be nested!"};
    case NegativeTolerance: return {61488, "Cannot handle negative stock/intol/outol settings!"};
    // Also what the status-returning entries of HostSimulation give until a program fills them.
    case SimulationFailed: return {62276, "Simulation Libary Error!"};
    case BadAngleRange: return {62267, "Invalid start or end angle parameters!"};
    case BadSweepAngle: return {62268, "Invalid sweep angle parameter!"};
    case UnitsMismatch: return {62036, "Units mis-match error! Cannot proceed further."};
    case BadFileFormat: return {62011, "Invalid File Format Encountered!"};
    // Number 0 says that the text has none, so a language file has nothing to replace it by.
    case UnreadableProgram: return {0, "The program can't be read."};
    // EmptyModel has no text of its own, although QX_TRY hands it up as a failure because it
    // differs from Ok. A caller that wants to say more must handle it first.
    case Ok:
    case EmptyModel: break;
  }
  // Numbers without a name arrive here too: a Status of -37 matches no case and gets 61489.
  return {61489, "Unknown internal error!"};
}
