// The line by which the listing echoes a CL record, before the blocks that it causes.
#pragma once

#include "cfiles/base/files/OutputFile.h"
#include "ppg/cl/postcl.h"

// Lists the record with the routine of its kind. Does nothing without a listing.
void postcl_ListRecord(const PostClRecord &record, OutputFile *listing);

void postcl_ListEmpty(OutputFile &listing);
void postcl_ListRapid(OutputFile &listing);
void postcl_ListFedrat(const PostClFeedrate &feedrate, OutputFile &listing);
void postcl_ListGoto(const PostClGoto &point, OutputFile &listing);
void postcl_ListGotoAxis(const PostClGotoAxis &move, OutputFile &listing);
void postcl_ListGoto5Ax(const PostClGoto5Ax &move, OutputFile &listing);
void postcl_ListCircle(const PostClCircle &circle, OutputFile &listing);
void postcl_ListHelix(const PostClHelixSpiral &helix, OutputFile &listing);
void postcl_ListSpiral(const PostClHelixSpiral &spiral, OutputFile &listing);
void postcl_ListKeyword(const PostClKeyword &word, OutputFile &listing);
void postcl_ListRotabl(const PostClRotary &rotary, OutputFile &listing);
void postcl_ListRothed(const PostClRotary &rotary, OutputFile &listing);
void postcl_ListRot5Axis(const PostClRot5Axis &turns, OutputFile &listing);
void postcl_ListFedset(const PostClFeedClass &feed, OutputFile &listing);
void postcl_ListStkbox(const PostClStockBox &box, OutputFile &listing);
void postcl_ListTlchpt(const PostClPoint &point, OutputFile &listing);
void postcl_ListThread(const PostClThread &thread, OutputFile &listing);
// A cycle has no echo: its blocks follow the record's number.
inline void postcl_ListCycle(const PostClCycle &, OutputFile &) {}
