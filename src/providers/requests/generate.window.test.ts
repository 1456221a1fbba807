import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { JobFailure } from '../../contract/image-services';
import type { ServiceCall, ServiceFailure, ServiceReply } from '../../contract/services';
import { openTestDesktop } from '../../shell/test-desktop';
import { asDataURL, emptyCanvas } from '../../shell/workers/off-screen';
import { saveConfig } from '../engine-configs';
import { imageSizeFromDataURLHeader } from '../pictures/image-size';
import { type ChatPart, chat } from './chat';
import { generate } from './generate';
import type { GenerateOptions } from './generate-options';
import { decomposeLayers } from './layers';

/**
 * Neither this address nor the next ends in a version, and the calls expected below them still go
 * to /v1. The third has its own version in the path, and nothing is put behind it but the path of
 * the call.
 */
const RELAY = 'https://relay.example';
const OWN = 'https://own.example';
const VOLC = 'https://ark.cn-beijing.volces.com/api/v3';
/**
 * Real encoded pictures, since their sizes are read from the header. Both are 4:3 (800 by 600 and
 * 64 by 48), so an order without size and aspect comes out as 1K and 4:3. The types differ, so
 * that the file names sent, .jpg and .png, show which picture went where.
 */
const [SOURCE, CLEAR] = [await picture(800, 600), await picture(64, 48, 'image/png')];
/**
 * Behind the slash stand 36 letters, digits and hyphens, which is the length that `ADDRESS` in
 * find-picture.ts asks for. A shorter one would not be seen among words or in an answer of unknown
 * form.
 */
const MADE = 'received/5f9c2d1e-0000-4000-8000-3f2a1b0c9d8e';

/**
 * A string is a call that got no reply at all. An object is part of a reply, and what it leaves
 * out is filled in as a plain answer with status 200.
 */
type Answer = Partial<ServiceReply> | ServiceFailure;

/** What the services answer, call by call, and with a picture when nothing is left. */
let answers: Answer[];
/**
 * Grows by one with each `service:call`. Tests that place several orders empty it in between, with
 * `splice(0)` or `length = 0`, so that each count begins at nothing.
 */
let calls: ServiceCall[];
let desktop: ReturnType<typeof openTestDesktop>;

// What is learned about the ways lies in localStorage, so it is emptied before each test. Tests
// about that learning also take a host of their own, because notes go by address and model.
beforeEach(() => {
  localStorage.clear();
  answers = [];
  calls = [];
  desktop = openTestDesktop({
    'service:call': async (call) => {
      calls.push(call);
      // With the queue empty, each further call gets a picture. A test therefore lists only the
      // troubles that come before the success; where no success is wanted, it has to queue more
      // answers than there can be calls.
      const answer = answers.shift() ?? made({ b64_json: MADE });
      if (typeof answer === 'string') return { ok: false, msg: `没有回答：${answer}`, failure: answer };
      const pictures = [{ address: MADE, size: { w: 1600, h: 900 } }];
      // The answer is spread last, so its fields win over the defaults, `pictures` included. That
      // lets `HALF` replace the sound picture by one whose size could not be read.
      return { ok: true, reply: { status: 200, type: 'application/json', text: '', pictures, ...answer } };
    },
  });
  saveConfig('dazevi', { apiKey: 'key', baseURL: RELAY });
  saveConfig('custom', { apiKey: 'key', baseURL: OWN });
  // Without an address of its own, this engine is expected to call the one in `VOLC`.
  saveConfig('volc', { apiKey: 'key' });
});

/**
 * Only the upper half is painted. What matters for the tests are width, height and type.
 */
async function picture(width: number, height: number, type = 'image/jpeg'): Promise<string> {
  const { canvas, context } = emptyCanvas({ width, height });
  context.fillRect(0, 0, width, height / 2);
  return asDataURL(await canvas.convertToBlob({ type }));
}

/**
 * Each argument becomes one entry under `data`. Without any, the text is {"data":[]}, which stands
 * for a service that answers politely and gives nothing.
 */
function made(...data: unknown[]): Partial<ServiceReply> {
  return { text: JSON.stringify({ data }) };
}

/** Where a call goes, with which fields beside the prompt, and with which pictures: their files, or how many. */
function told({ url, body, form = [] }: ServiceCall): string[] {
  // Takes out what is not to be compared word for word: the prompt, and the pictures, which are
  // only counted. Whatever else the body holds stays in `fields`, so an additional field that
  // nobody expected makes a row fail.
  const { messages, prompt, image = [], ...fields } = body ?? {};
  const [texts, files]: string[][] = [[], []];
  // The fields are joined in the order in which the body holds them. The expected strings
  // therefore fix that order too, and moving a field in the request breaks rows here although the
  // service would not care.
  for (const [name, value] of Object.entries(fields)) texts?.push(`${name}=${value}`);
  for (const field of form) {
    // A form field with a data URL is a file and is told by name; others are told by value. The
    // field name shows whether one picture goes as `image` or several as `image[]`.
    if ('dataURL' in field) files?.push(`${field.name}: ${field.fileName}`);
    else if (field.name !== 'prompt') texts?.push(`${field.name}=${field.value}`);
  }
  // `image` may be one string or a list, and flattening counts both. In chat messages each picture
  // leaves one "image_url":{ in the JSON: two of them split the text into three pieces, and 3 - 1
  // = 2. With neither, it is 0 + 1 - 1 = 0.
  const count = [image].flat().length + JSON.stringify(messages ?? []).split('"image_url":{').length - 1;
  return [url, texts?.join(' ') ?? '', body ? `${count}` : (files?.join(', ') ?? '')];
}

/**
 * The composed picture is given along with the two that it is made of. The rows expect source and
 * style to go separately and the composed one to stay behind, so it must not turn up as a third
 * file.
 */
const STYLED = { imageDataURL: SOURCE, styleReferenceDataURL: CLEAR, composedReferenceDataURL: CLEAR };
const MARKED = { imageDataURL: SOURCE, inpaintOverlayDataURL: SOURCE };
const MASKED = { imageDataURL: SOURCE, maskDataURL: CLEAR };
/**
 * Every kind of reference at once, with empty strings in both lists. The empty ones are not sent,
 * but the file names keep the place in the list: the second of the additional ones goes as
 * consistency_2.jpg although nothing was sent for the first.
 */
const ALL = {
  ...STYLED,
  planMode: true,
  planReferenceDataURLs: [SOURCE, ''],
  additionalReferenceDataURLs: ['', SOURCE],
  exteriorReferenceDataURL: SOURCE,
  materialReferenceDataURL: SOURCE,
  productReferenceDataURL: CLEAR,
};

/**
 * 1152 by 864 is 4:3, the shape of `SOURCE` as well as of an order that names 1K and 4:3. At 2K
 * both sides double to 2304 by 1728.
 */
const VOLC_1K = 'model=doubao-seedream-5-0-pro-260628 response_format=b64_json size=1152x864 watermark=false';
const SEEDREAM = 'model=doubao-seedream-5-0-260128';
const IN_FORM = 'n=1 response_format=b64_json';
/**
 * What is expected when the options name neither size nor aspect and there is a source: both are
 * taken from its 800 by 600.
 */
const SHAPE = 'image_size=1K aspect_ratio=4:3';
const UNMARKED = 'watermark=false';

// The first three columns are what is ordered; the last three are what `told` must give for the
// call. An empty model leaves the choice to the engine. Sizes depend on the model: for the same
// 4:3 source one gets 1152x864 and another 1536x1024.
test.each<
  [engine: string, model: string, options: Partial<GenerateOptions>, url: string, fields: string, pictures: string]
>([
  [
    'dazevi',
    'Seedream 5.0',
    { size: '2K', aspect: '4:5' },
    `${RELAY}/v1/images/generations`,
    `${SEEDREAM} response_format=b64_json size=2048x2048 image_size=2K aspect_ratio=4:5 ${UNMARKED}`,
    '0',
  ],
  [
    'dazevi',
    'Seedream 5.0',
    { imageDataURL: SOURCE },
    `${RELAY}/v1/images/edits`,
    `${SEEDREAM} ${IN_FORM} size=1152x864 ${SHAPE} ${UNMARKED}`,
    'image: structure.jpg',
  ],
  [
    'dazevi',
    'Seedream 5.0',
    STYLED,
    `${RELAY}/v1/images/edits`,
    `${SEEDREAM} ${IN_FORM} size=1152x864 ${SHAPE} ${UNMARKED}`,
    'image[]: structure.jpg, image[]: style.png',
  ],
  [
    'dazevi',
    'Seedream 5.0',
    MARKED,
    `${RELAY}/v1/images/edits`,
    `${SEEDREAM} ${IN_FORM} size=1152x864 ${SHAPE} ${UNMARKED}`,
    'image[]: structure.jpg, image[]: inpaint_region.jpg',
  ],
  [
    'volc',
    '',
    { imageDataURL: SOURCE, size: '2K' },
    `${VOLC}/images/generations`,
    `model=doubao-seedream-5-0-pro-260628 response_format=b64_json size=2304x1728 ${UNMARKED}`,
    '1',
  ],
  ['volc', '', { ...STYLED, ...MARKED }, `${VOLC}/images/generations`, VOLC_1K, '3'],
  [
    'volc',
    '',
    { aspect: '16:9' },
    `${VOLC}/images/generations`,
    `model=doubao-seedream-5-0-pro-260628 response_format=b64_json size=2752x1536 ${UNMARKED}`,
    '0',
  ],
  ['volc', '', { styleReferenceDataURL: CLEAR, size: '1K', aspect: '4:3' }, `${VOLC}/images/generations`, VOLC_1K, '1'],
  [
    'dazevi',
    'nano-banana-pro',
    { size: '4K' },
    `${RELAY}/v1/images/generations`,
    'model=nano-banana-pro-4k response_format=b64_json',
    '0',
  ],
  [
    'dazevi',
    'nano-banana-pro',
    { imageDataURL: SOURCE, size: '2K' },
    `${RELAY}/v1/images/edits`,
    `model=nano-banana-pro-2k ${IN_FORM} image_size=2K aspect_ratio=4:3`,
    'image: structure.jpg',
  ],
  [
    'dazevi',
    'nano-banana-pro',
    MARKED,
    `${RELAY}/v1/images/edits`,
    `model=nano-banana-pro ${IN_FORM} ${SHAPE}`,
    'image[]: structure.jpg, image[]: inpaint_region.jpg',
  ],
  [
    'dazevi',
    'gemini-2.5-flash-image',
    { imageDataURL: SOURCE },
    `${RELAY}/v1/chat/completions`,
    'model=gemini-2.5-flash-image modalities=text,image',
    '1',
  ],
  [
    'dazevi',
    'gemini-2.5-flash-image',
    MARKED,
    `${RELAY}/v1/chat/completions`,
    'model=gemini-2.5-flash-image modalities=text,image',
    '2',
  ],
  [
    'dazevi',
    'gemini-2.5-flash-image',
    STYLED,
    `${RELAY}/v1/images/edits`,
    `model=gemini-2.5-flash-image ${IN_FORM} ${SHAPE}`,
    'image[]: structure.jpg, image[]: style.png',
  ],
  [
    'dazevi',
    'gpt-image-1',
    { aspect: '2:3' },
    `${RELAY}/v1/images/generations`,
    'model=gpt-image-1 size=1024x1536',
    '0',
  ],
  [
    'dazevi',
    'gpt-image-2',
    { aspect: '16:9' },
    `${RELAY}/v1/images/generations`,
    'model=gpt-image-2 size=1536x864',
    '0',
  ],
  ['dazevi', 'gpt-image-2', { size: '2K' }, `${RELAY}/v1/images/generations`, 'model=gpt-image-2 size=2048x1360', '0'],
  [
    'dazevi',
    'gpt-image-1',
    MASKED,
    `${RELAY}/v1/images/edits`,
    'model=gpt-image-1 n=1 size=1536x1024',
    'image: structure.jpg, mask: mask.png',
  ],
  [
    'dazevi',
    'gpt-image-1',
    { ...MASKED, productReferenceDataURL: CLEAR },
    `${RELAY}/v1/images/edits`,
    'model=gpt-image-1 n=1 size=1536x1024',
    'image[]: structure.jpg, image[]: product_reference.png, mask: mask.png',
  ],
  [
    'dazevi',
    'dall-e-3',
    { aspect: '16:9' },
    `${RELAY}/v1/images/generations`,
    'model=dall-e-3 response_format=b64_json size=1792x1024',
    '0',
  ],
  [
    'custom',
    'flux-pro',
    { aspect: '4:3' },
    `${OWN}/v1/images/generations`,
    'model=flux-pro response_format=b64_json size=1536x1024',
    '0',
  ],
  [
    'custom',
    'flux-pro',
    ALL,
    `${OWN}/v1/images/edits`,
    `model=flux-pro ${IN_FORM} size=1536x1024`,
    'image[]: structure.jpg, image[]: style.png, image[]: consistency_2.jpg, image[]: floor_reference_1.jpg, image[]: exterior.jpg, image[]: product_reference.png, image[]: material.jpg',
  ],
])('%s, %s: the call', async (engine, model, options, ...expected) => {
  await expect(generate(engine, { prompt: '客厅', model, ...options })).resolves.toBe(MADE);
  // The list holds exactly one entry, so a row also fails if the order was sent twice or began on
  // another way.
  expect(calls.map(told)).toEqual([expected]);
});

/**
 * A sound chat answer without a picture. It counts as work done, so the order ends with it.
 */
const WORDS = { text: JSON.stringify({ choices: [{ message: { content: '我不能画图，但可以描述它。' } }] }) };
/**
 * The answer names the picture and the picture has arrived, but no size could be read from it. The
 * tests take that for one that was cut off.
 */
const HALF = { ...made({ b64_json: MADE }), pictures: [{ address: MADE, size: null }] };
const saying = (message: string) => JSON.stringify({ error: { message } });
const draw = (options: Partial<GenerateOptions> = {}) => generate('dazevi', { prompt: '客厅', ...options });
/**
 * The options are spread last, so that a test can name another model or source and still go
 * through here.
 */
const edit = (options: Partial<GenerateOptions> = {}) =>
  draw({ model: 'gpt-image-1', imageDataURL: SOURCE, ...options });

test.each<[string, Answer]>([
  ['no connection', 'unreachable'],
  ['an unknown path', { status: 404 }],
  ['a web page', { type: 'text/html', text: '<!doctype html>' }],
  ['a field that it does not know', { status: 400, text: saying('Unknown parameter: n') }],
  ['a refusal of the field that is called an answer', { text: saying('unknown field') }],
  ['a model that it does not know', { status: 503, text: saying('当前分组下对于模型 gpt-image-1 无可用渠道') }],
])('after %s, the next way is tried', async (_what, answer) => {
  // The one trouble is queued and the picture follows from the empty queue. The clock is left
  // alone and the reply names no time worked, so these count as early failures after which asking
  // again costs nothing twice.
  answers = [answer];
  await expect(edit()).resolves.toBe(MADE);
  expect(calls.map(({ url }) => url)).toEqual([`${RELAY}/v1/images/edits`, expect.any(String)]);
});

/** The ways on which a picture is asked for first. */
const WAYS: Array<[way: string, options: Partial<GenerateOptions>]> = [
  ['images', { model: 'gpt-image-1' }],
  ['edits', { model: 'gpt-image-1', imageDataURL: SOURCE }],
  ['edits-multi', { ...STYLED, model: 'nano-banana-pro' }],
  ['chat', { model: 'gemini-2.5-flash-image', imageDataURL: SOURCE }],
];

/**
 * The third column is how long the call takes, and it can turn the same words around: status 400
 * with "oops" after 15 seconds may be billed, while a 400 at once is not. A refused key is free at
 * 0 seconds and doubtful after 10. Where the reply has its own `worked`, that counts instead: 300
 * of it outweighs the 60 seconds of a slow upload.
 */
const TROUBLES: Array<[what: string, answer: Answer, seconds: number, failure: string, mayBeBilled: boolean]> = [
  ['no answer in time', 'time-out', 180, 'time-out', true],
  ['a broken connection', 'broken', 1, 'broken', true],
  ['an error', { status: 500, text: saying('oops') }, 0, 'service', true],
  ['an error of the server before it', { status: 502, type: 'text/html', text: '<html>' }, 4, 'service', true],
  ['an error after a minute', { status: 504 }, 60, 'time-out', true],
  ['a late refusal', { status: 400, text: saying('oops') }, 15, 'service', true],
  [
    'content that is refused in the finished picture',
    { status: 400, text: saying('safety system') },
    15,
    'refused',
    true,
  ],
  ['an error that is called an answer', { text: saying('oops') }, 4, 'service', true],
  [
    'a picture that the relay cannot read',
    { status: 500, text: saying('unexpected end of JSON input') },
    10,
    'service',
    true,
  ],
  ['a picture that the relay cannot find', { status: 404, text: saying('模型返回的图片不存在') }, 10, 'service', true],
  ['a picture that the relay has lost', { status: 404, text: saying('image not found') }, 5, 'service', true],
  ['a file that it has lost', { status: 404, text: saying('Failed to fetch the result: 404') }, 8, 'service', true],
  ['nothing at all, called a page', { type: 'text/html' }, 8, 'service', true],
  ['a task that is not found', { status: 404, text: '{"detail":"Not Found","task_id":"17"}' }, 1, 'service', true],
  ['an unknown path after much work', { status: 404 }, 15, 'service', true],
  ['a page after much work', { type: 'text/html', text: '<!doctype html>' }, 15, 'service', true],
  ['a refused key after some work', { status: 401 }, 10, 'key', true],
  ['words in place of a picture', WORDS, 4, 'no-picture', true],
  ['an empty answer', made(), 4, 'no-picture', true],
  ['only word that it is taken on', { text: '{"message":"提交成功","data":{"task_id":"1"}}' }, 0, 'no-picture', true],
  ['a task', { text: '{"code":0,"message":"任务已提交","task_id":"17"}' }, 0, 'no-picture', true],
  ['a task at a busy service', { text: '{"msg":"服务繁忙，请耐心等待","taskId":17}' }, 0, 'no-picture', true],
  ['word that the picture comes later', { text: '{"message":"已提交，预计消耗额度 2"}' }, 0, 'no-picture', true],
  ['friendly words', { text: '{"success":true,"message":"Please come back"}' }, 0, 'no-picture', true],
  ['a task that has failed', { text: '{"error":"余额不足","task_id":"17"}' }, 0, 'credit', true],
  ['an answer that was cut off', { text: '{"data":[{"b64_json":"' }, 4, 'cut-short', true],
  ['something that is no picture', made({ b64_json: 'bm8gcGljdHVyZQ' }), 4, 'cut-short', true],
  ['a picture that was cut off', HALF, 4, 'cut-short', true],
  ['an early refusal', { status: 400, text: saying('The image is too small') }, 0, 'service', false],
  ['content that is refused', { status: 400, text: saying('rejected by our safety system') }, 1, 'refused', false],
  ['a refused key', { status: 401 }, 0, 'key', false],
  ['an empty account', { status: 402 }, 0, 'credit', false],
  ['an early refusal that is called an answer', { text: '{"code":500,"message":"未扣费"}' }, 0, 'service', false],
  ['a refusal without a code', { text: '{"message":"图片尺寸过大"}' }, 0, 'service', false],
  ['a refusal that speaks of work', { text: '{"message":"Error processing image"}' }, 0, 'service', false],
  ['a refusal in mere words', { text: '{"code":1001,"msg":"余额不足","data":null}' }, 0, 'credit', false],
  ['too many requests', { status: 429 }, 10, 'busy', false],
  ['a busy service that calls it an answer', { text: saying('上游负载已饱和') }, 0, 'busy', false],
  ['a service that is busy after a minute of work', { text: saying('上游负载已饱和') }, 60, 'busy', true],
  ['a refusal after a long upload', { status: 400, text: saying('too long'), worked: 300 }, 60, 'service', false],
];

// Runs each trouble on the four ways in `WAYS`, since each reads its answers by a path of its own.
// Even a failure that costs nothing ends the order here, because another way would meet the same
// refusal.
test.each(TROUBLES)('%s ends the one order, on every way', async (_what, answer, seconds, failure, mayBeBilled) => {
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => clock.mockRestore());
  desktop.answers['service:call'] = async (call: ServiceCall) => {
    calls.push(call);
    now += seconds * 1000;
    if (typeof answer === 'string') return { ok: false, msg: `没有回答：${answer}`, failure: answer };
    // No picture comes with the reply unless the answer brings one. With the common default, an
    // answer that names something unreadable would still have a sound picture beside it.
    return { ok: true, reply: { status: 200, type: 'application/json', text: '', pictures: [], ...answer } };
  };
  const orders: Record<string, number> = {};
  for (const [way, options] of WAYS) {
    // An empty string is contained in every text, so for the rows that are not billed the message
    // itself is left open; the failure and the flag still have to be right.
    const warning = expect.stringContaining(mayBeBilled ? '可能已计费' : '');
    await expect(draw(options)).rejects.toMatchObject({ failure, mayBeBilled, message: warning });
    orders[way] = calls.splice(0).length;
  }
  expect(orders).toEqual({ images: 1, edits: 1, 'edits-multi': 1, chat: 1 });
});

test('when every way has failed, the user hears the reason that tells most', async () => {
  // Most attempts end in 404, which tells only of the address. `tellingFailure` passes over those
  // and takes the last failure that is not weak, here the 400 about the field, though many came
  // after it.
  answers = [{ status: 404 }, { status: 400, text: saying('unknown field') }, ...Array(10).fill({ status: 404 })];
  await expect(edit()).rejects.toMatchObject({
    failure: 'unfit',
    message: expect.stringMatching(/^参考图生成失败：dov（中转站） 返回 400：unknown field。已尝试 chat 多模态/),
  });
  // Each address that is not there is asked once.
  expect(new Set(calls.map(({ url }) => url)).size).toBe(6);
  // Eight of the twelve queued answers are used. Were there fewer answers than calls, the empty
  // queue would hand out a picture and the order would succeed.
  expect(calls.splice(0)).toHaveLength(8);

  // Ranks the reasons: "unable" counts for more than a wrong address, but less than anything the
  // service says of the model. In the second order the word about the model comes first of all and
  // still wins over the 501s behind it.
  const unable = [{ status: 501, text: saying('API not implemented') }, { status: 404 }];
  answers = Array(10).fill(unable).flat();
  await expect(edit()).rejects.toMatchObject({ failure: 'unable' });
  answers = [{ status: 503, text: saying('模型无可用渠道') }, { status: 404 }, ...unable, ...unable];
  await expect(edit({ ...MARKED, model: 'gemini-3.1-flash-image' })).rejects.toMatchObject({ failure: 'model' });
  calls.length = 0;

  answers = Array(10).fill('unreachable');
  // None of the failures comes from a server, so `hasAnswered` is false and the advice speaks of
  // the network instead of a crowded service. The 180 seconds are the time that the call had.
  await expect(edit()).rejects.toThrow('所有通道在 180 秒内都没有收到任何响应');
  // Every way leads to the same servers.
  expect(calls).toHaveLength(2);
});

test('the next call begins where the last one has had its picture, and not where it got words', async () => {
  const model = 'gemini-3-pro-image';
  const asked = () => calls.splice(0).map(({ url }) => url.replace(`${RELAY}/`, ''));
  // Both go to the chat path, once with /v1 and once without. The third call finds the queue empty
  // and gets its picture at images/edits, which is what the next order has to remember.
  answers = [{ status: 404 }, { status: 404 }];
  await edit({ model });
  expect(asked()).toEqual(['v1/chat/completions', 'chat/completions', 'v1/images/edits']);
  await edit({ model });
  expect(asked()).toEqual(['v1/images/edits']);
  // On that way the marked picture would stay behind.
  await edit({ ...MARKED, model });
  expect(calls.map(told)).toMatchObject([
    [`${RELAY}/v1/images/edits`, expect.anything(), expect.stringContaining('inpaint_region')],
  ]);
  calls.length = 0;

  localStorage.clear();
  answers = [WORDS];
  const other = { model: 'gemini-2.0-flash-exp-image-generation' };
  await expect(edit(other)).rejects.toThrow('只返回了文字');
  // The words have ended the first order without a second attempt, since they may have been paid
  // for. Only this new order moves on, so two calls in all are right: one on each way.
  await edit(other);
  expect(asked()).toEqual(['v1/chat/completions', 'v1/images/edits']);

  // A server that breaks down says nothing of the way.
  answers = [{ status: 502, worked: 5000 }];
  // Contrast with the words above: a 502 ends the order as well, but leaves the way as it is, so
  // both calls go to the chat path.
  await expect(edit({ model: 'flux-pro' })).rejects.toMatchObject({ mayBeBilled: true });
  await edit({ model: 'flux-pro' });
  expect(asked()).toEqual(['v1/chat/completions', 'v1/chat/completions']);
});

/** Where a photograph is sent, one order after the other, each with the answer that comes late. */
async function waysOf(model: string, late: Array<Answer | null>, options: Partial<GenerateOptions> = {}) {
  const ways: string[] = [];
  for (const answer of late) {
    // A null in `late` stands for an order that gets its picture at once. Any other entry must end
    // its order as possibly billed, which is checked before the next one begins.
    answers = answer ? [answer] : [];
    const asking = edit({ model, ...options });
    if (answer) await expect(asking).rejects.toMatchObject({ mayBeBilled: true });
    else await asking;
    // Keeps only the first path of each order, which shows where the order began. Attempts after
    // it are dropped here; `pathsOf` is the one that shows them.
    ways.push(calls.splice(0).map(({ url }) => url.replace(/.*\/v1\//, ''))[0] ?? '');
  }
  return ways;
}

const [EDITS, CHAT] = ['images/edits', 'chat/completions'];
/**
 * 5000 is long enough for the 404 to count as late, yet it may still lead on to the next way when
 * it is clearly about the path.
 */
const NO_PATH = { status: 404, worked: 5000 };
/** Only below /v1 lies anything. */
const NOWHERE = [NO_PATH, { status: 404 }];

/** The paths at which a photograph is looked for a way, with these answers before the picture. */
async function pathsOf(model: string, before: Answer[], options: Partial<GenerateOptions> = {}) {
  answers = [...before];
  await expect(edit({ model, ...options })).resolves.toBe(MADE);
  // Cuts off the host and /v1, so that the attempts with and without the version become one path,
  // and the set then names it once. Hosts must end in "example" for this to work.
  return [...new Set(calls.splice(0).map(({ url }) => url.replace(/.*example\/(v1\/)?/, '')))];
}

test.each<[model: string, late: Answer]>([
  ['Seedream 5.0', NO_PATH],
  ['gpt-image-1', { status: 501, text: saying('API not implemented'), worked: 5000 }],
  ['gpt-image-2', { status: 404, text: saying('Invalid URL (POST /v1/images/edits)'), worked: 9000, inProxy: 8000 }],
  ['gpt-image-1.5', { type: 'text/html', text: 'Not Found', worked: 5000 }],
])('a relay of %s that is slow to say that it lacks a path draws on another one, at once', async (model, late) => {
  // One host for each model, without the space that a name may have. What is learned in one row
  // cannot reach another.
  saveConfig('dazevi', { apiKey: 'key', baseURL: `https://${model.replaceAll(' ', '')}.example` });
  expect(await pathsOf(model, [late, { status: 404 }])).toEqual([EDITS, CHAT]);
  for (const options of [{}, STYLED, { productReferenceDataURL: CLEAR }]) {
    // One late miss on a path that has never drawn is enough: the next three orders, with one
    // picture or with several, go straight to the chat path without trying the first again.
    expect(await pathsOf(model, [], options)).toEqual([CHAT]);
  }
});

test('what may be drawn without the photograph is no success: the next one is sent where it is looked at', async () => {
  const model = 'gemini-3-pro-image';
  // Address and model with a space between them are the key of a note. Written by hand here, such
  // a note claims that the way without a look at the photograph has worked and that edits do not.
  const maker = `https://blind.example ${model}`;
  // As earlier versions have noted it.
  localStorage.setItem('vd_route_dazevi_by', JSON.stringify({ [maker]: 'images-ref' }));
  localStorage.setItem('vd_route_dazevi_ways', JSON.stringify({ [maker]: { edits: false, 'images-ref': true } }));
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://blind.example' });
  const noChat = { status: 400, text: saying('This is not a chat model') };
  // The old notes are not followed, for the order begins at the chat path. Four refusals use up
  // two ways, and the picture comes from the last one, which must not be remembered.
  expect(await pathsOf(model, [noChat, { status: 404 }, ...NOWHERE])).toEqual([CHAT, EDITS, 'images/generations']);
  // Begins again from the start in spite of that picture. Now edits draws, and this success is
  // kept: the order after it goes there at once.
  expect(await pathsOf(model, [noChat, { status: 404 }])).toEqual([CHAT, EDITS]);
  expect(await pathsOf(model, [])).toEqual([EDITS]);
});

test('who draws on one path only is sent no photograph elsewhere for ever; a bad minute of four orders is none', async () => {
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://one-path.example/v1' });
  const noChat = { status: 400, text: saying('Model does not exist') };
  const generations = 'images/generations';
  // Eight refusals for four orders that run side by side, handed out in the order in which the
  // calls arrive. What follows them are pictures.
  answers = [...Array(4).fill({ status: 404 }), ...Array(4).fill(noChat)];
  await Promise.all([edit(), edit(), edit(), edit()]);
  calls.length = 0;
  // The order after the bad minute still tries the two better ways first. Only when these refuse
  // again, the first of them late, does the last way become the one to begin with.
  expect(await pathsOf('gpt-image-1', [NO_PATH, noChat])).toEqual([EDITS, CHAT, generations]);
  expect(await pathsOf('gpt-image-1', [])).toEqual([generations]);
});

test.each<[what: string, late: Partial<ServiceReply>]>([
  ['a model that is away for a minute', { status: 503, text: saying('模型 gpt-image-2 无可用渠道'), worked: 6000 }],
  ['a size that is not made', { status: 400, text: saying('Unsupported parameter: size'), worked: 6000 }],
])('%s leads no photograph away from where it is looked at', async (what, late) => {
  // The host is the length of the title, 33 for one row and 23 for the other, so the rows share no
  // notes. A new title of equal length would make them share.
  saveConfig('dazevi', { apiKey: 'key', baseURL: `https://${what.length}.example` });
  // A picture first, then two failures in a row, then a picture: all four orders begin at the same
  // path. Failures about the model or a size tell nothing about the path, however late they come.
  expect(await waysOf('gpt-image-2', [null, late, late, null])).toEqual(Array(4).fill(EDITS));
  // Nor several, where a picture without any came in between.
  const more = { productReferenceDataURL: CLEAR };
  await edit({ model: 'gpt-image-2', ...more });
  await draw({ model: 'gpt-image-2' });
  calls.length = 0;
  expect(await waysOf('gpt-image-2', [late, null], more)).toEqual([EDITS, EDITS]);
  // Nor where it was the first that was ever ordered.
  expect(await waysOf('gpt-image-1.5', [late, null])).toEqual([EDITS, EDITS]);
  // Nor where one with a product was drawn on another way since.
  const model = 'gemini-3-pro-image';
  expect(await waysOf(model, [null])).toEqual([CHAT]);
  expect(await waysOf(model, [null], more)).toEqual([EDITS]);
  // With this model a single photograph goes to the chat path and several go to edits. The success
  // with several must not draw the single one after it, even when a failure lies between.
  expect(await waysOf(model, [late, null])).toEqual([CHAT, CHAT]);
  // Nor four at once, which are drawn on another way then.
  const seedream = { model: 'Seedream 5.0' };
  expect([await waysOf(seedream.model, [null]), await waysOf(seedream.model, [null], more)]).toEqual([
    [EDITS],
    [EDITS],
  ]);
  // With no time worked, the refusals are early ones, so each order goes on to another way instead
  // of ending. Sixteen are enough for four orders at once to use up the first path.
  answers = Array(16).fill({ ...late, worked: 0 });
  await Promise.all([edit(seedream), edit(seedream), edit(seedream), edit(seedream)]);
  expect(calls.splice(0).at(-1)?.url).toContain(CHAT);
  // The success on the other way was a makeshift: one order later, the photograph goes back to
  // where it was drawn before.
  expect(await waysOf(seedream.model, [null])).toEqual([EDITS]);
});

test.each<[what: string, status: number]>([
  ['image not found', 404],
  ['image_size is not implemented', 501],
])('"%s" is about what was sent, which may do in another form below the same path', async (what, status) => {
  saveConfig('dazevi', { apiKey: 'key', baseURL: `https://form${status}.example` });
  answers = [{ status, text: saying(what) }, { status: 404 }];
  await edit({ model: 'Seedream 5.0' });
  // The same path is asked a second time, in another form. Had the 404 been taken for a missing
  // path, the third call would have gone elsewhere.
  expect(calls.map(({ url }) => url.replace(/.*example\//, ''))).toEqual([`v1/${EDITS}`, EDITS, `v1/${EDITS}`]);
  // Where nothing else is found, either, the address is wrong.
  answers = Array(50).fill({ status: 404, text: saying('Resource not found') });
  await expect(edit({ model: 'Seedream 5.0' })).rejects.toMatchObject({ failure: 'address' });
});

test('where an order has come to nothing, none is placed again before all other ways', async () => {
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://tasks.example' });
  const noChat = { status: 400, text: saying('This is not a chat model') };
  // The service has taken on a task and names no picture. The order counts as possibly billed and
  // ends after one call.
  expect(await waysOf('gpt-image-1', [{ text: '{"message":"任务已提交","task_id":"17"}' }])).toEqual([EDITS]);
  // The next order leaves out edits, where the task was swallowed, and even takes the least
  // favoured way before it. Without that, the user could pay for the same loss again.
  expect(await pathsOf('gpt-image-1', [noChat, { status: 404 }])).toEqual([CHAT, 'images/generations']);
});

test('where a service has drawn, one answer in words leads no photograph to where it may not be looked at', async () => {
  const model = 'gemini-3-pro-image';
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://wordy.example' });
  expect(await waysOf(model, [null, WORDS])).toEqual([CHAT, CHAT]);
  // After the words, the order does begin elsewhere, but finds no path there and returns to the
  // chat path. It does not go on to images/generations, and the one after it begins at the chat
  // path again.
  expect(await pathsOf(model, NOWHERE)).toEqual([EDITS, CHAT]);
  expect(await pathsOf(model, [])).toEqual([CHAT]);
});

test('a path that is missing once is asked again, and one that stays so is not', async () => {
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://once.example' });
  const orders = [[], NOWHERE, [], NOWHERE, NOWHERE, []];
  const paths: string[][] = [];
  for (const before of orders) paths.push(await pathsOf('gpt-image-1', before));
  // Here the path has drawn before, so one miss does not count against it. The second order falls
  // back and the third returns; after the fourth and fifth have both missed, the sixth goes
  // straight to the other way. A success in between starts the count anew.
  expect(paths).toEqual([[EDITS], [EDITS, CHAT], [EDITS], [EDITS, CHAT], [EDITS, CHAT], [CHAT]]);
});

test('where one picture is taken and several are not, only these go another way', async () => {
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://single.example' });
  const more = { productReferenceDataURL: CLEAR };
  expect(await waysOf('gpt-image-1', [null])).toEqual([EDITS]);
  const late = { status: 400, text: saying('unknown field image[]'), worked: 5000 };
  // The refusal names the field for several pictures. It ends its own order, being late, and sends
  // only orders with several pictures to the other way; the single one in the next line stays.
  expect(await waysOf('gpt-image-1', [late, null], more)).toEqual([EDITS, CHAT]);
  expect(await waysOf('gpt-image-1', [null])).toEqual([EDITS]);
});

test('one refusal among the first pictures says nothing of a path on which the others come', async () => {
  saveConfig('dazevi', { apiKey: 'key', baseURL: 'https://several.example' });
  // Two orders at once share these: one meets the missing path, the other gets its picture. The
  // second 404 goes to the first order, whose next attempt finds the queue empty, which makes four
  // calls in all.
  answers = [NO_PATH, made({ b64_json: MADE }), { status: 404 }];
  await Promise.all([edit(), edit()]);
  expect(calls.splice(0)).toHaveLength(4);
  expect(await waysOf('gpt-image-1', [null])).toEqual([EDITS]);
  expect(await waysOf('gpt-image-1', [null], { productReferenceDataURL: CLEAR })).toEqual([EDITS]);
});

test('the way of one service is not that of the next, which may draw without looking at the picture', async () => {
  const own = { prompt: '客厅', imageDataURL: SOURCE, model: 'gemini-3-pro-image' };
  // The engine keeps its id and the model its name; only the address changes. Notes that went by
  // the engine alone would send the second order to images/generations.
  saveConfig('custom', { apiKey: 'key', baseURL: VOLC });
  await generate('custom', own);
  saveConfig('custom', { apiKey: 'key', baseURL: 'https://next.example/v1' });
  await generate('custom', own);
  expect(calls.map(({ url }) => url)).toEqual([
    `${VOLC}/images/generations`,
    'https://next.example/v1/chat/completions',
  ]);
});

test('who goes back and forth between two models has each asked on the way that it takes', async () => {
  const ask = (model: string, options: Partial<GenerateOptions>) =>
    generate('custom', { prompt: '客厅', imageDataURL: SOURCE, model, ...options });
  await ask('one', { styleReferenceDataURL: CLEAR });
  await ask('other', {});
  await ask('one', MARKED);
  // The second order must not wipe out what the first has taught about its model, so the third is
  // back at edits.
  const ways = ['images/edits', 'chat/completions', 'images/edits'];
  expect(calls.map(({ url }) => url)).toEqual(ways.map((way) => `${OWN}/v1/${way}`));
});

test('pictures are numbered as they are sent, and those of graphic design are no rooms', async () => {
  const captions = async (options: Partial<GenerateOptions>) => {
    await draw({ model: 'gemini-3.1-flash-image', ...options });
    // Cuts the list of parts out of the last body by its place in the JSON. A body of another
    // shape gives an empty list, and the comparison then fails.
    const [, body] = /"content":(\[.*\])\}\]/.exec(JSON.stringify(calls.at(-1)?.body)) ?? [];
    const parts: ChatPart[] = JSON.parse(body ?? '[]');
    // Eight characters are just enough for a caption such as 图1：结构参考。 and spare the tests the rest
    // of the wording. The first text is dropped because it is not a caption.
    return parts.flatMap((part) => (part.type === 'text' ? part.text.slice(0, 8) : [])).slice(1);
  };
  // These models are spoken to once no form has been taken.
  answers = Array(2).fill({ status: 404 });
  // The empty entry takes no number: the third picture sent is 图3. This differs from the file
  // names in a form, which keep the place in the list.
  expect(await captions({ ...STYLED, additionalReferenceDataURLs: ['', SOURCE] })).toEqual([
    '图1：结构参考。',
    '图2：风格参考。',
    '图3：同组已确认',
  ]);
  const subjects = { ...STYLED, additionalReferenceDataURLs: [CLEAR], visualMode: true };
  expect(await captions(subjects)).toEqual(['图1：画面主体，', '图2：画面主体，', '图3：风格参考。']);
  // What is marked may go: nothing says that all of it stays, or that its look is wanted.
  expect(await captions({ ...STYLED, referenceIsMarked: true })).toEqual(['图1：当前机位的', '图2：图1的标记']);
});

test('a picture that is far smaller than ordered is kept, and the user learns of it', async () => {
  document.body.innerHTML = '<div id="toasts"></div>';
  const told = () => document.getElementById('toasts')?.textContent ?? '';
  await draw({ model: 'gpt-image-2', size: '2K', aspect: '16:9' });
  expect(told()).toBe('');
  await expect(draw({ model: 'nano-banana-pro', size: '4K', aspect: '16:9' })).resolves.toBe(MADE);
  expect(told()).toContain('图片只有 1600×900，小于下单的 4K');
  expect(calls).toHaveLength(2);
});

test.each<[string, Partial<ServiceReply>]>([
  ['among words', { text: JSON.stringify({ choices: [{ message: { content: `好了：![](${MADE})` } }] }) }],
  ['in a part', { text: JSON.stringify({ choices: [{ message: { content: [{ inlineData: { data: MADE } }] } }] }) }],
  [
    'beside the words',
    { text: JSON.stringify({ choices: [{ message: { images: [{ image_url: { url: MADE } }] } }] }) },
  ],
  ['as the whole answer', { type: 'image/png' }],
  ['in an answer that lacks its end', { text: `{"data":[{"b64_json":"${MADE}"}` }],
  ['in an answer that is called a page', { type: 'text/html', ...made({ b64_json: MADE }) }],
  ['in a stream', { text: `data: {"choices":[{"delta":{"content":"![](${MADE})"}}]}\n\ndata: [DONE]` }],
  ['where no other service has it', { text: JSON.stringify({ output: { results: [{ picture: MADE }] } }) }],
])('a picture is found %s', async (_where, answer) => {
  answers = [answer];
  await expect(edit()).resolves.toBe(MADE);
  // A picture that was overlooked would lead to a failure or to a second order, and both cost the
  // user. One call shows that neither has happened.
  expect(calls).toHaveLength(1);
});

test.each<[Partial<ServiceReply>, string]>([
  [{ text: '{"code":500,"message":"上游超时，未扣费","data":null}' }, '返回错误：上游超时，未扣费'],
  [{ text: '{"detail":[{"msg":"too dark"}]}' }, '返回错误：too dark'],
  [{ text: '{"errors":[{"message":"too dark"}]}' }, '返回错误：too dark'],
  [{ text: '{"error_msg":"too dark"}' }, '返回错误：too dark'],
  [{ text: '{"data":[{"error":"too dark"}]}' }, '返回错误：too dark'],
  [{ text: '{"choices":[{"error":{"message":"too dark"}}]}' }, '返回错误：too dark'],
  [{ text: '{"msg":"success","data":[]}' }, '模型未返回图片'],
  [{ text: '{"task_id":"17"}' }, '没有返回图片，只回答：{"task_id":"17"}'],
  [WORDS, '只返回了文字，没有返回图片：我不能画图'],
  [{ text: WORDS.text.replace('{', '{"task_id":"17",') }, '只返回了文字，没有返回图片：我不能画图'],
  [made({ url: '/files/x.png' }), '图片地址不完整，无法下载：/files/x.png'],
  [{ status: 413, text: '<html><head><title>413 Too Large</title>' }, '不是接口数据（413 Too Large）'],
])('%j: what the service says is told', async (answer, message) => {
  answers = [answer];
  await expect(edit()).rejects.toThrow(message);
  expect(calls).toHaveLength(1);
});

test('a picture that lies with the service is fetched, and never made again', async () => {
  // Its size is not known before it is decoded.
  const picture = { address: CLEAR, size: null };
  answers = [made({ url: 'https://pictures.example/1.avif' })];
  desktop.answers['service:picture'] = { ok: true, picture };
  await expect(edit()).resolves.toBe(CLEAR);
  // Puts the words under `message` and under `delta`, so the same helper serves whole answers and
  // pieces of a stream. The last text in the list splits the link between two pieces, which must
  // be joined before it is looked for.
  const saying = (content: string) => JSON.stringify({ choices: [{ message: { content }, delta: { content } }] });
  for (const text of [
    saying('好了：![图](https://pictures.example/1.avif)'),
    saying('好了：https://pictures.example/1.png?key=a%2Fb。'),
    `data: ${saying('好了：![图](https://pictures.')}\n\ndata: ${saying('example/1.avif)')}\n\ndata: [DONE]`,
  ]) {
    answers = [{ text }];
    await expect(edit()).resolves.toBe(CLEAR);
  }
  const fetched = desktop.heard.flatMap(([name, wanted]) => (name === 'service:picture' ? [wanted] : []));
  // The first fetch belongs to the order before the loop, so index 2 is the second text of the
  // loop. The full stop behind the link is not part of it, and %2F stays as it was written.
  expect(fetched[2]).toMatchObject({ url: 'https://pictures.example/1.png?key=a%2Fb' });
  expect(fetched[3]).toMatchObject({ url: 'https://pictures.example/1.avif' });
  answers = [made({ url: 'https://pictures.example/1.avif' })];
  desktop.answers['service:picture'] = { ok: false, msg: '生成图片下载失败：HTTP 404' };
  // The picture exists and was paid for, only the fetch has failed, so the order ends as possibly
  // billed. The five calls are one before the loop, three in it and this one.
  await expect(edit()).rejects.toMatchObject({ failure: 'broken', mayBeBilled: true });
  expect(calls).toHaveLength(5);
});

test('RunningHub names the picture that its job has made', async () => {
  saveConfig('runninghub', { apiKey: 'key' });
  const draw = (options: Partial<GenerateOptions>) => generate('runninghub', { prompt: '客厅', ...options });
  desktop.answers['runninghub:generate'] = 'https://pictures.example/1.png';
  desktop.answers['service:picture'] = { ok: true, picture: { address: MADE, size: { w: 1600, h: 900 } } };
  await expect(draw({ ...MARKED, inpaintOverlayDataURL: CLEAR })).resolves.toBe(MADE);
  // The source goes by itself and the marked picture follows in the list, as `makeInJob` splits
  // them. Other fields of the job are left open.
  const job = { prompt: '客厅', size: '1K', aspect: '4:3', imageDataURL: SOURCE, furtherDataURLs: [CLEAR] };
  expect(desktop.heard).toContainEqual(['runninghub:generate', expect.objectContaining(job)]);
  // Its own size is none that is too small.
  document.body.innerHTML = '<div id="toasts"></div>';
  // 768 by 1344 is somewhat wider than 9:16 and short of 1024 on its narrow side, and still has to
  // pass without a notice.
  desktop.answers['service:picture'] = { ok: true, picture: { address: MADE, size: { w: 768, h: 1344 } } };
  await draw({ aspect: '9:16' });
  expect(document.getElementById('toasts')?.textContent).toBe('');
  await expect(draw(MASKED)).rejects.toThrow('RunningHub 当前生图通道不支持遮罩重绘');
  const reasons: Array<[about: JobFailure, mayBeBilled: boolean, failure: string, message?: string]> = [
    // Its pictures have not arrived there.
    [{ failure: 'broken' }, false, 'broken'],
    [{ failure: 'unreachable', worked: 0 }, false, 'unreachable'],
    [{ failure: 'broken', worked: 0 }, true, 'broken'],
    [{ status: 429, worked: 10_000 }, false, 'busy'],
    [{ status: 503, worked: 10 }, false, 'busy'],
    [{ status: 200, worked: 10 }, false, 'busy', '任务队列已满'],
    [{ status: 503, worked: 10_000 }, true, 'busy'],
    [{ status: 522, worked: 10 }, true, 'service'],
    [{ status: 400, worked: 10_000 }, true, 'service', 'task queue timeout'],
    // The key is sound, and not for jobs: the message says which one is.
    [{ status: 401, worked: 10 }, false, 'settings'],
    [{ status: 401, worked: 10_000 }, true, 'settings'],
    [{ failure: 'unreachable', worked: Number.POSITIVE_INFINITY }, true, 'unreachable'],
    // It has failed at its end.
    [{ worked: Number.POSITIVE_INFINITY }, true, 'service', '模型繁忙'],
  ];
  // The usual message holds the number 429 on purpose: a row without that status must not come out
  // as busy, so what `about` says goes before the words. The time worked then decides on billing:
  // 503 is free after 10 and doubtful after 10,000.
  for (const [about, mayBeBilled, failure, message = '任务 429'] of reasons) {
    desktop.answers['runninghub:generate'] = () => Promise.reject(Object.assign(new Error(message), { about }));
    // Both patterns are anchored. Without billing the message has to be the bare reason, so a
    // warning that is out of place fails the row as well.
    const told = expect.stringMatching(mayBeBilled ? `^${message}。.*可能已计费` : `^${message}$`);
    await expect(draw({})).rejects.toMatchObject({ failure, mayBeBilled, message: told });
  }
});

test.each<[string, (signal: AbortSignal) => Promise<unknown>]>([
  ['a picture', (signal) => edit({ signal })],
  ['layers', (signal) => decomposeLayers({ imageDataURL: SOURCE, signal })],
  ['words', (signal) => chat('custom', { messages: [], signal })],
])('a cancelled call for %s ends at once, and the service is left', async (_what, begin) => {
  const leaving = new AbortController();
  // Never settles, so the call can end through the signal alone.
  desktop.answers['service:call'] = () => new Promise(() => {});
  const call = begin(leaving.signal);
  // Waits until the call is out. Aborting earlier would end it before the service was asked, and
  // there would be nothing to cancel.
  await vi.waitFor(() => expect(desktop.heard).toContainEqual(['service:call', expect.anything()]));
  leaving.abort();
  await expect(call).rejects.toMatchObject({ name: 'AbortError' });
  expect(desktop.heard).toContainEqual(['request:cancel', expect.any(String)]);
});

test.each<[string, string, Partial<GenerateOptions>, string]>([
  ['nowhere', '', {}, '未知引擎：nowhere'],
  ['openai', '', {}, '请先在 设置 → 引擎 里填写「OpenAI（GPT 视觉识别）」的 API Key'],
  ['custom', '', {}, '还没有选模型：先去右侧生成面板的「模型」里挑一个'],
  ['dazevi', 'gpt-5', {}, '「GPT-5 Vision」是识图模型，不支持生成图片。'],
  ['dazevi', 'dall-e-3', MASKED, '当前模型不支持局部重绘。'],
  ['dazevi', 'gone', {}, '当前模型不在最近同步的模型目录中'],
])('%s, %s: nothing is asked', async (engine, model, options, message) => {
  // A synced list without this model makes it count as missing. Without such a list the name could
  // not be refused on that ground.
  if (model === 'gone') localStorage.setItem('vd_models_dazevi', '["gpt-image-1"]');
  await expect(generate(engine, { prompt: '客厅', model, ...options })).rejects.toThrow(message);
  expect(calls).toEqual([]);
});

test('a model of the user’s own is asked for, though its service does not list it', async () => {
  // The same situation as with "gone", yet `refuseUnfit` lets the engine "custom" pass when a
  // model is missing from the list.
  localStorage.setItem('vd_models_custom', '["flux-pro"]');
  await expect(generate('custom', { prompt: '客厅', model: 'ep-20260101-abcde' })).resolves.toBe(MADE);
  expect(calls[0]?.body).toMatchObject({ model: 'ep-20260101-abcde' });
  // An endpoint of 火山方舟, whose id says nothing of its model.
  saveConfig('custom', { apiKey: 'key', baseURL: VOLC });
  await generate('custom', { prompt: '客厅', model: 'ep-20260101-abcde', size: '2K', imageDataURL: SOURCE });
  // The address decides on the form of the request here: pixels for the size, no watermark and the
  // source as a data URL, just as for the engine "volc".
  expect(calls[1]?.body).toMatchObject({ size: '2304x1728', watermark: false, image: SOURCE });
});

test('large pictures are made smaller before they are sent, and the shape follows the original', async () => {
  const large = await picture(4096, 2304);
  await edit({
    model: 'nano-banana-pro',
    imageDataURL: large,
    productReferenceDataURL: await picture(2000, 1000, 'image/png'),
  });
  const [source, product] = (calls[0]?.form ?? []).flatMap((field) => ('dataURL' in field ? [field.dataURL] : []));
  // The source is halved from 4096 by 2304 and the product goes from 2000 by 1000 to 1024 by 512,
  // so a reference gets less room than the source. Both keep their proportions.
  expect(imageSizeFromDataURLHeader(source ?? '')).toEqual({ w: 2048, h: 1152 });
  expect(imageSizeFromDataURLHeader(product ?? '')).toEqual({ w: 1024, h: 512 });
  expect(product).toMatch(/^data:image\/png/);
  // The size follows what is sent: 2048 on the longer side makes it 2K, which this relay sells
  // under a name of its own.
  expect(told(calls[0] as ServiceCall)[1]).toContain('model=nano-banana-pro-2k');

  // A relay that does not sell the larger ones by themselves.
  localStorage.setItem('vd_models_dazevi', '["nano-banana-pro"]');
  await edit({ model: 'nano-banana-pro', imageDataURL: large });
  // With only the plain name in the list, no suffix may be added. The n=1 right behind the name
  // proves that there is none.
  expect(told(calls[1] as ServiceCall)[1]).toContain('model=nano-banana-pro n=1');
});

test('what a service has made goes to the next one as a picture, and not as its address', async () => {
  const bytes = Uint8Array.from(atob(SOURCE.slice(SOURCE.indexOf(',') + 1)), (letter) => letter.charCodeAt(0));
  const held = [new Response(new Blob([bytes], { type: 'image/jpeg' }))];
  const fetching = vi
    .spyOn(window, 'fetch')
    .mockImplementation(async () => held.shift() ?? new Response(null, { status: 404 }));
  onTestFinished(() => fetching.mockRestore());
  await generate('volc', { prompt: '客厅', imageDataURL: MADE });
  expect(fetching).toHaveBeenCalledWith(MADE);
  // The bytes come back as the very data URL they were taken from, and the size follows from their
  // 4:3, so the picture was read before the request was put together.
  expect(calls[0]?.body).toMatchObject({ image: SOURCE, size: '1152x864' });
  await expect(generate('volc', { prompt: '客厅', additionalReferenceDataURLs: [MADE] })).rejects.toThrow('已经不在');
  // Still the one call from before: a reference that cannot be read ends the order before the
  // service hears of it, instead of being left out silently.
  expect(calls).toHaveLength(1);
});
