import type { ImageServiceRequests } from '../../../../contract/image-services';
import { NoAnswer } from '../../../../shell/main/network/no-answer';
import type { OrderedJob } from '../../answer-store';
import { jsonContent } from '../../request-content';
import { findAddresses } from '../find-addresses';
import { beginJob, type Job, type Reporting, resumeJob } from '../jobs';
import { poll } from '../poll';
import { fetchResult } from '../service-pictures';
import { firstText, type ServiceRecord } from '../service-record';
import { submit, taken } from '../submit';
import {
  type Ask,
  fileNameIn,
  type JobDialect,
  requestsOf,
  requireKey,
  resultsOf,
  taskIdIn,
  uploadToRunningHub,
  workflowFailure,
} from './request';

type Repair = ImageServiceRequests['runninghub:panorama-repair'];

const DIALECT: JobDialect = {
  refusal: (status) => `RunningHub 拒绝了工作流调用（HTTP ${status}）。AI App 需要企业级共享 API Key。`,
  most: 220,
};
const LIMIT = 120_000;

/** Has a panorama repaired by the user's own workflow. Whoever asks this service is answered results only. */
export async function repairWithRunningHub(request: Repair['payload'], work: Reporting): Promise<Repair['answer']> {
  requireKey(request.apiKey);
  if (!request.appId) throw new Error('请填写 RunningHub 全景修复工作流 / AI App ID');
  if (!request.imageDataURL) throw new Error('缺少全景原图');
  if (!request.imageNodeId) throw new Error('请填写工作流中的全景图片节点 ID');
  const ask = requestsOf(request, DIALECT);
  const job = beginJob(work);
  const taskId = await order(request, job, ask);
  await work.ordered?.(taskId);
  return { ok: true, ...(await taken(follow(taskId, job, ask))) };
}

/** Waits for a workflow that was ordered before the application ended; answers its picture, or the address of it. */
export async function followWorkflow(ordered: OrderedJob, signal: AbortSignal): Promise<string> {
  const { dataURL } = await follow(ordered.taskId, resumeJob(signal), requestsOf(ordered, DIALECT));
  return dataURL;
}

/** Answers the id of the task that the service has taken on. */
async function order(request: Repair['payload'], { signal, tell }: Job, ask: Ask): Promise<string> {
  const { appId = '', instanceType = '', usePersonalQueue = false } = request;
  const nodeInfoList = await uploadInputs(request, ask, { signal, tell });

  tell('submit', '提交 RunningHub 工作流');
  const content = jsonContent({
    nodeInfoList,
    instanceType: instanceType || 'default',
    usePersonalQueue: String(usePersonalQueue),
  });
  const path = `/openapi/v2/run/ai-app/${encodeURIComponent(appId)}`;
  signal.throwIfAborted();
  // From here on it may be paid for: a cancel waits until the task has a name by which it can be had.
  return submit((timed) => ask(path, { content, limit: LIMIT, ...timed }).then(taskIdIn));
}

async function follow(taskId: string, job: Job, ask: Ask) {
  const { signal, tell } = job;
  tell('running', '工作流运行中', { taskId });
  const query = jsonContent({ taskId });
  const read = () => ask('/openapi/v2/query', { content: query, limit: 60_000, signal });
  const url = await poll({ every: 2500, limit: 15 * 60_000, signal }, read, (task) => {
    const state = firstText(task, 'status').toUpperCase();
    tell('running', state || '运行中', { taskId });
    return resultIn(task, state);
  });
  if (!url) throw new NoAnswer('time-out', 'RunningHub 全景修复超过 15 分钟，请稍后在 RunningHub 任务列表查看');

  tell('download', '下载修复结果', { taskId });
  const words = { refused: '下载修复结果失败', noPicture: 'RunningHub 返回的结果不是图片' };
  return { dataURL: await fetchResult(url, job, words), taskId };
}

/** Brings the pictures there; answers what goes into which node of the workflow. */
async function uploadInputs(request: Repair['payload'], ask: Ask, { signal, tell }: Pick<Job, 'signal' | 'tell'>) {
  const { imageDataURL = '', maskDataURL, prompt, imageNodeId, maskNodeId, promptNodeId } = request;
  const send = async (dataURL: string, stem: string) => {
    const name = fileNameIn(await uploadToRunningHub(ask, dataURL, stem, { signal, unfit: stem }));
    if (!name) throw new Error(`${stem}上传成功但没有返回文件名`);
    return name;
  };
  tell('upload', '上传全景原图');
  const inputs = [input(imageNodeId, request.imageFieldName || 'image', await send(imageDataURL, 'panorama'))];
  if (maskDataURL && maskNodeId) {
    tell('upload', '上传修复遮罩');
    inputs.push(input(maskNodeId, request.maskFieldName || 'image', await send(maskDataURL, 'panorama-mask')));
  }
  if (prompt && promptNodeId) inputs.push(input(promptNodeId, request.promptFieldName || 'text', prompt));
  return inputs;
}

function input(nodeId: string | undefined, fieldName: string, fieldValue: string) {
  return { nodeId, fieldName, fieldValue, description: fieldName };
}

/** Where the result lies, or the result itself; nothing for a workflow that still runs. */
function resultIn(task: ServiceRecord, state: string): string | undefined {
  const failure = workflowFailure(task);
  if (failure) throw new Error(failure.slice(0, 240));
  if (state !== 'SUCCESS') return undefined;
  const [url] = findAddresses(resultsOf(task), { first: ['url', 'imageUrl'], pictures: true });
  if (!url) throw new Error('RunningHub 工作流完成，但没有返回图片');
  return url;
}
