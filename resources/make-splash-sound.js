// Plays the start sound into a file: node resources/make-splash-sound.js
//
// A soft mallet on a low wooden bar, its fifth a moment later, and a breath of air under both, in a small room.

import { writeFileSync } from 'node:fs';

const RATE = 44100;
const SECONDS = 2.8;
const PEAK = 10 ** (-6 / 20);

const sound = new Float64Array(SECONDS * RATE);
strike({ at: 0.03, pitch: 196, loudness: 1 });
strike({ at: 0.24, pitch: 294, loudness: 0.42 });
breathe({ at: 0.03, until: 2.2, loudness: 0.12 });
addRoom(sound, 0.16);
removeRumble(sound);
fadeOut(sound, 1.1);
writeFileSync(new URL('../src/page/public/splash-start.wav', import.meta.url), wave(sound));

/** A wooden bar: two high partials that are gone at once, and a low tone that stays. */
function strike({ at, pitch, loudness }) {
  const partials = [
    { ratio: 1, level: 1, decay: 0.55 },
    { ratio: 3.93, level: 0.16, decay: 0.1 },
    { ratio: 9.6, level: 0.03, decay: 0.025 },
  ];
  for (let i = Math.round(at * RATE); i < sound.length; i++) {
    const time = i / RATE - at;
    const touch = time < 0.009 ? Math.sin((Math.PI / 2) * (time / 0.009)) ** 2 : 1;
    for (const { ratio, level, decay } of partials) {
      sound[i] += loudness * level * touch * Math.exp(-time / decay) * Math.sin(2 * Math.PI * pitch * ratio * time);
    }
  }
}

/** Noise between about 250 and 1,500 Hz, swelling and sinking. */
function breathe({ at, until, loudness }) {
  const random = randomNumbers(7);
  let soft = 0;
  let softer = 0;
  let dull = 0;
  for (let i = Math.round(at * RATE); i < until * RATE; i++) {
    const share = (i / RATE - at) / (until - at);
    soft += 0.2 * (random() * 2 - 1 - soft);
    softer += 0.2 * (soft - softer);
    dull += 0.035 * (softer - dull);
    sound[i] += loudness * (softer - dull) * Math.sin(Math.PI * share ** 0.55) ** 2;
  }
}

/** Early and late echoes: four feedback delays side by side, smeared by two all-pass steps. */
function addRoom(samples, level) {
  const echoes = new Float64Array(samples.length);
  for (const delay of [1557, 1617, 1491, 1422]) {
    const line = new Float64Array(samples.length);
    let damped = 0;
    for (let i = delay; i < samples.length; i++) {
      damped += 0.45 * (line[i - delay] - damped);
      line[i] = samples[i - delay] + 0.74 * damped;
      echoes[i] += line[i] / 4;
    }
  }
  for (const delay of [225, 556]) {
    const input = echoes.slice();
    for (let i = delay; i < samples.length; i++) {
      echoes[i] = input[i - delay] - 0.5 * input[i] + 0.5 * echoes[i - delay];
    }
  }
  for (let i = 0; i < samples.length; i++) samples[i] += level * echoes[i];
}

function removeRumble(samples) {
  let slow = 0;
  for (let i = 0; i < samples.length; i++) {
    slow += 0.004 * (samples[i] - slow);
    samples[i] -= slow;
  }
}

function fadeOut(samples, seconds) {
  const silence = 0.03 * RATE;
  const length = seconds * RATE;
  for (let i = 0; i < samples.length; i++) {
    const left = Math.max(0, samples.length - silence - i);
    if (left < length) samples[i] *= Math.sin((Math.PI / 2) * (left / length)) ** 2;
  }
}

/** One channel, 16 bits. */
function wave(samples) {
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  samples.forEach((sample, i) => {
    file.writeInt16LE(Math.round((sample / loudest) * PEAK * 32767), 44 + i * 2);
  });
  return file;
}

/** The same numbers at every run, so that the file stays the same. */
function randomNumbers(seed) {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}
