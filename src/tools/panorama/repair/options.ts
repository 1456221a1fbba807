import type { ImageServiceRequests } from '../../../contract/image-services';
import { hasKey } from '../../../generation/controls/ask-for-key';
import { currentRecipe } from '../../../generation/recipes/current-recipe';
import { engineOf } from '../../../providers/registry/engines';
import { joined } from '../../../shell/texts';
import { inpaintModelOptions } from '../../masked-edit/edit-engines';
import { readPanoramaRunningHubConfig } from './workflow';

/** Who can repair the poles of a panorama. */
export interface PanoramaRepairOption {
  /** An engine, or one of the ways that are there for panoramas only. */
  engineId: string;
  model: string;
  label: string;
}

type LocalLamaStatus = ImageServiceRequests['local-lama:status']['answer'];

export const ERASE = 'image-erase-completion';

/** After the one of the recipe, these engines come first. */
const FIRST = ['dazevi', 'volc', 'custom'];

/** All that can repair poles now, those that are made for it first. */
export function panoramaRepairOptions(local: LocalLamaStatus | null): PanoramaRepairOption[] {
  const own: (PanoramaRepairOption | false)[] = [
    !!local?.ok && {
      engineId: 'local-lama',
      model: 'spherical-lama-refine',
      label:
        local.mode === 'refine'
          ? '本地 LaMa 精修 · 同本地软件链路（不上传）'
          : '本地 LaMa 快速 · 球面极点修复（不上传）',
    },
    hasKey('bailian') && { engineId: 'bailian', model: ERASE, label: '阿里云百炼 · 图像擦除补全' },
    hasKey('bailian') && { engineId: 'bailian', model: 'wanx2.1-imageedit', label: '阿里云百炼 · 万相 2.1 局部重绘' },
    hasKey('replicate') && {
      engineId: 'replicate-lama',
      model: engineOf('replicate')?.model ?? '',
      label: 'Replicate LaMa · 全景极点专用',
    },
    hasKey('runninghub') && workflowOption(),
  ];
  const order = [currentRecipe()?.engineId ?? '', ...FIRST];
  const rank = (engineId: string) => (order.includes(engineId) ? order.indexOf(engineId) : order.length);
  const engines = inpaintModelOptions()
    .toSorted((one, other) => rank(one.engineId) - rank(other.engineId))
    .map(({ engineId, model, engineLabel, alias }) => ({ engineId, model, label: joined(engineLabel, alias) }));
  return [...own.filter((option) => option !== false), ...engines];
}

/** The user's own workflow, as it is set up now. */
export function workflowOption(): PanoramaRepairOption {
  const { appId } = readPanoramaRunningHubConfig();
  const label = joined('RunningHub 全景工作流', appId || '未配置');
  return { engineId: 'runninghub-workflow', model: 'panorama-repair', label };
}
