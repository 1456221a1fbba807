/*
 * Checks `refusalOf` with one table of statuses and service messages. The first matching pattern
 * decides, the status serves where no words match, and 429 has a rule of its own, so many rows
 * guard the order of the patterns or an exception in one of them.
 */
import { expect, test } from 'vitest';
import { type EngineFailure, refusalOf } from './engine-error';

/**
 * Stops right before the number, so that the rows can complete it: `limit: 0` means an account
 * with nothing left, `limit: 10` a limit that passes.
 */
const GOOGLE =
  'You exceeded your current quota. For more information, head to: https://ai.google.dev/gemini-api/docs/rate-limits. \n* Quota exceeded for metric: generate_content_free_tier_requests, limit: ';

// Words outrank the status: 401 alone means `key`, but a used-up 额度 makes it `credit`. Addresses
// are cut out for 429 alone, so a link to rate limits cannot turn an empty account into `busy`,
// while at 400 the `overdue` in a link still counts.
test.each<[status: number, detail: string, about: EngineFailure]>([
  [401, 'Incorrect API key provided', 'key'],
  [400, 'API key not valid. Please pass a valid API key.', 'key'],
  [403, 'You have insufficient permissions for this operation. Missing scopes: api.model.read.', 'key'],
  [401, '该令牌额度已用尽', 'credit'],
  [429, 'You exceeded your current quota, please check your plan and billing details.', 'credit'],
  [429, `${GOOGLE}0, model: gemini-3-pro-image\nPlease retry in 34.07s.`, 'credit'],
  [429, `${GOOGLE}10, model: gemini-3-pro-image\nPlease retry in 34.07s.`, 'busy'],
  [429, '账户余额不足，详见 https://own.example/docs/rate-limits。', 'credit'],
  [400, 'Access denied. For details, see: https://own.example/error-code#overdue-payment', 'credit'],
  [429, 'Rate limit: 0 remaining, add credits for more', 'busy'],
  [200, 'TASK_QUEUE_MAXED', 'busy'],
  [200, '当前任务队列已满，请稍后重试', 'busy'],
  [429, 'Rate limit reached for requests', 'busy'],
  [429, 'Limit 5 images per minute. To raise it, add a payment method in your billing settings', 'busy'],
  [429, 'SetLimitExceeded · Your account has reached the set inference limit', 'credit'],
  [429, 'Quota exceeded for the parameter of this model, which is not supported now', 'busy'],
  [400, 'The size is too small (request id: 20260429140131)', 'service'],
  [503, '当前分组 default 下对于模型 gpt-image-1 无可用渠道', 'model'],
  [404, 'The model `gpt-5` does not exist or you do not have access to it.', 'model'],
  [404, 'Your account has not activated the model. Please activate the model service in the console.', 'model'],
  [403, 'Your organization must be verified to use the model `gpt-image-1`.', 'model'],
  [403, 'Country, region, or territory not supported', 'region'],
  [400, 'User location is not supported for the API use.', 'region'],
  [400, 'Your request was rejected by our safety system.', 'refused'],
  [503, 'The load balancer has no healthy upstream', 'busy'],
  [404, 'Not Found', 'address'],
  [400, 'Unknown parameter: image_size', 'unfit'],
  [404, 'This is not a chat model and thus not supported in the v1/chat/completions endpoint.', 'unable'],
  [501, 'API not implemented', 'unable'],
  [501, '`aspect_ratio` is not implemented for this model', 'unfit'],
  [400, 'Parameter "size" is not implemented', 'unfit'],
  [400, 'image is required', 'unfit'],
  [400, '该模型不支持参数 aspect_ratio', 'unfit'],
  [400, 'Invalid value: the image is too small', 'service'],
])('%i, "%s" is about: %s', (status, detail, about) => {
  // At 429, `credit` survives only if no passing limit is named or the limit is 0. "5 images per
  // minute" with "billing" is therefore `busy`, and "check your plan and billing details" stays
  // `credit`.
  expect(refusalOf(status, detail)).toBe(about);
});
