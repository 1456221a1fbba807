import './plan-panel.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { slider, textField } from '../../canvas/editing/controls/fields';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { MAX_PLAN_FLOORS } from '../../canvas/stage/constants';
import type { PanelContent } from '../../canvas/stage/node-looks';
import { camerasAt, markedCameras, styleInput } from '../cameras';
import { changeParams, settleParams } from '../controls/edits';
import { engineChoices, engineRows } from '../controls/engine-choices';
import { type Camera, cameraStrip, inlineInputFrameHTML } from '../controls/input-frames';
import { leaveButton } from '../controls/leave-button';
import { sharedParams, sharedParamsNote } from '../controls/shared-params';
import { viewButtons } from '../controls/view-buttons';
import type { GeneratorNode } from '../generator/generator-node';
import { PLAN_ANGLE_RANGE, PLAN_WALL_RANGE, planCameraAngle, planWallHeight } from '../prompts/plan-prompt';
import {
  normalizePlanProjection,
  PLAN_PROJECTIONS,
  planColorPresetFor,
  planProjectionFor,
  planStyleFor,
  planStylePresetsFor,
} from '../recipes/plan-presets';
import { planLook } from './plan-look';

/** The panel of a generator that draws floor plans. */
export function renderPlanNodePanel(node: GeneratorNode): Omit<PanelContent, 'status' | 'foot'> {
  const { vdParams: params } = node;
  const projection = normalizePlanProjection(params.planProjection);
  const planStyleId = planStyleFor(params).id;
  const planPaletteId = planColorPresetFor(params).id;
  const { planFollowProject = true } = params;
  settleParams(node, { planProjection: projection, planStyleId, planPaletteId, planFollowProject });
  const { nodes: floors, markBySource } = camerasAt(node, 'structure', MAX_PLAN_FLOORS);
  const reference = styleInput(node);
  const isUnused = !!reference && markedCameras(node, MAX_PLAN_FLOORS).areAll;
  const style = isUnused ? undefined : reference;
  const look = style ? '参考图配色接管' : planFollowProject ? '跟随项目风格' : planStyleFor(params).name;
  const isFlat = projection !== 'perspective';
  const { otherMode: isOff } = sharedParams(node);
  return {
    title: '平面表现',
    detail: `${planProjectionFor(projection).name} · ${look}`,
    icon: 'grid',
    actions: leaveButton(),
    body: html`
      ${sharedParamsNote(node)}
      ${inputs(
        node,
        floors.map((source) => ({ source, isFixed: markBySource.has(source.vdId) })),
        reference,
        isUnused ? '风格参考 · 未用' : reference ? '风格参考' : '风格参考可选',
      )}
      ${viewButtons({
        name: '平面表现模式',
        views: PLAN_PROJECTIONS,
        value: projection,
        isOff,
        choose: (id) => chooseProjection(node, id),
      })}
      ${planLook(node, style)}
      ${engineRows(engineChoices({ node, withRef: floors.length > 0 || !!reference }))}
      <div class="choices">
        ${slider({
          name: '墙体高度',
          value: planWallHeight(params),
          range: { ...PLAN_WALL_RANGE, step: 100 },
          shown: `${planWallHeight(params)} mm`,
          isOff,
          move: (height) => changeParams(node, { planWallHeight: height }),
        })}
        ${slider({
          name: '鸟瞰俯角',
          value: planCameraAngle(params),
          range: PLAN_ANGLE_RANGE,
          shown: `${planCameraAngle(params)}°`,
          isOff: isOff || (isFlat && '只用于轻透视鸟瞰'),
          move: (angle) => changeParams(node, { planCameraAngle: angle }),
        })}
      </div>
      ${textField({
        name: '补充要求',
        value: params.planConstraint ?? '',
        isOff,
        placeholder: '例如：保持所有家具位置，只替换地面和墙面材质',
        write: (text) => changeParams(node, { planConstraint: text }),
      })}
      ${isFlat ? nothing : html`<p class="caution">实验模式：透视会引入空间推测，生成后必须复核墙体、门窗和家具位置。</p>`}
    `,
    hint: '结构保持',
  };
}

function inputs(
  node: GeneratorNode,
  floors: readonly Camera[],
  style: CanvasNode | undefined,
  label: string,
): TemplateResult {
  const count = floors.length ? `已连接 ${floors.length} 层` : `拖入 1～${MAX_PLAN_FLOORS} 张平面图`;
  return html`
    <div class="references">
      ${cameraStrip(node, {
        cameras: floors.map((floor, place) => ({ ...floor, badge: `${place + 1}F` })),
        caption: `楼层平面 · ${count}`,
        invitation: '拖入平面图',
        tip: '把画布上的平面图拖到这里，或点击上传',
        addTip: '添加楼层平面',
        most: MAX_PLAN_FLOORS,
      })}
      ${inlineInputFrameHTML(node, { port: 'style', label, source: style })}
    </div>
  `;
}

/** Each projection begins with a style of its own, and with walls that can be seen in it. */
function chooseProjection(node: GeneratorNode, id: string): void {
  const planProjection = normalizePlanProjection(id);
  const height = node.vdParams.planWallHeight;
  const isTooLow = planProjection !== 'color' && !(Number(height) >= PLAN_WALL_RANGE.least);
  const planWall = isTooLow ? undefined : height;
  const planStyleId = planStylePresetsFor(planProjection)[0].id;
  changeParams(node, {
    planProjection,
    planStyleId,
    planWallHeight: planWallHeight({ planProjection, planWallHeight: planWall }),
  });
}
