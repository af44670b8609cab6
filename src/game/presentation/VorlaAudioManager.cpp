/*
 * Answers audio events with one-shot sounds, ambient sound and music. OnStart fills a table of
 * resources by id for each kind, and a request looks up its id there and asks the resource for its
 * clip. Clips load in the background, so a request either plays at once or leaves a callback that
 * plays later. One-shots share the slots of a channel, while ambient and music have one source
 * each. Music changes run through the fade state, which OnFrame moves on.
 */
#include "game/presentation/VorlaAudioManager.h"

#include <algorithm>
#include <utility>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/World.h"
#include "foundation/CurveUtils.h"
#include "foundation/EventCodes.h"
#include "foundation/ResourceManager.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/EnginePrefs.h"

COMPONENT(AudioChannel)
COMPONENT(VorlaAudioManager)

// --- AudioResource

void AudioResource::Init(VorlaAudioManager& manager) {
    m_audioManager = &manager;
    if (m_prewarm) Load();
}

void AudioResource::Load() {
    // m_isLoaded means that a load was asked for, not that the clip is here. It is set before the
    // routine starts, so a second request while loading does not start another.
    if (m_isLoaded) return;
    m_isLoaded = true;
    m_audioManager->StartRoutine(ResourceManager::LoadResourceAsync<AudioClip>(
        m_resourceName, false, [this](std::shared_ptr<AudioClip> clip) { OnResourceLoaded(std::move(clip)); }));
}

void AudioResource::OnResourceLoaded(std::shared_ptr<AudioClip> clip) {
    m_audioClip = std::move(clip);
    // The list is emptied before the callbacks run, so one that registers again does not disturb
    // the loop. After a failed load the waiting requests are dropped.
    const auto waiting = std::exchange(m_waiting, {});
    if (!m_audioClip) {
        VorlaLoggingController::LogWarning("Unable to find audio clip: " + m_resourceName);
        return;
    }
    for (const auto& [callback, index] : waiting) callback(m_audioClip, index);
}

const std::shared_ptr<AudioClip>& AudioResource::Clip() {
    Load();
    return m_audioClip;
}

// For use after Clip() has returned null: a clip that is already here triggers no callback.
void AudioResource::NotifyWhenReady(OnReady callback, int index) { m_waiting.emplace_back(std::move(callback), index); }

void AudioResource::Unload() {
    m_isLoaded = false;
    m_audioClip = nullptr;
}

// --- AudioChannel

void AudioChannel::OnStart() {
    for (AudioSource* source : GetObject().FindAllInChildren<AudioSource>()) m_slots.push_back({source});
}

// A locked slot waits for its clip and is not playing yet, so IsPlaying alone would offer it
// twice. With all slots taken, the overflow setting picks one by start time; -1 means the sound is
// dropped.
int AudioChannel::FindFreeSlot() const {
    const auto free =
        std::ranges::find_if(m_slots, [](const Slot& slot) { return !slot.isLocked && !slot.source->IsPlaying(); });
    if (free != m_slots.end()) return static_cast<int>(free - m_slots.begin());
    if (m_slots.empty() || m_overflowHandling == ChannelOverflowHandling::None) return -1;
    const auto [oldest, youngest] = std::ranges::minmax_element(m_slots, {}, &Slot::startTime);
    const auto taken = m_overflowHandling == ChannelOverflowHandling::KillOldest ? oldest : youngest;
    return static_cast<int>(taken - m_slots.begin());
}

void AudioChannel::PlayOneShotSound(AudioResource& resource, float volume, float pitch) {
    const int index = FindFreeSlot();
    if (index >= 0) PlayAt(resource, index, volume, pitch);
}

void AudioChannel::PlayAt(AudioResource& resource, int index, float volume, float pitch) {
    Slot& slot = m_slots[static_cast<size_t>(index)];
    slot.source->SetVolume(volume);
    slot.source->SetPitch(pitch);
    slot.startTime = GetWorld().Time().real;
    // DelayedPlayCallback plays only into a locked slot, so the lock is needed even when the clip
    // is at hand.
    slot.isLocked = true;
    if (const auto& clip = resource.Clip()) {
        DelayedPlayCallback(clip, index);
        return;
    }
    // The load may outlast the channel, so the callback tests its Ref before using it.
    resource.NotifyWhenReady(
        [channel = Ref<AudioChannel>(this)](const std::shared_ptr<AudioClip>& clip, int at) {
            if (channel) channel->DelayedPlayCallback(clip, at);
        },
        index);
}

void AudioChannel::DelayedPlayCallback(const std::shared_ptr<AudioClip>& clip, int index) {
    Slot& slot = m_slots[static_cast<size_t>(index)];
    if (!slot.isLocked) return;  // all sounds were stopped meanwhile
    slot.isLocked = false;
    slot.source->SetClip(clip);
    slot.source->Play();
}

void AudioChannel::StopAllSounds() {
    for (Slot& slot : m_slots) {
        // Unlocking also cancels sounds whose clips are still loading, as their callbacks find the
        // slot unlocked.
        slot.source->Stop();
        slot.isLocked = false;
    }
}

// --- Requests

void VorlaAudioManager::Subscribe() {
    using Code = VorlaAudioEventCode;
    const auto on = [this](Code code, void (VorlaAudioManager::*handle)(const Value&)) {
        SubscribeTo(code, [this, handle](const EnumValue&, const Value& parameter) { (this->*handle)(parameter); });
    };
    on(Code::PlayOneShotSound, &VorlaAudioManager::PlayOneShotSound);
    on(Code::PlayMusic, &VorlaAudioManager::PlayMusic);
    on(Code::StopMusic, &VorlaAudioManager::StopMusic);
    on(Code::SetSFXVolume, &VorlaAudioManager::SetSFXVolume);
    on(Code::SetMusicVolume, &VorlaAudioManager::SetMusicVolume);
    on(Code::PlayAmbient, &VorlaAudioManager::PlayAmbient);
    SubscribeTo(Code::StopAmbient, [this] { StopAmbient(); });
}

void VorlaAudioManager::OnStart() {
    m_musicVolume = EnginePrefs::Get().GetFloat("MusicVolume", m_musicVolume);
    m_sfxVolume = EnginePrefs::Get().GetFloat("SFXVolume", m_sfxVolume);

    const auto fill = [this](Table& table, std::vector<AudioResource>& resources) {
        for (AudioResource& resource : resources) {
            // The first resource with an id wins. A duplicate gets no entry and no Init, so it is
            // not prewarmed either.
            if (table.emplace(resource.m_soundID, &resource).second) resource.Init(*this);
        }
    };
    fill(m_musicDict, m_musicClips);
    fill(m_ambientDict, m_ambientClips);
    fill(m_soundDict, m_soundClips);
    StartRoutine(StartMusic());
}

Routine VorlaAudioManager::StartMusic() {
    co_await Seconds(0.1);
    if (m_settings.m_autoPlayMusic != MusicClipNames::None) PlayMusic(m_settings.m_autoPlayMusic);
}

// Accepts a bare id or a list of id, volume and pitch, where volume and pitch fall back to 1. An
// enum member becomes its text, so it finds the same table entry as a plain string. StartMusic
// relies on this when it passes an enum.
VorlaAudioManager::AudioEventParams VorlaAudioManager::GetAudioEventParams(const Value& parameter) {
    const auto idOf = [](const Value& value) {
        const EnumValue* member = value.Enumeration();
        return member ? member->type->TextOf(member->number) : value.AsText();
    };
    if (!parameter.IsList()) return {idOf(parameter)};
    return {idOf(parameter[0]), parameter[1].AsFloat(1), parameter[2].AsFloat(1)};
}

AudioResource* VorlaAudioManager::FindResource(const Table& table, const std::string& id, const std::string& warning) {
    const auto found = table.find(id);
    if (found != table.end()) return found->second;
    VorlaLoggingController::LogWarning(warning);
    return nullptr;
}

void VorlaAudioManager::PlayOneShotSound(const Value& parameter) {
    const AudioEventParams wanted = GetAudioEventParams(parameter);
    AudioResource* sound = FindResource(m_soundDict, wanted.m_id, "Audio clip not found! " + wanted.m_id);
    if (!sound || m_settings.m_soundChannels.empty()) return;
    const size_t last = m_settings.m_soundChannels.size() - 1;
    // A channel outside the range goes to the nearest one: with three channels, -1 uses 0 and 7
    // uses 2. The negative case must be caught before the cast, which would turn it into a huge
    // number.
    AudioChannel& channel =
        *m_settings.m_soundChannels[std::min(static_cast<size_t>(std::max(sound->m_channel, 0)), last)];
    channel.PlayOneShotSound(*sound, wanted.m_volume * sound->m_volume, wanted.m_pitch * sound->m_pitch);
}

// --- Places

void VorlaAudioManager::PlayAmbient(const Value& parameter) {
    const AudioEventParams wanted = GetAudioEventParams(parameter);
    AudioResource* place =
        FindResource(m_ambientDict, wanted.m_id, "Ambient audio clip '" + wanted.m_id + "' not found! ");
    if (!place) return;
    AudioSource& source = *m_settings.m_ambientSource;
    source.SetVolume(wanted.m_volume * place->m_volume);
    source.SetPitch(wanted.m_pitch);
    const auto play = [this](const std::shared_ptr<AudioClip>& clip, int) {
        m_settings.m_ambientSource->SetClip(clip);
        m_settings.m_ambientSource->Play();
    };
    if (const auto& clip = place->Clip())
        play(clip, 0);
    else
        place->NotifyWhenReady(play);
}

void VorlaAudioManager::StopAmbient() {
    AudioSource& source = *m_settings.m_ambientSource;
    if (!source.Clip()) return;
    source.SetVolume(0);
    source.Pause();
    source.SetClip(nullptr);
}

// --- Music

void VorlaAudioManager::PlayMusic(const Value& parameter) {
    const AudioEventParams wanted = GetAudioEventParams(parameter);
    AudioResource* music = FindResource(m_musicDict, wanted.m_id, "Audio clip not found! " + wanted.m_id);
    if (!music) return;
    const float volume = wanted.m_volume * music->m_volume;
    AudioSource& source = *m_settings.m_musicSource;

    const auto& clip = music->Clip();
    // Only a clip that is already loaded is faded in after the old one. One still loading takes
    // over the source directly when it arrives.
    if (!clip) {
        source.SetVolume(volume);
        source.SetPitch(wanted.m_pitch);
        music->NotifyWhenReady([this](const std::shared_ptr<AudioClip>& loaded, int) {
            m_settings.m_musicSource->SetClip(loaded);
            m_settings.m_musicSource->Play();
        });
        return;
    }

    // Ends a running fade, then there are three cases. A source without a clip starts at once, a
    // different clip is faded out first while the new volume and pitch wait for the fade-in, and
    // the same clip plays on from where it is.
    m_musicFadingOut = m_musicFadingIn = false;
    if (!source.Clip()) {
        source.SetVolume(volume);
        source.SetPitch(wanted.m_pitch);
        source.SetClip(clip);
        source.Play();
    } else if (source.Clip() != clip) {
        FadeMusicOut(clip);
        m_nextMusicClipVolume = volume;
        m_nextMusicClipPitch = wanted.m_pitch;
    }
}

void VorlaAudioManager::FadeMusicOut(std::shared_ptr<AudioClip> next) {
    m_musicFadingOut = true;
    m_musicFadingIn = false;
    m_musicFadeStart = GetWorld().Time().game;
    // Starts from the current volume, not the full one, so interrupting a fade-in causes no jump.
    m_musicFadeStartVolume = m_settings.m_musicSource->Volume();
    m_nextMusicClip = std::move(next);
}

void VorlaAudioManager::StopMusic(const Value& parameter) {
    std::string name = GetAudioEventParams(parameter).m_id;
    if (const auto& playing = m_settings.m_musicSource->Clip()) {
        const auto named = std::ranges::find(m_musicClips, name, &AudioResource::m_soundID);
        // Clips carry the resource name, not the sound id, so the id is translated before
        // comparing. An unknown id is compared as it stands.
        if (named != m_musicClips.end()) name = named->m_resourceName;
        if (playing->Name() == name) FadeMusicOut(nullptr);
    }
    // Music still waiting behind a fade-out is cancelled too. The fade then goes on and ends in
    // silence.
    if (m_nextMusicClip && m_nextMusicClip->Name() == name) m_nextMusicClip = nullptr;
}

void VorlaAudioManager::OnFrame() {
    if (!m_musicFadingOut && !m_musicFadingIn) return;
    const double now = GetWorld().Time().game;
    // The crossfade time counts for each half: at 2 s, the old music takes 2 s to go and the new
    // one another 2 s to come. The lower limit avoids a division by zero.
    const double passed = (now - m_musicFadeStart) / std::max(m_settings.m_musicCrossfadeTime, 0.001f);
    const auto progress = static_cast<float>(std::clamp(passed, 0.0, 1.0));
    const float eased = CurveUtils::SineInOut(progress);
    AudioSource& source = *m_settings.m_musicSource;

    if (m_musicFadingIn) {
        source.SetVolume(eased * m_nextMusicClipVolume);
        m_musicFadingIn = progress < 1;
        return;
    }
    source.SetVolume((1 - eased) * m_musicFadeStartVolume);
    if (progress < 1) return;
    m_musicFadingOut = false;
    // The second half starts its own clock here. Taking the next clip also empties
    // m_nextMusicClip, and if it was null, as after StopMusic, both flags are now off and the
    // source stays silent.
    m_musicFadeStart = now;
    source.SetVolume(0);
    source.Pause();
    source.SetClip(std::exchange(m_nextMusicClip, nullptr));
    m_musicFadingIn = source.Clip() != nullptr;
    if (!m_musicFadingIn) return;
    source.SetPitch(m_nextMusicClipPitch);
    source.Play();
}

// --- Volumes

void VorlaAudioManager::SetSFXVolume(const Value& parameter) {
    m_sfxVolume = parameter.AsFloat();
    SetMixerVolume("SFXVolume", m_sfxVolume);
}

void VorlaAudioManager::SetMusicVolume(const Value& parameter) {
    m_musicVolume = parameter.AsFloat();
    // Without a clip, a later PlayMusic treats the source as free and starts at once instead of
    // fading. Raising the volume alone does not bring the music back.
    if (m_musicVolume <= 0) m_settings.m_musicSource->SetClip(nullptr);
    SetMixerVolume("MusicVolume", m_musicVolume);
}

// Stores both volumes whichever one changed, under the keys that OnStart reads, so the members
// must be set before this call.
void VorlaAudioManager::SetMixerVolume(const char* name, float decibels) {
    GetWorld().Service<Audio>().Mixer().SetParameter(name, decibels <= 0 ? AudioMixer::k_silence : decibels);
    EnginePrefs::Get().SetFloat("MusicVolume", m_musicVolume);
    EnginePrefs::Get().SetFloat("SFXVolume", m_sfxVolume);
}
