import type { PanoramaWorkflow } from '../../../contract/image-services';
import { isRecord, parseJSON } from '../../../contract/plain';
import settings from '../../../contract/service-settings.json';
import { loadConfigs } from '../../../providers/engine-configs';
import { normalizeRunningHubBaseURL, RUNNINGHUB_HOSTS } from '../../../providers/settings/runninghub-address';
import { remember, remembered } from '../../../shell/remember';

const KEY = 'vd_panorama_runninghub_v1';

const FIELDS = [
  'appId',
  'baseURL',
  'imageNodeId',
  'imageFieldName',
  'maskNodeId',
  'maskFieldName',
  'promptNodeId',
  'promptFieldName',
] as const;
export type WorkflowField = (typeof FIELDS)[number];

/** Where the user's own workflow at RunningHub takes a panorama, and what belongs to it. */
export type RunningHubPanoramaWorkflow = Record<WorkflowField, string> & PanoramaWorkflow;

/** As it is stored; what is missing, or must not be empty, is what it usually is. */
export function readPanoramaRunningHubConfig(): RunningHubPanoramaWorkflow {
  const stored = parseJSON(remembered(KEY));
  const usual: RunningHubPanoramaWorkflow = {
    appId: settings.runninghub.panoramaApp,
    // The key belongs to an account there.
    baseURL: normalizeRunningHubBaseURL(loadConfigs().runninghub?.baseURL || RUNNINGHUB_HOSTS.mainland),
    imageNodeId: '325',
    imageFieldName: 'image',
    maskNodeId: '',
    maskFieldName: 'image',
    promptNodeId: '',
    promptFieldName: 'text',
  };
  const entered = FIELDS.flatMap((field) => {
    const value = isRecord(stored) ? stored[field] : undefined;
    return typeof value === 'string' && value.trim() ? [[field, value]] : [];
  });
  return { ...usual, ...Object.fromEntries(entered) };
}

export function storePanoramaRunningHubConfig(workflow: RunningHubPanoramaWorkflow): void {
  remember(KEY, JSON.stringify(workflow));
}
