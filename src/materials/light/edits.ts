import { typeInto } from '../../canvas/editing/history/typing';
import { nodeById } from '../../canvas/stage/node-list';
import { say } from '../../canvas/stage/say';
import { LIGHT_FIXTURE_GROUPS } from '../../providers/prompts/light';
import { isLightNode, type LightNode } from './light-node';
import { type LightSettings, lightingModeOf, linkedLightOf, litGroups } from './light-settings';
import { daylightIn, LIGHT_MODES, lightPresetFor } from './light-tables';
import { lightExteriorPresetFor, type WindowView } from './window-views';

const OWN = '自定义光影';

/** Sets some of a light as one undo step, which leaves the rest as it is by then. */
export function changeLight({ vdId: id }: LightNode, fields: Partial<LightSettings>, message?: string): void {
  const live = () => {
    const node = nodeById(id);
    return isLightNode(node) ? node : null;
  };
  const write = (written: Partial<LightSettings>) => {
    const now = live();
    if (now) now.vdLight = { ...now.vdLight, ...written };
  };
  typeInto<LightSettings>({ id, read: () => live()?.vdLight, write }, fields);
  if (message) say(message);
}

/** The weather comes with a ready-made light; what is seen out of the windows stays. */
export function chooseLightPreset(node: LightNode, id: string): void {
  const preset = lightPresetFor(id);
  if (!preset) return;
  const { name, intensity, temperature, softness, direction, weather } = preset;
  const fields = { presetId: id, name, intensity, temperature, softness, direction, weather };
  changeLight(node, fields, `光影已切换为「${name}」`);
}

export function setIntensity(node: LightNode, intensity: number): void {
  changeLight(node, { intensity, name: OWN });
}

export function setTemperature(node: LightNode, temperature: number): void {
  changeLight(node, { temperature, presetId: 'custom' });
}

export function setSoftness(node: LightNode, softness: number): void {
  changeLight(node, { softness, name: OWN, presetId: 'custom' });
}

export function applyWeatherToLight(node: LightNode, weather: string): void {
  changeLight(node, { ...daylightIn(weather), weather, presetId: 'weather' });
}

export function setLightingMode(node: LightNode, lightingMode: string): void {
  const mode = LIGHT_MODES.find(({ id }) => id === lightingMode);
  if (mode) changeLight(node, { lightingMode }, `室内灯光已设为「${mode.name}」`);
}

/** Lights a group of lamps, or turns it off. One at least stays lit. */
export function toggleLamps(node: LightNode, id: string): void {
  if (lightingModeOf(node.vdLight).id !== 'on') {
    say('先选择“开启”，再指定需要点亮的灯型');
    return;
  }
  const lit = litGroups(node.vdLight);
  const wanted = lit.includes(id) ? lit.filter((other) => other !== id) : [...lit, id];
  if (wanted.length === 0) {
    say('开启状态下至少保留一组灯光');
    return;
  }
  const lightingGroups = LIGHT_FIXTURE_GROUPS.map((group) => group.id).filter((group) => wanted.includes(group));
  changeLight(node, { lightingGroups }, '灯光组成已更新');
}

/** Shows something else out of the windows. The user's own picture goes. */
export function chooseView(node: LightNode, id: string): void {
  const view = lightExteriorPresetFor(id);
  const message = view.prompt ? `窗外外景已切换为「${view.name}」` : '已恢复原图窗外视野';
  const light = node.vdLight.exteriorAffectLight ? lightFrom(view) : {};
  changeLight(node, { ...light, ...nameOf(view), exterior: null }, message);
}

/** The room keeps its light when the user's own picture goes. */
export function removeWindowPicture(node: LightNode): void {
  changeLight(node, { ...nameOf(lightExteriorPresetFor('original')), exterior: null }, '已移除自定义外景图');
}

/** Whether the view lights the room, too. */
export function linkView(node: LightNode, exteriorAffectLight: boolean): void {
  const { vdLight: light } = node;
  const linked = light.exterior ? linkedLightOf(light) : lightFrom(lightExteriorPresetFor(light.exteriorPreset));
  const message = exteriorAffectLight ? '外景已联动室内自然光' : '外景仅替换窗外视野';
  changeLight(node, { ...(exteriorAffectLight && linked), exteriorAffectLight }, message);
}

function nameOf({ id, name, prompt }: WindowView): Partial<LightSettings> {
  return { exteriorPreset: id, exteriorName: name, exteriorPrompt: prompt };
}

/** The light that a view brings into the room. */
function lightFrom({ profile, lightPresetId = '' }: WindowView): Partial<LightSettings> {
  const named = lightPresetFor(lightPresetId);
  return profile && named ? { ...profile, presetId: named.id, name: named.name } : {};
}
