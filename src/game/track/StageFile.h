#pragma once

#include <memory>
#include <string>
#include <string_view>

class Level;
class Object;

// A stage is one JSON file in assets/stages, with comments:
//
//   { "environmentType": "Tropical", "useLauncher": true, "startAngle": 12,
//     "sections": [
//       { "hill": [[0,0],[35,6],[70,-3]], "surfaceType": "Sand",
//         "coins": [[12,1.2,1,6,2]], "fuel": [[60,1]], "props": [["Crate",40,0.6]] },
//       { "hill": [[0,0],[40,0]], "billboards": [22] },
//       { "type": "Ravine", "ravineWidth": 24, "bridgeType": "Slack" },
//       { "type": "FinishLine" } ] }
//
// Keys are the fields of Level and LevelSection without m_, and these short forms:
//   hill   keys of the ground: [x, height], rounded by itself, or [x, height, slope], or [x, height, in, out]
//   coins  [x, above the ground, tier 1 to 3 = 1, how many = 1, metres between them = 2]
//   fuel   [x, above the ground]
//   props  [type, x, above the ground, degrees = 0, {other fields} = {}]
// An object in place of such a list holds the record's exact fields. That form is
// also what ToJson(ToValue(level)) writes.

// The stage as a template with a Level (or LevelChunk) on its root, kept for the
// life of the world: clone it to race on it. Null, with the error in the log,
// when it is missing or broken.
Object* FindStage(std::string_view name);

// From a text; what is wrong is thrown as ContentError with file, section and key.
std::unique_ptr<Object> ParseStage(std::string_view json, const std::string& file);
