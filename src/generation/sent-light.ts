import { getImageRuntime } from '../canvas/stage/media/runtimes';
import { say } from '../canvas/stage/say';
import { failureText } from '../contract/plain';
import { type LightConfig, renderLightPrompt } from '../providers/prompts/light';
import { isNotable } from '../providers/prompts/weather';
import { logBoot } from '../shell/boot-log';

/** What a picture shows whose light is asked for. */
interface LightUse {
  /** Nothing else in the request tells of the weather. */
  tellsWeather?: boolean;
  /** The room itself may become another one. */
  isFree?: boolean;
}

/** What goes along of a light. */
export interface SentLight {
  /** As it is asked for: a view that cannot be read is left out. */
  config: LightConfig | null;
  /** What is asked for it; empty when there is nothing to say. */
  text(use?: LightUse): string;
  /** The user's own view out of the windows, as an address; empty without any. */
  exterior: string;
}

/** Begins at once to read the view out of the windows. The user is told when it cannot be read. */
export async function lightToSend(
  light: LightConfig | null | undefined,
  { engineId, model = '' }: { engineId: string; model?: string },
): Promise<SentLight> {
  if (!light) return { config: null, text: () => '', exterior: '' };
  const exterior = await readExterior(light.exterior?.src);
  const isMissing = !!light.exterior?.src && !exterior;
  if (isMissing) say('窗外外景图读取失败，本次生成没有参照它', true);
  const config = isMissing ? { ...light, exterior: null } : light;
  return {
    config,
    text({ tellsWeather = false, isFree } = {}) {
      const includeWeather = tellsWeather && isNotable(config.weather);
      return renderLightPrompt(engineId, model, config, { includeWeather, isFree });
    },
    exterior,
  };
}

/** An address stays as it is; a stored picture becomes one. */
async function readExterior(src = ''): Promise<string> {
  if (!src || /^(data:image\/|blob:|https?:)/i.test(src)) return src;
  try {
    return (await getImageRuntime()?.readDataURL(src)) ?? '';
  } catch (failure) {
    logBoot(`[light] 外景参考读取失败 · ${failureText(failure)}`);
    return '';
  }
}
