/** How a model is told which part to repair. */
type Way = 'mask' | 'marked' | 'beside';

/** What is asked of a model, in words that fit the pictures that go along. `aspect` is that of the answer. */
export function poleRepairPrompt(way: Way, aspect = '2:1'): string {
  const isFramed = aspect !== '2:1';
  const part = {
    mask: '只修复遮罩标出的、以每个视图中心为圆心的球冠区域；遮罩以外的像素和构图保持不变。',
    marked: '只修复红色圆形标出的、以每个视图中心为圆心的球冠区域；红色以外的像素和构图保持不变。',
    beside: '只修复图2中红色圆形标出的、以每个视图中心为圆心的球冠区域；其余像素和构图与图1保持一致。',
  }[way];
  return [
    `${way === 'beside' ? '图1' : '这张图'}是 360° 全景图的极点修复参考：两张 1:1 切平面视图左右并排，左半是全景图的顶部，右半是底部。${isFramed ? '视图之外的边缘是延伸出来的留白，保持不变。' : ''}`,
    part,
    '补全自然的天花、地面、梁线和连续的材质，去除球冠中心的放射状拉伸、黑色收缩点和重复纹理。',
    `保持视图边界、投影方向和左右顺序，不生成红色色块、遮罩、边框、文字或标记，输出 ${aspect} 图片。`,
  ].join('\n');
}
