// What a sound card's thread does for 20 ms.

#include "engine/audio/Audio.h"

#include <benchmark/benchmark.h>

#include "engine/audio/AudioSource.h"
#include "engine/scene/World.h"

static void MixAFrame(benchmark::State& state) {
    World world;
    world.Service<Audio>().ListenIn();
    Object::Create("ears").Add<AudioListener>();
    // Three seconds of one constant level at 48000 samples a second. All sources hold this same
    // clip.
    const auto clip = std::make_shared<AudioClip>("noise", std::vector<int16_t>(144000, 1000), 1, 48000);
    for (int64_t i = 0; i < state.range(0); ++i) {
        Object::Create("source").Add<AudioSource>([&](AudioSource& source) {
            source.m_clip = clip;
            // From 0.9 for the first source to 1.09 for the twentieth, so no two share a pitch.
            // Looping keeps them sounding however many iterations are run.
            source.m_pitch = 0.9f + 0.01f * static_cast<float>(i);
            source.m_loop = source.m_playOnActivate = true;
        });
    }
    for (auto _ : state) world.Frame(0.02);
}
BENCHMARK(MixAFrame)->Name("20 ms of sound")->Arg(0)->Arg(1)->Arg(20)->Unit(benchmark::kMicrosecond);
