#pragma once

#include <string>
#include <vector>

// The functions that led here, innermost first: "EventRouter.RouteEvent". Those
// without a name in the program are given by their place in its file, which
// stays the same from start to start.
std::vector<std::string> StackTrace(int skip = 1);
std::string StackTraceText(int skip = 1);  // one a line
