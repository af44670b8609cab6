#include <fstream>
#include <iterator>

#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"

namespace {

std::unique_ptr<Object> LoadFixture(const std::string& name) {
    const std::string file = FIXTURES "engine/ui/" + name;
    std::ifstream in(file);
    return ParseTemplate(std::string(std::istreambuf_iterator<char>(in), {}), file);
}

TEST(Widgets, Sheet) {
    World world;
    ScreenDriver player(world);
    const auto sheet = LoadFixture("Widgets.xml");
    Object& screen = Clone(*sheet);
    player.Hold("pressed");
    player.PictureIn("widgets-1", {1280, 720});
    screen.FindInTree("first")->SetActive(false);
    screen.FindInTree("second")->SetActive(true);
    player.PictureIn("widgets-2", {1280, 720});
}

}  // namespace
