// The judge of every operation: a simulated cut that shares no code with the engine. It reads the job's CL text
// (moves.h), cuts a box of needles (Needles.h, Cutter.h, Cutting.h), and compares with what was to be left (Shape.h).
//
// An operation must succeed, touch no stock at rapid, end above the stock, and cut no deeper into its shape than its
// tolerance; one of 2.5 axes goes straight down into stock no faster than its engage feed, and no milling takes stock
// faster than its cut feed. Its statements ask for more:
//
//   shape ...                  see Shape.h; allowance and tolerance are the cut block's unless given. In a job with a
//                              part, milling without regions has `shape part`
//   expect NAME <= VALUE       also `>=`, and `=` within a thousandth; VALUE may be the word `tolerance`
//   expect status N            it fails so, and the job ends there
//   expect remark WORDS        one of its remarks has them; `expect remark none`: it makes none
//   cell SIZE                  of the needles, for the whole job; else there are about 30,000
//
// The names are those of Cutting.h, `gouge` and `left` (Shape.h), `worn` (Compensation.h), `outside` (how far a sunk
// tip lies outside the regions), and for the part those of OnPart.h. An expectation of `rapid`, `end`, `gouge`, `worn`,
// `sunk`, `plunge` or `fastest` replaces the usual one. Lengths are in the unit in which the job was written. A
// 4th-axis operation has the measures of Radial.h instead; it must keep `sunk`, `lean` and `clear`.
#pragma once

#include "cfiles/strategies/judge/Cutting.h"

struct Verdict {
  Measures measures;
  std::vector<std::string> faults;
};

// For a job that ComputeJob has been through: one for each operation that was tried.
std::vector<Verdict> Judge(const MillJob &job);

// "air 0.12, bottom -3, ..."
std::string TextOf(const Measures &measures);
