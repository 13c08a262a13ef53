// Jobs as the paragraphs of a text file, with variants in braces.
#pragma once

#include <string>
#include <vector>

#include "support/random.h"

// Those that name an operation.
std::vector<std::string> JobParagraphs(const std::string &path);

// For a test: the letters and digits of a paragraph's first line.
std::string NameOfParagraph(const std::string &paragraph);

// Appends all that `{a|b|c}` stands for, or one of them at random; then `{seed}` is a new number, the same throughout.
void ExpandBraces(const std::string &text, Random *random, std::vector<std::string> &jobs);
