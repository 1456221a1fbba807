import { nodeById } from '../../canvas/stage/node-list';
import { graphParamsDefaults } from '../../generation/recipes/defaults';
import { fittedToModel } from '../../generation/recipes/fitting';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { recipeDefaults, USUAL_ENGINE } from '../../generation/recipes/recipe';
import { originOf } from '../../generation/results/origin';
import { aliasOf } from '../../providers/registry/model-names';
import type { Request } from '../intents/read-request';
import { createRenderWorkflowFromIds, renderBatches } from '../workflows/make-workflows';
import { type ImageTarget, imageTargetForSize, otherTargetForSize } from './image-target';
import { lastMadeWith } from './last-made';
import { newPlan } from './new-plan';
import type { Detail, Plan, PlannedPicture, PlanWork } from './plan';
import { runNodes } from './run-nodes';
import { mannerOf, wishedParams } from './wished-params';

type Looks = Request['looks'];

/** What a model makes where it is asked for a size. */
function sizeMade(size: string, target: ImageTarget | null): string {
  const { size: made = size } = target ? fittedToModel({ ...target, size }) : {};
  const name = made === 'auto' ? '跟随原图' : made;
  return made === size ? name : `${name}（当前模型做不出 ${size}）`;
}

function areFinished(pictures: readonly PlannedPicture[]): boolean {
  const nodes = pictures.flatMap(({ id }) => nodeById(id) ?? []);
  return nodes.length > 0 && nodes.every((node) => originOf(node).made);
}

/** Whether these are finished pictures, and nothing is said of another style for them. */
function keepsStyle(pictures: readonly PlannedPicture[], { isAlso, looks }: Request): boolean {
  return !looks.style && !(isAlso && !Object.keys(looks).length) && areFinished(pictures);
}

/** Who says `同样风格`, `再来一张` or `刚才那张` goes by what was made last, whatever the drawer has now. */
function pointsBack({ isAlso, said }: Request): boolean {
  return isAlso || said.some(({ signs }) => /[再果]/.test(signs));
}

/**
 * What is wanted `也` is made like the last ones, unless it has a style of its own. Finished pictures, and what is wanted again, begin
 * with what was made last; all else with what was said of these pictures, also where none of it is there.
 */
function paramsBefore(request: Request, pictures: readonly PlannedPicture[], before?: PlanWork, latest?: PlanWork) {
  const { isAgain, isAlso, looks, keep, wishes } = request;
  const isKept = keepsStyle(pictures, request);
  if (isAlso && !looks.style && !isKept) return latest?.plan.params ? mannerOf(latest.plan.params) : lastMadeWith([]);
  const isSeen = !before || before.made.ids.some(nodeById);
  const ids = pictures.map(({ id }) => id);
  const made = (isAgain || isKept) && isSeen ? lastMadeWith(ids, !pointsBack(request)) : null;
  if (made || !before?.plan.params) return made;
  const { strength, referenceMode, size } = graphParamsDefaults();
  const { params } = before.plan;
  // Another style, or other wishes, take the place of what was wished.
  const isOther = !isAgain && ((looks.style && looks.style !== params.styleName) || keep.length + wishes.length > 0);
  return { ...(isOther ? mannerOf(params) : params), strength, referenceMode, size };
}

/** `用默认风格` is as if nothing had been said or made. */
export function wantsUsual({ said }: Request): boolean {
  return said.some(({ text }) => text.includes('默认'));
}

/**
 * The style of what was made of each of these, or of its room, where nothing is said of any style: what was made in another
 * conversation counts as well. Of what has none, the drawer's.
 */
function ownStyles(request: Request, pictures: readonly PlannedPicture[], drawer: GeneratorParams): string[] {
  const isTold = request.looks.style || request.isAlso || wantsUsual(request);
  return isTold ? [] : pictures.map(({ id }) => (lastMadeWith([id], true) ?? drawer).styleName);
}

/** The light in which finished pictures are, where nothing is said of it, or of a style. */
function ownLights(request: Request, pictures: readonly PlannedPicture[]): string[] {
  const { style, time, weather } = request.looks;
  const isTold = !!(style || time || weather) || request.isAlso || wantsUsual(request);
  return isTold || !areFinished(pictures) ? [] : pictures.map(({ id }) => lightOf(lastMadeWith([id], true)));
}

function lightOf(params: GeneratorParams | null): string {
  const { weather, blocks } = params ?? graphParamsDefaults();
  return weather === '晴天' || blocks.time.startsWith(weather) ? blocks.time : `${weather} · ${blocks.time}`;
}

/** What has been chosen in the drawer since, and what it has in place of the snow after `不要下雪`, as if it had been said. */
function chosenSince(then: GeneratorParams, now: GeneratorParams, { said }: Request): Looks {
  const { styleName: style, weather, weatherChosen } = now;
  const unwanted = said.flatMap((part) => part.unwanted);
  const isOtherStyle = style !== then.styleName || unwanted.includes('style');
  const isOtherSky = weather !== then.weather || weatherChosen !== then.weatherChosen;
  const isOtherLight = isOtherSky || unwanted.includes('weather') || unwanted.includes('time');
  return { ...(isOtherStyle && { style }), ...(isOtherLight && { weather }) };
}

/** New words go over earlier ones, and what they say of the light over all of it. */
function joinedLooks({ size: _size, sharp: _sharp, ...said }: Looks, looks: Looks): Looks {
  const { time: _time, weather: _weather, ...others } = said;
  return { ...(looks.time || looks.weather ? others : said), ...looks };
}

/** Renders of pictures, `each` so many of one, after the last ones that were planned: `before` of these, `latest` of any. */
export function renderPlan(
  asked: Request,
  pictures: readonly PlannedPicture[],
  { each, before, latest }: { each: number; before?: PlanWork; latest?: PlanWork },
): Plan {
  // `客厅也换成夜景` is alike in its light, and has the rest of its own.
  const isOfLook = asked.orders.some(
    ({ text, looks }) => /也(?!.*[按照样])/.test(text) && Object.keys(looks).length > 0,
  );
  const isOwn = isOfLook && !asked.looks.style && (!!before || pictures.some(({ id }) => lastMadeWith([id], true)));
  const request = { ...asked, isAlso: asked.isAlso && !isOwn };
  const { looks: said = {}, drawer: drawerThen } = before?.plan ?? {};
  const drawer = graphParamsDefaults();
  const last = paramsBefore(request, pictures, before, latest);
  const isFinished = areFinished(pictures);
  // `风格换成侘寂，其他不变`
  const isRestKept = request.said.some(({ signs }) => /^[余全的]*留$/.test(signs));
  const isAsBefore = isFinished || isRestKept || pointsBack(asked);
  const own = ownStyles(request, pictures, drawer);
  const isUntold = !last && !before && own.length > 0;
  // A style that was chosen in the drawer holds over them.
  const isUsual = drawer.styleName === recipeDefaults().styleName;
  const style = isUntold && isUsual ? own.find((each) => each !== drawer.styleName) : undefined;
  const since = drawerThen && !isAsBefore ? chosenSince(drawerThen, drawer, request) : { ...(style && { style }) };
  const now = joinedLooks(since, request.looks);
  const looks = joinedLooks(said, now);
  // Another style brings its own scene, and leaves what was said.
  const isSceneKept = !before || isRestKept || (request.isAgain && isFinished);
  const wished = wishedParams(last ?? drawer, { ...request, looks: now.style ? looks : now }, !!last && isSceneKept);
  const params = { ...wished, aspect: 'auto', batch: each, concurrency: 4 };
  const { size, styleName, constraint } = params;
  const time = lightOf(params);
  const isOfDrawer = since.style && !request.looks.style;
  const styleThen = isUntold ? own[0] : last?.styleName;
  const isOther = (isUntold || (isOfDrawer && (request.isAgain || said.style))) && styleThen !== styleName;
  const other = isOther ? `之前是「${styleThen}」，配方生成里现在是「${styleName}」` : '';
  const isOtherLight = new Set(ownLights(request, pictures)).size > 1;
  const alike = isOtherLight ? `这些图片的时段天气不同，会统一成「${time}」` : other;
  const doubt = new Set(own).size > 1 ? `这些图片的风格不同，会统一成「${styleName}」` : alike;
  const count = pictures.length * each;
  const batches = renderBatches(pictures.flatMap(({ id }) => nodeById(id) ?? [])).length;
  let target: ImageTarget | null = null;
  /** The first that is found stays, unless the user takes another. */
  const chosen = () => {
    target ??= imageTargetForSize(size);
    return target;
  };
  return newPlan('render', pictures, {
    params,
    looks: isOfDrawer ? { ...looks, style: '' } : looks,
    drawer: (isAsBefore && drawerThen) || drawer,
    details: (): Detail[] => [
      ['上下文图片', `${pictures.length} 张`],
      ['生成数量', each > 1 ? `${count} 张（每张 ${each} 个结果）` : `${count} 张`],
      ['生成批次', `${batches} 组（每组最多4机位）`],
      ['清晰度', sizeMade(size, chosen())],
      ['风格', styleName],
      ['时段天气', time],
      ...(constraint ? [['补充要求', constraint] as const] : []),
      ['结构保持', '开启'],
      ['模型', chosen()?.label ?? '未配置生图模型'],
    ],
    doubt,
    notes: () => [
      ...(doubt ? [`${doubt}。`] : []),
      ...(chosen()?.supports === false ? [`当前模型未声明支持 ${size}，执行后仍需校验实际尺寸。`] : []),
    ],
    better() {
      const other = chosen()?.supports === false ? otherTargetForSize(size) : null;
      const take = () => {
        target = other;
      };
      return other && { label: `改用 ${aliasOf(other.model)}（支持 ${size}）`, take };
    },
    missing: () => (chosen() ? null : USUAL_ENGINE),
    toBuy: () => count,
    place: {
      words: `正在画布创建 ${batches} 个生成批次…`,
      async run() {
        // Pictures of graphic design are redrawn as such.
        const { designMode: _byPicture, ...own } = params;
        const { engineId, model } = chosen() ?? params;
        const { generatorIds } = createRenderWorkflowFromIds(
          pictures.map(({ id }) => id),
          { ...own, engineId, model },
        );
        return { nodeIds: generatorIds, words: `已在画布创建 ${generatorIds.length} 个生成节点，等待确认运行。` };
      },
    },
    carryOut: (run) => runNodes(run, 'render'),
  });
}
