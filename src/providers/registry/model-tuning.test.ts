/*
 * Pins the reference strength and prompt flavor that model ids resolve to, and that a handed-out
 * profile is a copy.
 */
import { expect, test } from 'vitest';
import { profileFor, promptFlavorFor, referenceStrength } from './model-tuning';

// Ids without a profile take the first family that fits: gpt-image-1-mini gets 0.28 from
// gpt-image-1. gemini-3.1-flash-image fits no family and keeps the default 0.62, though its flavor
// still comes from the gemini pattern.
test.each([
  ['doubao-seedream-5-0-pro-260628', 'material', 0.78, 'keyword'],
  ['doubao-seedream-4-5-251128', 'atmosphere', 0.4, 'keyword'],
  ['gpt-image-1-mini', 'atmosphere', 0.28, 'structured'],
  ['GPT-Image-2', 'material', 0.55, 'structured'],
  ['NanoBanana Pro', undefined, 0.46, 'natural'],
  ['gemini-nano-banana-2.1', 'material', 0.42, 'natural'],
  ['gemini-3.1-flash-image', 'material', 0.62, 'natural'],
  ['flux-pro', undefined, 0.62, 'concise'],
  ['flux-pro', 'atmosphere', 0.32, 'concise'],
  ['qwen-image', 'anything', 0.62, 'structured'],
])('%s takes a reference for its %s by %f and likes %s prompts', (model, mode, strength, flavor) => {
  expect(referenceStrength('dazevi', model, mode)).toBe(strength);
  expect(promptFlavorFor('dazevi', model)).toBe(flavor);
});

test('changing a profile changes no later answer', () => {
  // qwen-image falls back to the shared default, gpt-image-2 has its own profile; the inner
  // strengths have to be copied in both cases.
  Object.assign(profileFor('custom', 'qwen-image').referenceStrength, { material: 1 });
  Object.assign(profileFor('dazevi', 'gpt-image-2').referenceStrength, { material: 1 });
  expect(referenceStrength('custom', 'qwen-image')).toBe(0.62);
  expect(referenceStrength('dazevi', 'gpt-image-2')).toBe(0.55);
});
