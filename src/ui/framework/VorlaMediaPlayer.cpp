/*
 * Passes playback calls on to a media player supplied from outside and does nothing while there is
 * none.
 */
#include "ui/framework/VorlaMediaPlayer.h"

#include "engine/ui/UIImage.h"

COMPONENT(VorlaMediaPlayer)

void VorlaMediaPlayer::Play(const std::string& path, bool loop, bool muteAudio) {
    if (!renderTarget || !mediaPlayer) return;
    // A target without a UIRawImage still plays, but nothing is given the buffer to show.
    if (auto* image = renderTarget->Find<UIRawImage>()) image->SetTexture(bufferImage);
    mediaPlayer->RenderTarget = renderTarget;
    mediaPlayer->Play(path, loop, muteAudio);
}

void VorlaMediaPlayer::Resume() {
    if (mediaPlayer) mediaPlayer->Resume();
}
void VorlaMediaPlayer::Stop() {
    if (mediaPlayer) mediaPlayer->Stop();
}
void VorlaMediaPlayer::Pause() {
    if (mediaPlayer) mediaPlayer->Pause();
}
void VorlaMediaPlayer::SetVolume(float volume) {
    if (mediaPlayer) mediaPlayer->SetVolume(volume);
}
