import type { NodeRecord } from '../../../contract/canvas-state';
import { clonePlain, failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { afterMutation } from '../../engine/after-mutation';
import { isStoredPicture } from '../../engine/media/pictures';
import { rememberThumbs } from '../../engine/media/runtimes';
import { type CanvasNode, nodeKind } from '../../engine/node-kinds';
import { nodeIndex } from '../../engine/node-list';
import { type ProjectScope, projectScope, requireProject } from '../../engine/project-scope';
import { say } from '../../engine/say';
import { selection } from '../../engine/selection';
import { raise } from '../../engine/stacking';
import { centerWorld, placeNode } from '../../engine/view/view';
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../history/creation';
import { isImageNode, newImageId } from '../image/image-node';
import { arriving } from '../import/arrivals';
import { noteInternalPaste } from '../import/paste';
import { text } from '../record-fields';
import { instantiateNodeRecord } from './templates';

/** A copied picture, with the project that its file lies in. */
interface CopiedImage {
  record: NodeRecord;
  projectPath: string;
}

/** Right of and below the middle of the view, in world units. */
const OFFSET = 40;

/** What a picture's record says of other nodes and files of its own project; in another one it means nothing. */
const BOUND_TO_PROJECT = ['source', 'generationContext', 'imageVersions', 'room'];

/** It outlives the project that the pictures come from, but not the account. */
let copied: readonly CopiedImage[] = [];

export function hasSelectedImages(): boolean {
  return selection().some(isImageNode);
}

export function forgetCopies(): void {
  copied = [];
}

export function hasCopiedImages(): boolean {
  return copied.length > 0;
}

export function copySelectedImages(): void {
  const projectPath = projectScope()?.project.path ?? '';
  copied = selection()
    .filter(isImageNode)
    .flatMap((node) => {
      const record = nodeKind(node.vdType)?.write(node);
      return record ? [{ record: clonePlain(record), projectPath }] : [];
    });
  say(`已复制 ${copied.length} 张图`);
}

/** Puts the copied pictures near the middle of the view; in another project, with copies of their files. */
export async function pasteCopiedImages(): Promise<void> {
  noteInternalPaste();
  const scope = requireProject();
  if (scope) await arriving(scope, pasteInto(scope));
}

async function pasteInto(scope: ProjectScope): Promise<void> {
  await scope.loaded;
  if (!scope.isOpen()) return;
  const capture = beginCreationCapture();
  const [x, y] = centerWorld();
  const made: CanvasNode[] = [];
  let reason = '图片无法读取';
  for (const image of copied) {
    try {
      const node = await paste(image, scope);
      if (!scope.isOpen()) return;
      placeNode(node, x + OFFSET, y + OFFSET);
      addToCapture(capture, node);
      made.push(node);
    } catch (failure) {
      reason = failureText(failure, reason);
    }
  }
  if (!scope.isOpen()) return;
  if (!made.length) {
    say(`粘贴失败：${reason}`, true);
    return;
  }
  raise(made);
  afterMutation(`已粘贴 ${made.length} 张`);
  commitCreationCapture(capture, '粘贴图片');
}

/** Makes a copy of one copied picture; fails with the reason why there is none. */
async function paste({ record: original, projectPath }: CopiedImage, scope: ProjectScope): Promise<CanvasNode> {
  const record: NodeRecord = { ...clonePlain(original), id: newImageId() };
  // Which picture is the final one stays settled.
  delete record.star;
  const isAtHome = projectPath === scope.project.path;
  if (!isAtHome) {
    record.src = await fileFor(text(original.src) ?? '', projectPath, scope);
    for (const field of BOUND_TO_PROJECT) delete record[field];
  }
  const present = isAtHome ? nodeIndex.get(original.id)?.sceneNode : undefined;
  const node = scope.isOpen() && (await instantiateNodeRecord(record, present));
  if (!node) throw new Error('图片无法读取');
  return node;
}

/** Where another project finds a picture: a stored file is copied there. */
async function fileFor(src: string, projectPath: string, { project }: ProjectScope): Promise<string> {
  if (!isStoredPicture(src)) return src;
  const copy = await request('img:copy', {
    sourceProjectPath: projectPath,
    sourceName: src,
    targetProjectPath: project.path,
  });
  if (!copy.ok) throw new Error(copy.msg);
  rememberThumbs(project.path, copy.name, copy.thumbs);
  return copy.name;
}
