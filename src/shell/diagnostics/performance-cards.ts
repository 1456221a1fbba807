/*
 * Turns canvas statistics and a diagnostics report into the label, value and note of the
 * performance page's cards. One small function per card picks the texts, and performanceCards puts
 * the labels in front. The functions keep no state, and each has an answer for a missing source,
 * so the page can pass on null as it is.
 */
import type { DiagnosticsReport } from '../../contract/diagnostics';
import type { RuntimeStats } from '../runtime-stats';
import { isSoftwareRendered } from './report-text';

/** One figure of the performance page. */
interface PerformanceCard {
  label: string;
  value: string;
  note: string;
}

/**
 * Same labels in the same order as performanceCards returns, so that the cards keep their places
 * when the figures arrive.
 */
export const WAITING_CARDS: PerformanceCard[] = [
  { label: '画布规模', value: '读取中…', note: '当前项目运行状态' },
  { label: '渲染方式', value: '读取中…', note: '自动选择' },
  { label: '脚本内存', value: '读取中…', note: '当前渲染进程' },
  { label: '图片缓存', value: '读取中…', note: '原图与缩略图分级' },
];

/** The page's four cards; without a canvas there are no statistics, and without an answer no report. */
export function performanceCards(stats: RuntimeStats | null, report: DiagnosticsReport | null): PerformanceCard[] {
  return [
    { label: '画布规模', ...canvasSize(stats) },
    { label: '渲染方式', ...rendering(report) },
    { label: '脚本内存', ...scriptMemory(stats) },
    { label: '图片缓存', ...imageCache(stats) },
  ];
}

type Figure = Omit<PerformanceCard, 'label'>;

function canvasSize(stats: RuntimeStats | null): Figure {
  if (!stats) return { value: '未打开项目', note: '打开工程后显示画布数据' };
  const { nodes, edges, zoom, viewport } = stats;
  const size = viewport ? `${viewport.w}×${viewport.h}` : '—';
  return { value: `${nodes} 节点，${edges} 连线`, note: `缩放 ${zoom}%，视口 ${size}` };
}

/**
 * A missing report reads as hardware, since only an explicit safe render mode counts as software.
 */
function rendering(report: DiagnosticsReport | null): Figure {
  return isSoftwareRendered(report)
    ? { value: '软件渲染', note: '已进入兼容模式，可在日志中排查' }
    : { value: '硬件加速', note: '默认使用 GPU 加速' };
}

function scriptMemory(stats: RuntimeStats | null): Figure {
  if (!stats) return { value: '—', note: '等待画布' };
  if (!stats.memory) return { value: '浏览器未开放', note: '不影响画布使用' };
  const { usedMB, limitMB } = stats.memory;
  // The lower bound of 1 keeps a limit of zero from dividing by zero. With 205 of 4096 MB the
  // share is 5.004…, shown as 5.
  const share = Math.round((usedMB / Math.max(1, limitMB)) * 100);
  return { value: `${usedMB} / ${limitMB} MB`, note: `已用约 ${share}%` };
}

function imageCache(stats: RuntimeStats | null): Figure {
  // Covers both a missing canvas and a canvas that reports no images.
  if (!stats?.images) return { value: '暂无缓存', note: '打开或生成图片后显示' };
  const { fullCount, fullMB, thumbCount, thumbMB, worker } = stats.images;
  const decoding = worker ? '，后台解码' : '';
  return { value: `${fullMB + thumbMB} MB`, note: `原图 ${fullCount}，缩略图 ${thumbCount}${decoding}` };
}
