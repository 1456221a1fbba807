/*
 * Builds the content of one chat message: the instructions with the permitted keys, then each
 * picture after a caption with its number, counted from 1, to which the "image" of an answer
 * refers.
 */
import type { ChatPart } from '../../providers/requests/chat';
import { MATERIAL_SLOTS } from '../store/slots';

const EXAMPLE =
  '{"key":"floor","name":"浅灰微水泥","color":"#b9b4ad","confidence":0.85,"image":1,"box":[0.1,0.65,0.6,0.95]}';

/** Asks what the surfaces in these pictures are made of. */
export function materialQuestion(pictures: readonly string[]): ChatPart[] {
  // "custom" is left out here, as foundMaterials does not accept it as a key either.
  const keys = MATERIAL_SLOTS.filter(({ key }) => key !== 'custom').map(({ key, label }) => `${key}=${label}`);
  const text = [
    '你是室内设计材质分析助手。分析提供的空间效果图，提取清晰可见的材质表面。',
    '只返回 JSON 数组，不要 Markdown，不要解释。每项格式：',
    EXAMPLE,
    `key 只能使用：${keys.join('、')}。`,
    '每个 key 最多出现一次，不要重复输出同一材质。',
    'name 用简短中文材质名，color 用最接近的 #RRGGBB 色值，confidence 为 0~1。',
    'image 是空间参考图的序号（从 1 开始）；box 是该材质最清晰的一小块区域，使用归一化坐标 [x1,y1,x2,y2]，不要框整张图。',
    '看不清、无法确定区域或不确定的表面不要输出，禁止编造。多张图按顺序共同分析。',
  ].join('\n');
  return [
    { type: 'text', text },
    ...pictures.flatMap((url, place): ChatPart[] => [
      { type: 'text', text: `空间参考图 ${place + 1}` },
      { type: 'image_url', image_url: { url } },
    ]),
  ];
}
