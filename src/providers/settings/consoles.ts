import settings from '../../contract/service-settings.json';
import { RUNNINGHUB_HOSTS } from './runninghub-address';

/** The page of a service on which its users find their keys and their credit. */
export interface EngineConsole {
  label: string;
  url: string;
}

const CONSOLES: Readonly<Record<string, EngineConsole>> = {
  dazevi: { label: 'dov控制台', url: settings.relay.website },
  volc: { label: '火山方舟控制台', url: 'https://console.volcengine.com/ark' },
  replicate: { label: 'Replicate API Tokens', url: 'https://replicate.com/account/api-tokens' },
  bailian: { label: '阿里云百炼控制台', url: 'https://bailian.console.aliyun.com' },
  topaz302: { label: '302.AI 控制台', url: 'https://dash.302.ai' },
  openai: { label: 'OpenAI 控制台', url: 'https://platform.openai.com' },
  deepseek: { label: 'DeepSeek 控制台', url: 'https://platform.deepseek.com' },
};

/** An engine's console, where it has one that is known. */
export function engineConsoleTarget(engine: string, baseURL = ''): EngineConsole | null {
  if (engine === 'runninghub') {
    const { international, mainland } = RUNNINGHUB_HOSTS;
    const isMainland = baseURL.includes(settings.runninghub.domains.mainland);
    return { label: 'RunningHub 控制台', url: isMainland ? mainland : international };
  }
  const target = CONSOLES[engine];
  return target?.url ? target : null;
}
