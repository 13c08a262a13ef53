// A document as the program makes it, with the files of the test's folder.
#pragma once

#include "CmdTargets/operations/Shop.h"
#include "cppfiles/document/LumDoc.h"

// With the source tree as its installation, and the folder "out" of the test for its output.
DocumentSetup SetupForTests();

// Writes the sample part (CmdTargets/part/SamplePart.h) into the test's folder, and gives its path.
std::string SaveSamplePart(std::string_view name = "sample.qxp");

// The names in a folder, sorted; hidden ones too.
std::vector<std::string> FilesIn(const std::string &folder);
