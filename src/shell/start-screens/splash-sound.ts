import { failureText } from '../../contract/plain';
import { logBoot } from '../boot-log';

let player: HTMLAudioElement | undefined;

/** Plays the start-up sound from its beginning; a `preview` is heard even when the sound is switched off. */
export async function playSplashSound(preview = false): Promise<void> {
  if (!preview && localStorage.getItem('vd_splash_sound') === 'off') return;
  try {
    player ??= createPlayer();
    player.pause();
    player.currentTime = 0;
    await player.play();
  } catch (failure) {
    console.warn('[splash] the start-up sound does not play', failure);
    logBoot(`启动音效播放失败：${failureText(failure)}`);
  }
}

function createPlayer(): HTMLAudioElement {
  const audio = new Audio('splash-start.wav');
  audio.preload = 'auto';
  audio.volume = 0.68;
  return audio;
}
