import './input-frames.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { until } from 'lit-html/directives/until.js';
import { chooseCanvasImageForPort } from '../../canvas/editing/panels/image-picker';
import { select } from '../../canvas/editing/selection/selection';
import { standInFor } from '../../canvas/graph/absent-ends';
import { pictureName } from '../../canvas/kinds/image/image-node';
import { choosePictures } from '../../canvas/kinds/image/import/choosing';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { incomingFile } from '../../canvas/stage/media/new-pictures';
import { turnedMediaThumbDataURL } from '../../canvas/stage/media/previews';
import { nodeById } from '../../canvas/stage/node-list';
import { guarded } from '../../shell/guarded';
import { icon } from '../../shell/icons';
import { joined } from '../../shell/texts';
import {
  cameraName,
  GENERATOR_TAKES,
  type PicturePort,
  type PictureZone,
  removeGeneratorInputConnection,
  unusedCameras,
} from './feeding';

/** The longer side of a preview, in pixels. */
const EDGE = 512;

const DROP_TIP = '把画布上的图片节点拖到这里，或点击上传';

interface Frame {
  port: PicturePort;
  label: string;
  source: CanvasNode | undefined;
  /** It comes by way of another node, which alone can let go of it. */
  isFixed?: boolean;
  /** What else stands over the picture. */
  overlay?: TemplateResult | typeof nothing;
}

/** An input that takes one picture: from the canvas, or as a file. */
export function inlineInputFrameHTML(
  generator: CanvasNode,
  { port, label, source, isFixed, overlay = nothing }: Frame,
): TemplateResult {
  return html`
    <div class="picture-input">
      <span class="control-name">
        ${label}
        ${
          source
            ? nothing
            : html`
                <button
                  type="button"
                  title="从当前画布选择图片"
                  aria-label="从画布选图"
                  data-input-picker=${port}
                  @click=${() => chooseCanvasImageForPort(generator, port)}
                >${icon('image', 12)}</button>
              `
        }
      </span>
      <div class="picture-frame" data-input-port=${port} data-picture-zone=${port}>
        <button class="picture ${source ? 'filled' : ''}" type="button" title=${DROP_TIP} aria-label=${`${label}：上传图片`} @click=${chooseFor(generator, port)}>
          ${source ? previewOf(source) : html`拖入画布图片<small>或点击上传</small>`}
        </button>
        ${
          source && !isFixed
            ? removeButton(`移除已连接的${label}`, () => removeGeneratorInputConnection(generator, port, source.vdId))
            : nothing
        }
        ${overlay}
      </div>
    </div>
  `;
}

export interface Camera {
  source: CanvasNode;
  /** In place of its number. */
  badge?: string;
  /** The user has marked on it what is to be changed. */
  isMarked?: boolean;
  /** It comes by way of another node, which alone can let go of it. */
  isFixed?: boolean;
}

interface Strip {
  cameras: readonly Camera[];
  caption: string;
  /** What the empty strip asks for. */
  invitation: string;
  tip?: string;
  addTip: string;
  most: number;
}

/** The pictures that show a generator the room, each as a tile; more of them are added here. */
export function cameraStrip(
  generator: CanvasNode,
  { cameras, caption, invitation, tip = DROP_TIP, addTip, most }: Strip,
): TemplateResult {
  const canTakeMore = cameras.length > 0 && cameras.length < most;
  const unused = cameras.length < most ? 0 : unusedCameras(generator);
  return html`
    <div class="picture-input">
      <span class="control-name">
        ${caption}${unused ? ` · 另有 ${unused} 张未用` : ''}
        ${
          canTakeMore
            ? html`
                <button type="button" title=${addTip} aria-label=${addTip} data-camera-add @click=${chooseFor(generator, 'cameras')}>
                  ${icon('plus', 12)}
                </button>
              `
            : nothing
        }
      </span>
      <div class="camera-strip" data-camera-slot data-picture-zone="cameras">
        ${
          cameras.length
            ? cameras.map((camera, place) => cameraTileHTML(generator, camera, place))
            : html`
                <button class="picture" type="button" title=${tip} data-camera-add @click=${chooseFor(generator, 'cameras')}>
                  ${invitation}<small>或点击上传</small>
                </button>
              `
        }
      </div>
    </div>
  `;
}

function cameraTileHTML(
  generator: CanvasNode,
  { source, badge, isMarked, isFixed }: Camera,
  place: number,
): TemplateResult {
  const { vdId } = source;
  const shown = badge ?? `${place + 1}`;
  const name = `${cameraName(generator)} ${shown}`;
  return html`
    <div class="camera-tile" data-camera-node=${vdId}>
      <button
        class="picture filled"
        type="button"
        title=${joined(name, pictureName(source))}
        aria-label=${name}
        @click=${(event: Event) => selectSource(event, vdId)}
      >${previewOf(source)}</button>
      <b>${shown}</b>
      ${isMarked ? html`<i>标记</i>` : nothing}
      ${isFixed ? nothing : removeButton(`移除${name}`, () => removeGeneratorInputConnection(generator, 'structure', vdId))}
    </div>
  `;
}

/** The panel would select its own node. */
function selectSource(event: Event, id: string): void {
  event.stopPropagation();
  select(nodeById(id) ?? standInFor(id));
}

function previewOf(source: CanvasNode): TemplateResult {
  // The same promise for the same picture: it is not taken away while the panel is drawn anew.
  return html`
    <img data-preview-id=${source.vdId} src=${until(turnedMediaThumbDataURL(source, EDGE), nothing)} alt="" />
    <small>${pictureName(source) || '已连接'}</small>
  `;
}

function removeButton(tip: string, remove: () => unknown): TemplateResult {
  return html`
    <button class="remove" type="button" title=${tip} aria-label=${tip} @click=${remove}>${icon('close', 10)}</button>
  `;
}

function chooseFor(generator: CanvasNode, zone: PictureZone): () => Promise<void> {
  return () =>
    guarded(async () => {
      const chosen = await choosePictures();
      if (chosen.length > 0) {
        await GENERATOR_TAKES.takePictures(generator, { nodes: [], incoming: chosen.map(incomingFile) }, zone);
      }
    });
}
