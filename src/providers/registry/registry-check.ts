/*
 * Checks the table of models against its own rules and the engines' default models, and gathers
 * the findings as lines of text. Findings about single rows come first, then names repeated across
 * rows, then defaults. They go to the window, the console and the boot log together, and nothing
 * is thrown for them.
 */
import { logBoot } from '../../shell/boot-log';
import { ENGINE_IDS, isEngineId } from './engine-ids';
import { PROVIDERS } from './engines';
import { ASPECT_RATIOS, type ModelEntry, SIZE_TIERS } from './model-entry';
import { findModelEntry, realIdOf } from './model-names';
import { MODEL_REGISTRY } from './model-registry';

declare global {
  interface Window {
    /** What is wrong in the table of models; absent when nothing is. */
    __modelRegistryProblems?: string[];
  }
}

/** Tells whoever has changed the table of models what is wrong in it. The table is used all the same. */
export function validateModelRegistry(rows = MODEL_REGISTRY): void {
  const problems = [...rows.flatMap(problemsOf), ...repeatedNames(rows), ...unknownDefaults()];
  if (problems.length === 0) return;
  window.__modelRegistryProblems = problems;
  const text = `[model-registry] ${problems.join(' | ')}`;
  console.warn(text);
  logBoot(text);
}

function problemsOf(row: ModelEntry, place: number, rows: readonly ModelEntry[]): string[] {
  const { engine, id, alias, sizes, aspects } = row;
  // findIndex gives the first row with this engine and id, so the first of two equal rows passes
  // and the later one is reported.
  const isRepeated = rows.findIndex((other) => other.engine === engine && other.id === id) < place;
  const problems: Array<string | false> = [
    !(engine && id && alias) && `缺少 engine/id/alias: ${id}`,
    isRepeated && `${id}: 同一引擎内 id 重复`,
    sizes.length === 0 && `${id}: sizes 为空`,
    aspects.length === 0 && `${id}: aspects 为空`,
    !sizes.includes('auto') && `${id}: 缺少 auto 尺寸`,
    !aspects.includes('auto') && `${id}: 缺少 auto 比例`,
    ...sizes.map((size) => !SIZE_TIERS.includes(size) && `${id}: 未知尺寸 ${size}`),
    ...aspects.map((aspect) => !ASPECT_RATIOS.includes(aspect) && `${id}: 未知比例 ${aspect}`),
    engine !== 'any' && !isEngineId(engine) && `${id}: 未知引擎 ${engine}`,
  ];
  return problems.filter((problem) => problem !== false);
}

function repeatedNames(rows: readonly ModelEntry[]): string[] {
  const names = rows.flatMap(({ engine, alias, aliases = [] }) =>
    [alias, ...aliases].map((name) => `${engine}|${name}`),
  );
  // A name used three times is reported once, thanks to the Set. The engine is part of the name,
  // so two engines may share an alias.
  return [...new Set(names.filter((name, place) => names.indexOf(name) < place))].map((name) => `${name}: 别名重复`);
}

function unknownDefaults(): string[] {
  return ENGINE_IDS.flatMap((engine) => {
    const { model } = PROVIDERS[engine];
    // The default is turned into a real id before the lookup, so it may be written as a display
    // name. Engines without a default are passed over.
    return model && !findModelEntry(engine, realIdOf(model, engine)) ? [`${engine}: 默认模型未登记 ${model}`] : [];
  });
}
