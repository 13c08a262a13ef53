// What the programs share in which OpenCASCADE works for another program. They read requests from their standard input
// and write messages to their standard output. A message is its kind, the number of bytes that follow (both int32), and
// those bytes.
#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>

// A damaged file must cost neither the machine's memory nor a core file, and nothing outlives the caller.
void helper_Confine();

// Works in a process of its own, which may crash or stall, and whose changes are lost. Gives its answer of so many
// bytes, or nothing.
std::string helper_WorkApart(std::size_t size, int processorSeconds, const std::function<std::string()> &work);

// OpenCASCADE prints to the standard output, so the answers take that for themselves.
std::FILE *helper_TakeOutput();

void helper_Send(std::int32_t kind, const std::string &bytes, std::FILE *output);
// False at the end of the input.
bool helper_Receive(std::int32_t &kind, std::string &bytes);
