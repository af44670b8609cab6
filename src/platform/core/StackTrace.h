#pragma once

#include <string>
#include <vector>

// The functions that led here, innermost first: "EventRouter.RouteEvent". Those
// without a name in the program are given by address.
std::vector<std::string> StackTrace(int skip = 1);
std::string StackTraceText();  // one a line
