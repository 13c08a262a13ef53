// All pools (pool.h) together.
#pragma once

// Gives the heap back the memory in which no record lives, unless it is little. For the end of a computation: when it
// has run out of memory, the next picture and the next save need some.
void pools_GiveBack();
