// The modelling kernel: it receives solid parts from transmit data and gives the facets of their bodies.
//
//   KernelTag *parts = nullptr;
//   int count = 0;
//   int error = PK_PART_receive("/parts/knob", nullptr, &count, &parts);  // reads knob.x_t
//   ...
//   PK_MEMORY_free(parts);
//
// Every operation gives 0 or the code of its failure, and writes its results only at success. An array that comes back
// is null when it is empty, and else the caller's, to be released with PK_MEMORY_free. Lengths are metres.
//
// There is one session for the process, for one thread. That is why the kernel is a shared library, libpskernel.so,
// which exports only what is declared here. It touches no file itself: all data come through callbacks, and their first
// bytes tell whether they are text or binary, whatever the caller or the file's name says. The faces are built in the
// program psfacet, which stands beside the running program.
#pragma once

#include <cstddef>
#include <cstdint>

using KernelTag = std::int32_t;  // of a part or partition; 0 for none

enum PkCode : std::int32_t {
  kPkOk = 0,
  kPkNotStarted = 1,   // or started twice
  kPkBadArgument = 2,  // null, a tag that is not in the session, or callbacks that are missing
  kPkCannotOpen = 3,   // what a callback refused
  kPkReadFailed = 4,
  kPkNoMemory = 5,
  kPkDamaged = 6,      // the data
  kPkTooOld = 7,       // the form of the data
  kPkFacesFailed = 8,  // of a body
  kPkCancelled = 9,
};

// The last failure. It stays until the next receive, facetting or start begins.
struct PkError {
  std::int32_t code;   // 0 for none
  const char *reason;  // a sentence or two for the user, in English; "" for none. It lives until the next operation.
};

inline constexpr char kPkReasonNoBody[] = "The file holds no body.";

// The codes by which the frustrum's functions tell a failure; 0 is success.
enum PkIfail : int {
  kPkIfailBadName = 1,
  kPkIfailNotOpened = 2,
  kPkIfailNotCreated = 3,
  kPkIfailEndOfFile = 4,
  kPkIfailTooManyFiles = 10,
  kPkIfailWrite = 12,
  kPkIfailRead = 13,
  kPkIfailClose = 14,
  kPkIfailNoMemory = 15,
  kPkIfailRefused = 99,
};

enum PkFileKind : int { kPkJournalFile = 3, kPkTransmitFile = 4, kPkSchemaFile = 6, kPkPartitionFile = 8 };
enum PkFileForm : int { kPkBinaryFile = 1, kPkTextFile = 2 };

// The application's side of files and memory. Needed are allocate and free, and openRead, read and close for a receive;
// the others may be null. The kernel reads kinds 4 and 8, writes the journal, and needs no schema or rollback file.
struct PkFrustrum {
  void (*start)(int *ifail);
  void (*abort)(int *ifail);
  void (*stop)(int *ifail);
  void (*allocate)(std::size_t size, void **memory, int *ifail);
  void (*free)(std::size_t size, void *memory, int *ifail);
  // The key is not terminated.
  void (*openRead)(int kind, int form, const char *key, int keyLength, int skipHeader, int *file, int *ifail);
  void (*openWrite)(int kind, int form, const char *key, int keyLength, const char *header, int headerLength, int *file,
                    int *ifail);
  // Action 2 drops what was written.
  void (*close)(int kind, int file, int action, int *ifail);
  // At the end of the file the length is 0, or ifail 4.
  void (*read)(int kind, int file, int maxLength, char *buffer, int *length, int *ifail);
  void (*write)(int kind, int file, int length, const char *data, int *ifail);
  void (*openRollback)(int kind, int ignored, int sizeAsked, int *sizeGranted, int *file, int *ifail);
  void (*seek)(int kind, int file, int position, int *ifail);
  void (*tell)(int kind, int file, int *position, int *ifail);
};

// For rollback data of partitions, of which this kernel makes none. Each function gives 0 or its failure.
struct PkDelta {
  int (*openForWrite)(int mark, int *key);
  int (*openForRead)(int key);
  int (*close)(int key);
  int (*write)(int key, int length, const char *data);
  int (*read)(int key, int length, char *buffer);
  int (*erase)(int key);
};

// Data that the application holds in memory, read in items of 1, 2, 4 and 8 bytes. The kernel reads unsigned bytes. A
// read that asks for more than is left gives a failure and takes nothing; so the kernel asks for less until it has all.
struct PkApplio {
  int (*openRead)(const char *key, int *stream);
  int (*openWrite)(const char *key, int *stream);
  int (*readBytes)(int stream, int count, unsigned char *items);
  int (*readSignedBytes)(int stream, int count, signed char *items);
  int (*read16)(int stream, int count, std::int16_t *items);
  int (*read32)(int stream, int count, std::int32_t *items);
  int (*read64)(int stream, int count, double *items);
  int (*writeBytes)(int stream, int count, const unsigned char *items);
  int (*writeSignedBytes)(int stream, int count, const signed char *items);
  int (*write16)(int stream, int count, const std::int16_t *items);
  int (*write32)(int stream, int count, const std::int32_t *items);
  int (*write64)(int stream, int count, const double *items);
  int (*close)(int stream);
};

struct PkStartOptions {
  std::int32_t version = 1;
  const char *journal = nullptr;  // the key of a file that gets a line for each receive; null for none
  std::int32_t reserved0 = 0, reserved1 = 1;
};

// Which file the kernel asks for: "ask for text" opens NAME.x_t.
enum PkForm : std::int32_t {
  kPkText = 18220,
  kPkBinary = 18221,
  kPkBinaryPartition = 18222,
  kPkApplioPartition = 18223,  // through the application I/O in place of the frustrum
};

struct PkPartReceiveOptions {
  std::int32_t version = 1;
  std::int32_t form = kPkText;
  bool userFields = false;
};

struct PkPartitionReceiveOptions {
  std::int32_t version = 3;  // 2 with kPkApplioPartition
  std::int32_t form = kPkBinaryPartition;
  bool userFields = false;
  std::int32_t reserved0 = 18240;
  bool reserved1 = false;
  std::int32_t reserved2 = 0, reserved3 = 0;  // of version 3
};

enum PkClass : std::int32_t { kPkPartitionClass = 5001, kPkBodyClass = 5006, kPkAssemblyClass = 5008 };

enum PkBodyKind : std::int32_t { kPkSolid = 1, kPkWire = 2, kPkSheet = 3, kPkGeneral = 6 };

// How far the facets may lie from the faces and curves; the smallest one that is switched on holds for all.
struct PkFacetOptions {
  std::int32_t maxSides = 3;
  bool hasCurveChord = false, hasSurfacePlane = false, hasFacetPlane = false;
  double curveChord = 0, surfacePlane = 0, facetPlane = 0;
};

// A facet is a triangle with three fins, which run counterclockwise seen from outside. Each table is an array of its
// own.
struct PkFacetTables {
  std::int32_t facetCount, finCount, vertexCount, pointCount;  // a body without faces has none
  std::int32_t *facetFins;                                     // three for each facet, in order
  std::int32_t *finFin;       // the fin that runs the other way along the same edge, or -1
  std::int32_t *finVertex;    // where it starts
  std::int32_t *vertexPoint;  // the number of its point
  double *points;             // x, y and z of each
};

extern "C" {

// The session.

// The frustrum is copied, and may be exchanged at any time; it comes before the start.
std::int32_t PK_SESSION_register_frustrum(const PkFrustrum *frustrum);
std::int32_t PK_SESSION_ask_frustrum(PkFrustrum *frustrum);
std::int32_t PK_DELTA_register_callbacks(const PkDelta *delta);
std::int32_t PK_SESSION_register_applio(const PkApplio *applio);  // null withdraws it
// Long operations ask it several times a second, and give kPkCancelled once it says true; null for never.
std::int32_t PK_SESSION_register_cancel(bool (*isCancelled)());
// A journal that can't be opened is done without.
std::int32_t PK_SESSION_start(const PkStartOptions *options);
std::int32_t PK_SESSION_stop();
// The smallest distance that counts.
std::int32_t PK_SESSION_ask_precision(double *precision);

// Failures.

// The handler is called for each failure. The operation gives what the handler returns, unless that is 0.
std::int32_t PK_ERROR_register_callbacks(std::int32_t (*handler)(const PkError *error));
std::int32_t PK_ERROR_ask_last(PkError *error);
// For a callback that is about to refuse and knows better why than the kernel: the reason of that failure.
std::int32_t PK_ERROR_explain(const char *reason);

// Parts. The session's parts are those that stand by themselves: bodies, and assemblies that no other one holds.

std::int32_t PK_SESSION_ask_parts(std::int32_t *count, KernelTag **parts);
// Parts and partitions, with all that they hold.
std::int32_t PK_ENTITY_delete(std::int32_t count, const KernelTag *entities);
std::int32_t PK_ENTITY_ask_class(KernelTag entity, std::int32_t *entityClass);
std::int32_t PK_BODY_ask_kind(KernelTag body, std::int32_t *kind);  // a PkBodyKind
// The parts of the data, in their order. Null options are the defaults.
std::int32_t PK_PART_receive(const char *key, const PkPartReceiveOptions *options, std::int32_t *count,
                             KernelTag **parts);
// Whether the data can be received, as far as their first bytes tell, and the version of the modeller that wrote them.
std::int32_t PK_PART_receive_version(const char *key, std::int32_t form, std::int32_t *version);
// Data that are no partition come into a new one.
std::int32_t PK_PARTITION_receive(const char *key, const PkPartitionReceiveOptions *options, KernelTag *partition);
// With those that its assemblies place.
std::int32_t PK_PARTITION_ask_bodies(KernelTag partition, std::int32_t *count, KernelTag **bodies);
// The bodies of an assembly, each in its place: one for every place where the assembly, or one within it, has the body.
std::int32_t PK_ASSEMBLY_ask_parts(KernelTag assembly, std::int32_t *count, KernelTag **parts);

// Facets.

// Fails when a face can't be built or a solid doesn't close: a part with a hole is worse than none.
std::int32_t PK_TOPOL_facet(KernelTag body, const PkFacetOptions *options, PkFacetTables *tables);

// May be null.
std::int32_t PK_MEMORY_free(void *memory);
}
