import type { TemplateResult } from 'lit-html';
import { labelledChoice, lockedBy, type Option } from '../../canvas/editing/controls/choice';
import { isRegisteredModel, vendorMeta } from '../../providers/registry/capabilities';
import { modelAvailability } from '../../providers/registry/catalogue';
import { aliasOf, findModelEntry } from '../../providers/registry/model-names';

interface Picker {
  engineId: string;
  /** Real ids, in the order in which they are offered. */
  models: readonly string[];
  /** The first of them where it is empty. */
  current: string;
  /** Another node decides; this says so. */
  isOff?: string | false;
  onSelect(model: string): void;
}

/** The models of an engine, grouped by who makes them. One that nobody here knows is marked. */
export function modelPicker({ engineId, models, current, isOff, onSelect }: Picker): TemplateResult {
  const model = current || models[0] || '';
  const shown = model ? nameOf(engineId, model) : '选择模型 ⚠';
  return labelledChoice({
    name: '模型',
    tip: `模型：${shown}`,
    ...lockedBy(isOff),
    options: models.map((id) => ({ ...optionOf(engineId, id), ...missingNote(engineId, id) })),
    value: model,
    shown,
    choose: onSelect,
  });
}

/** Marked is what would be chosen in vain: nearly every service lists all that it draws with. */
function missingNote(engineId: string, id: string): Pick<Option, 'note'> {
  return modelAvailability(engineId, id).status === 'missing' ? { note: '不在模型目录中' } : {};
}

/** By engine and model. */
const known = new Map<string, Option>();

function optionOf(engineId: string, id: string): Option {
  const key = `${engineId} ${id}`;
  const option = known.get(key) ?? newOption(engineId, id);
  known.set(key, option);
  return option;
}

function newOption(engineId: string, value: string): Option {
  const { label: group, logo } = vendorMeta(engineId, value);
  const { latencySec, note = '' } = findModelEntry(engineId, value) ?? {};
  const latency = latencySec ? `约 ${latencySec} 秒` : undefined;
  return {
    value,
    label: nameOf(engineId, value),
    group,
    logo,
    note: isRegisteredModel(engineId, value) ? latency : '未登记',
    tip: note.replace(/^✔ /, ''),
  };
}

function nameOf(engineId: string, model: string): string {
  return isRegisteredModel(engineId, model) ? aliasOf(model) : `${aliasOf(model)} ⚠`;
}
