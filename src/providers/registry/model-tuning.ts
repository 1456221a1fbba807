/** What a reference picture gives: only its mood, or its materials too. */
export type ReferenceMode = 'atmosphere' | 'material';

/** In which way a model likes to be asked. */
export type PromptFlavor = 'keyword' | 'natural' | 'structured' | 'concise';

/** How a model takes references and prompts. */
interface ModelProfile {
  defaultReferenceMode: ReferenceMode;
  supportedReferenceModes: readonly ReferenceMode[];
  /** How much of a reference's look is asked for, from 0 to 1. */
  referenceStrength: Readonly<Record<ReferenceMode, number>>;
  /** How firmly the room itself has to be held. */
  structureGuard: 'standard' | 'strong';
  promptFlavor: PromptFlavor;
  role: 'general' | 'appearance-sensitive' | 'structure-conservative' | 'text-accurate';
  notes: string;
}

export const DEFAULT_PROFILE: Readonly<ModelProfile> = Object.freeze({
  defaultReferenceMode: 'material',
  supportedReferenceModes: Object.freeze(['atmosphere', 'material'] as const),
  referenceStrength: Object.freeze({ atmosphere: 0.32, material: 0.62 }),
  structureGuard: 'standard',
  promptFlavor: 'structured',
  role: 'general',
  notes: '',
});

const SEEDREAM_PRO = profile(0.4, 0.78, {
  promptFlavor: 'keyword',
  role: 'structure-conservative',
  notes: '结构通常稳定，但容易忽略参考材质，因此提高迁移强度。',
});

/** The models that have been tried out. */
export const MODEL_PROFILES = {
  'nano-banana-2': profile(0.24, 0.42, {
    structureGuard: 'strong',
    promptFlavor: 'natural',
    role: 'appearance-sensitive',
    notes: '对参考图反应强；压低颜色迁移和建筑发挥，避免新增吊顶、墙面造型和地面拼花。',
  }),
  'nano-banana-pro': profile(0.26, 0.46, {
    structureGuard: 'strong',
    promptFlavor: 'natural',
    role: 'appearance-sensitive',
    notes: '外观表现力强，物理结构需要更严格锁定。',
  }),
  'seedream-v5-pro': SEEDREAM_PRO,
  'doubao-seedream-5-0-pro-250930': SEEDREAM_PRO,
  'gemini-3-pro-image': profile(0.28, 0.48, {
    structureGuard: 'strong',
    promptFlavor: 'natural',
    role: 'appearance-sensitive',
    notes: '外观联想自由；优先锁定吊顶、灯槽和固定构造。',
  }),
  'gpt-image-2': profile(0.3, 0.55, {
    structureGuard: 'strong',
    role: 'text-accurate',
    notes: '文字和标注最准（尺寸、材质说明、标识）；会自行加细节，必须锁定吊顶、灯槽、灯具和固定构造。',
  }),
  'gpt-image-1': profile(0.28, 0.5, {
    structureGuard: 'strong',
    notes: 'OpenAI 上一代图像模型，文字弱于 gpt-image-2；同样需要明确禁止新增物体。',
  }),
} satisfies Record<string, ModelProfile>;

type ProfiledModel = keyof typeof MODEL_PROFILES;

/** Families of models, for the ids that have no profile of their own. The first that fits counts. */
const FAMILIES: ReadonlyArray<[family: RegExp, model: ProfiledModel]> = [
  [/gpt-image-2/, 'gpt-image-2'],
  [/gpt-image/, 'gpt-image-1'],
  [/banana.*pro|pro.*banana/, 'nano-banana-pro'],
  [/banana/, 'nano-banana-2'],
  [/(seedream|doubao).*5-0|5-0.*(seedream|doubao)/, 'doubao-seedream-5-0-pro-250930'],
  [/seedream|doubao/, 'seedream-v5-pro'],
];

const FLAVORS: ReadonlyArray<[model: RegExp, flavor: PromptFlavor]> = [
  [/doubao|seedream/, 'keyword'],
  [/gpt-image/, 'structured'],
  [/nano-banana|gemini/, 'natural'],
  [/flux|stable-diffusion|sdxl/, 'concise'],
];

export function normalizeMode(mode?: string): ReferenceMode {
  return mode === 'atmosphere' ? 'atmosphere' : 'material';
}

/** A model's profile, which is the asker's own. The engine makes no difference yet. */
export function profileFor(_engine: string, model = ''): ModelProfile {
  const id = model.toLowerCase();
  const found = Object.hasOwn(MODEL_PROFILES, id)
    ? (id as ProfiledModel)
    : FAMILIES.find(([family]) => family.test(id))?.[1];
  const known = found ? MODEL_PROFILES[found] : DEFAULT_PROFILE;
  return {
    ...known,
    supportedReferenceModes: [...known.supportedReferenceModes],
    referenceStrength: { ...known.referenceStrength },
  };
}

/** How much of a reference's look a model is asked to take over. */
export function referenceStrength(engine: string, model?: string, mode?: string): number {
  return profileFor(engine, model).referenceStrength[normalizeMode(mode)];
}

/** In which way a model is asked. */
export function promptFlavorFor(engine: string, model = ''): PromptFlavor {
  const flavor = FLAVORS.find(([family]) => family.test(model.toLowerCase()))?.[1];
  return flavor ?? profileFor(engine, model).promptFlavor;
}

function profile(atmosphere: number, material: number, special: Partial<ModelProfile>): ModelProfile {
  return { ...DEFAULT_PROFILE, referenceStrength: { atmosphere, material }, ...special };
}
