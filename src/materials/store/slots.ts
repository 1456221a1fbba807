/** The surfaces of a room that can have a material of their own, in the order of rows, prompts and sheets. */
export const MATERIAL_SLOTS = [
  { key: 'floor', label: '地面' },
  { key: 'rug', label: '地毯' },
  { key: 'wall', label: '墙面' },
  { key: 'skirting', label: '踢脚线' },
  { key: 'cabinet', label: '柜体' },
  { key: 'ceiling', label: '吊顶' },
  { key: 'door', label: '房门' },
  { key: 'glass', label: '玻璃' },
  { key: 'sofa', label: '沙发' },
  { key: 'cushion', label: '靠枕' },
  { key: 'curtain', label: '窗帘' },
  { key: 'lighting', label: '灯具' },
  // The user says which surface it is.
  { key: 'custom', label: '可自定义' },
] as const;

export type SlotKey = (typeof MATERIAL_SLOTS)[number]['key'];

export const FIRST_SLOT: SlotKey = 'floor';

/** What is offered for each surface, and what recognised names are matched with. */
const MATERIAL_CATEGORY_LIBRARY: Readonly<Record<SlotKey, readonly string[]>> = {
  floor: ['浅色木地板', '深色木地板', '人字拼木地板', '浅灰微水泥', '水磨石', '大理石', '哑光瓷砖', '灰色地毯'],
  rug: ['浅灰短绒地毯', '米白羊毛地毯', '灰色编织地毯', '深色长绒地毯', '几何图案地毯'],
  wall: ['白色乳胶漆', '米白微水泥', '浅灰艺术漆', '胡桃木饰面', '木格栅', '石材墙面', '布艺软包', '素色壁纸'],
  skirting: ['白色踢脚线', '浅木色踢脚线', '深木色踢脚线', '金属踢脚线', '黑色极窄踢脚线', '石材踢脚线'],
  cabinet: ['白色哑光烤漆', '米白烤漆', '浅木纹柜门', '深木纹柜门', '胡桃木饰面', '灰色烤漆', '玻璃柜门', '金属柜体'],
  ceiling: ['白色乳胶漆', '石膏板吊顶', '木饰面吊顶', '矿棉板吊顶', '铝扣板吊顶'],
  door: ['白色木门', '胡桃木门', '木饰面门', '玻璃门', '金属门', '隐形门'],
  glass: ['清玻', '超白玻', '磨砂玻璃', '灰玻', '茶玻', '长虹玻璃'],
  sofa: ['浅灰布艺沙发', '米白布艺沙发', '深灰布艺沙发', '棕色皮沙发', '黑色皮沙发', '天鹅绒沙发'],
  cushion: ['米白布艺靠枕', '棕色皮质靠枕', '灰色绒面靠枕', '深色条纹靠枕', '亮色装饰靠枕'],
  curtain: ['白色纱帘', '米色纱帘', '灰色布帘', '蓝白竖百叶帘', '木百叶帘'],
  lighting: ['暖色灯带', '3000K射灯', '4000K射灯', '黑色轨道灯', '金属吊灯', '线性灯'],
  custom: [],
};

export function isSlotKey(value: unknown): value is SlotKey {
  return MATERIAL_SLOTS.some(({ key }) => key === value);
}

export function materialCategoryOptions(slot: SlotKey): readonly string[] {
  return MATERIAL_CATEGORY_LIBRARY[slot];
}
