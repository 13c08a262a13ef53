// The one way in which a routine reports a failure.
//
// A routine that can fail returns a Status and writes its out-parameters only at success. A caller handles the status
// or hands it up with QX_TRY; the one that talks to the user gives it to appsup_ReportError. Memory that runs out is
// not a status but std::bad_alloc, until the outermost caller turns it into one with status_Guard.
#pragma once

#include <cstdint>
#include <new>
#include <string_view>

// The numbers are fixed. One that has no name here can be held and reported all the same.
enum class [[nodiscard]] Status : std::int32_t{
    Ok = 0,
    EmptyModel = 5,  // a failure, although above 0
    AlgorithmFailed = -1,
    BadArgument = -2,
    Degenerate = -3,
    NotPlanar = -4,
    InfiniteSolutions = -5,
    NoSolution = -6,
    OutOfMemory = -7,
    CannotOpenFile = -8,
    NullReference = -9,
    BadGeometry10 = -10,
    BadGeometry11 = -11,
    Collinear = -12,
    DivisionByZero = -13,
    BadGeometry14 = -14,
    Unsupported = -15,
    DiskFull = -16,
    WriteFailed = -17,
    ReadFailed = -18,
    NoValidData = -19,
    Aborted = -20,
    UnknownArchiveVersion = -21,
    FlatTool = -22,
    BadZLevels = -23,
    MoreThanOneLoop = -24,
    SelfIntersecting = -25,
    OpenLoop = -26,
    Unsupported27 = -27,
    NestedRegions = -28,
    BadFileType = -29,
    BadFileHandle = -30,
    ExceptionCaught = -31,
    Interrupted = -32,
    BadTolerances = -33,
    NoToolpath = -34,
    BadSpiralDiameter = -35,
    BadHoleDiameter = -36,
    BadHelixPitch = -38,
    BadDrillDepth = -39,
    UnreadableProgram = -45,
    KernelFailed = -50,
    TranslationFailed = -51,
    NurbsFailed = -53,
    Reader3dmFailed = -54,
    Unreadable3dm = -55,
    LoadFailed = -56,
    NotAPartFile = -57,
    BadFileVersion = -58,
    BadClearance = -60,
    BadStepover = -61,
    BadStepdown = -62,
    BadRegionCount = -63,
    TwoRegionsNeeded = -64,
    BallToolNeeded = -65,
    EndOfData = -75,
    OpenAndClosedMixed = -76,
    RegionsIntersect = -77,
    RegionsNotNested = -78,
    NegativeTolerance = -101,
    SimulationFailed = -300,
    BadAngleRange = -450,
    BadSweepAngle = -451,
    UnitsMismatch = -500,
    BadFileFormat = -501,
};

// Leaves the calling function with the status of a call that failed.
#define QX_TRY(...)                                                                     \
  do {                                                                                  \
    if (const Status qxStatus = (__VA_ARGS__); qxStatus != Status::Ok) return qxStatus; \
  } while (false)

// What the user is told of a status: the text and its number in the program's string table.
struct StatusMessage {
  int id;
  std::string_view text;
};

// "Unknown internal error!" for Ok and for a code without a message.
StatusMessage status_Message(Status status);

// For drivers, commands and main: runs `work` and gives its status, or OutOfMemory.
template <class Work>
Status status_Guard(Work &&work) {
  try {
    return work();
  } catch (const std::bad_alloc &) {
    return Status::OutOfMemory;
  }
}
