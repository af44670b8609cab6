#pragma once

#include <string>

// For authors of screens: starts a game of its own, opens the screen, popup or
// overlay of that name on it and fills it with the sample values that
// assets/screens/samples.json has for it. Whenever a file under assets/ changes,
// all starts anew, so that whatever was changed is seen a second later.
//
// With a picture's file it draws that, for which it needs no display, and ends.
// False when there is no such screen, or the log has said what is wrong with it.
bool PreviewScreen(const std::string& name, const std::string& picture = {});
