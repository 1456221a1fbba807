/** Put behind a prompt that cannot say beside the picture itself what the product is for. `which` says which picture it is. */
export function productDirective(which: string): string {
  return `。另附一张目标商品参考图（本请求里${which}）：只取其中商品的形状、结构、比例、材质、颜色和可辨识细节（腿脚、拉扣、缝线、扶手弧度、灯罩造型），按文字给出的位置、数量和尺度重建为场景中的真实家具，与场景家具处于同一地平线和透视并带自然的接触阴影，不得做成贴图或画中画，不得沿用商品图的白底和构图，也不得在文字之外增加同类家具。`;
}

/** Says behind a prompt what the picture of a product is for, where a plan stays one. `which` says which picture it is. */
export function planProductDirective(which: string): string {
  return `。另附一张目标商品参考图（本请求里${which}）：只取其中商品的外形、长宽比例和颜色，按文字给出的位置、数量和尺度画成平面图里的俯视图例，线条与图中其它家具一致，不得画成透视效果，也不得在文字之外增加同类家具。`;
}

export const STRUCTURE_OF_CONCEPT =
  '图1：空间参考。只参考它的户型布局、房间位置与比例关系，允许重新组织墙体开口、层高与家具布置，不必逐一对齐。';
export const STRUCTURE_BESIDE_STYLE = '图1：结构参考。严格保持它的墙体、门窗、家具布局与相机角度。';
export const PLAN_BESIDE_STYLE = '图1：结构参考。严格保持它的墙体、门窗与家具布局。';
export const PLAN_BESIDE_MARKS = '图1：平面原图。除文字另有要求外，没有标记的部分，户型与家具布局和它逐项一致。';
export const STRUCTURE_BESIDE_MARKS =
  '图1：当前机位的原图。除文字另有要求外，没有标记的部分与它逐项一致，相机角度不变。';
export const EXTERIOR =
  '这张图只作为窗外外景参考。严格按参考图替换窗洞外部可见的景物、天气、天空和远景，不得改变室内结构、家具、材质、室内灯光或相机角度。';
export const PRODUCT =
  '这一张是目标商品参考：只取其中商品的形状、结构、比例、材质、颜色和可辨识细节。把它重建为场景中的真实家具，不得做成贴图或画中画，不得带入商品图的白底和构图。按文字给出的位置、数量和尺度放置，与场景处于同一地平线和透视，并带自然的接触阴影。';
export const PLAN_PRODUCT =
  '这一张是目标商品参考：只取其中商品的外形、长宽比例和颜色，画成平面图里的俯视图例，线条与图中其它家具一致，不得画成透视效果，也不得带入商品图的白底和构图。';
export const MATERIAL =
  '最后一张图片只作为材质、色彩和表面质感参考，不得沿用它的构图、家具位置或相机角度。图中每个带标签的材质只作用于对应的类别，不得扩散到未列出的吊顶、墙面、地面、柜体和家具。';

export function region(number: string): string {
  return `${number}是在原图上标出的待修改区域，红色半透明区域就是唯一允许改变的范围。未标红区域必须保持原图像素、构图、透视、家具位置和光影不变。`;
}

export function style(number: string): string {
  return `${number}：风格参考。只继承它的材质、色彩、灯光、色温和软装气质，不要复制它的构图。`;
}

export function mood(number: string): string {
  return `${number}：氛围参考。只继承它的光影、色温、曝光和氛围，不要取用它的材质，也不要复制它的构图。`;
}

export function marks(number: string): string {
  return `${number}：图1的标记参考。红色笔迹、方框和箭头只说明哪里需要修改，不得画进结果，也不要把它当作风格参考。`;
}

export function resultOfTheSameGroup(number: string): string {
  return `${number}：同组已确认结果，只用于统一材质、色彩、光影和软装气质，不得复制它的空间结构或相机角度。`;
}

/** What a base image for graphic design is about. */
export function subject(number: string): string {
  return `${number}：画面主体，必须完整出现在画面中。保持它的外观、结构、材质、颜色和识别特征，构图与背景按文字要求重新设计。`;
}

/** `place` counts from 1. */
export function planOfAnotherFloor(place: number): string {
  return `图组中的其他楼层平面参考 ${place}：只用于核对楼梯、电梯、设备井、外墙轮廓和上下层墙体关系，不得把它作为本次输出楼层，也不得复制它的户型。`;
}
