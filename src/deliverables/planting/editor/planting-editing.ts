import { isSame } from '../../../canvas/editing/writing/merged';
import { ownStep } from '../../../canvas/editing/writing/own-step';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { pushUndoCommand } from '../../../canvas/stage/history/history';
import { mediaOutputCacheKey, mediaOutputDataURL } from '../../../canvas/stage/media/outputs';
import { nodeNow } from '../../../canvas/stage/node-list';
import { beginOrCancel, followNodeWork } from '../../../canvas/stage/node-work/node-work';
import { say } from '../../../canvas/stage/say';
import { clonePlain } from '../../../contract/plain';
import { followEngines } from '../../../providers/engine-news';
import {
  broughtInto,
  haveOnePicture,
  mergedPlanting,
  type SoftPlantConfig,
  softPlantItemDefaults,
  storedSoftPlant,
  withoutPlacements,
  withPlacements,
} from '../planting';
import { runSoftPlant } from '../run-planting';
import {
  changePlanting,
  followEdits,
  labelOf,
  notedPlanting,
  plantingOf,
  type SoftPlantNode,
  softPlantShownNode,
  softPlantSources,
  syncSoftPlantProductSlots,
} from '../soft-plant-node';

/** The picture of the space, or why there is none. */
type ShownSpace = { picture: string; label: string } | { words: string; label?: string };

/** The products of a card as they are being edited, and what the user can do with them. */
export interface PlantingEditing {
  readonly card: SoftPlantNode;
  readonly config: SoftPlantConfig;
  /** The id of the product that boxes are drawn for; empty without any. */
  readonly active: string;
  readonly space: ShownSpace;
  /** A word on what was done last. */
  readonly hint: string;
  /** Changes what is edited, and shows it, with a word on it where there is one. */
  change(write: (config: SoftPlantConfig) => void, hint?: string): void;
  choose(id: string, hint?: string): void;
  /** Answers the new product's id. */
  add(): string;
  /** Puts all on the list that is connected. */
  sync(): void;
  /** Has the products placed, or ends that. */
  run(): Promise<void>;
}

/** `draw` is called whenever there is something else to see, `changed` after each change of what is edited. */
export function editPlanting(card: SoftPlantNode, { draw, changed }: { draw(): void; changed(): void }) {
  const { vdId: id } = card;
  const live = () => nodeNow(card);
  let config = clonePlain(plantingOf(card));
  syncSoftPlantProductSlots(card, config);
  /** The products that are connected, and that the node does not have yet. */
  const offered = clonePlain(config.items.slice(card.vdSoftPlant.items.length));
  let active = config.items[0]?.id ?? '';
  let hint = '';
  let space: ShownSpace = { words: '正在载入图片…' };
  /** The picture that is seen, or on its way. */
  let shown = '';
  let isOpen = true;

  const editing: PlantingEditing = {
    get card() {
      return live();
    },
    get config() {
      return config;
    },
    get active() {
      return active;
    },
    get space() {
      return space;
    },
    get hint() {
      return hint;
    },
    change(write, words = '') {
      const listed = config.items.map(({ sourceNodeId }) => sourceNodeId);
      write(config);
      // A connected product that is taken off, or gives way to another one, does not come back by itself.
      const isListed = (wanted: string) => config.items.some(({ sourceNodeId }) => sourceNodeId === wanted);
      const linked = softPlantSources(live(), 'product').map(({ vdId }) => vdId);
      config.dropped.push(...linked.filter((each) => listed.includes(each) && !isListed(each)));
      if (!config.items.some((item) => item.id === active)) active = config.items.at(-1)?.id ?? '';
      hint = words;
      draw();
      changed();
    },
    choose(wanted, words = '') {
      active = wanted;
      hint = words;
      draw();
    },
    add() {
      const item = softPlantItemDefaults();
      editing.change(({ items }) => items.push(item));
      return item.id;
    },
    sync() {
      let added = 0;
      editing.change((edited) => {
        // Asked for, those come back, too, that were taken off the list.
        edited.dropped = [];
        added = syncSoftPlantProductSlots(live(), edited);
      });
      say(added ? `已同步 ${added} 张连线商品` : '没有新的连线商品可同步');
    },
    async run() {
      await beginOrCancel(live(), place);
      if (isOpen) take(config);
    },
  };

  async function place(): Promise<void> {
    write();
    afterMutation();
    // After a crash, nobody is asked about what the node has.
    changed();
    const { ending, message, failed } = await runSoftPlant(live());
    if (failed && ending === 'made') say(`完成，${failed} 件失败`, true);
    // What has failed says so in its row.
    hint = failed || ending === 'made' ? '' : message;
  }
  // What a run has done meanwhile is seen at once.
  const unfollow = followNodeWork(({ nodeId }) => nodeId === id && take(config));
  // The key that was missing can be there now.
  const endEngines = followEngines(() => {
    hint = '';
    draw();
  });
  const endEdits = followEdits(id, {
    space: () => config.space,
    write() {
      write();
      changed();
    },
  });
  void showSpace();

  function take(next: SoftPlantConfig): void {
    const now = plantingOf(live());
    if (!haveOnePicture(config, now)) {
      const isLeft = config.items.some(({ box, status }) => box && status !== 'done');
      if (isLeft) say('空间图已更换：还没植入的落位框留在原图上，请在新图上重新框选', true);
      // Nothing more is drawn on the one before.
      [space, shown] = [{ words: '正在载入图片…' }, ''];
    }
    config = clonePlain(withPlacements(next, now));
    if (!config.items.some((item) => item.id === active)) active = config.items[0]?.id ?? '';
    draw();
    void showSpace();
  }

  async function showSpace(): Promise<void> {
    const node = softPlantShownNode(live());
    const key = mediaOutputCacheKey(node);
    if (node && key === shown) return;
    shown = key;
    const picture = await (node && mediaOutputDataURL(node, 1600).catch(() => ''));
    if (shown !== key) return;
    if (node && picture) space = { picture, label: labelOf(node) || '空间图已就绪' };
    else if (node) space = { words: '空间图读取失败，请确认它是本项目的图片' };
    else space = { words: '先把空间图连接到软装植入节点的左侧第一个输入口', label: '未接空间图' };
    draw();
  }

  /** Writes what has been edited onto the node, as one undo step. What runs have done since then stays, whatever is undone. */
  function write(): void {
    const before = notedPlanting(live());
    const after = clonePlain(withPlacements(config, before));
    if (isSame(after, before)) return;
    changePlanting(id, () => after);
    const change = (step: (now: SoftPlantConfig) => SoftPlantConfig) =>
      changePlanting(id, (now) => broughtInto(step(broughtInto(now, after)), now));
    pushUndoCommand(ownStep(before, after, change));
  }

  return {
    editing,
    content: () => withoutPlacements(config),
    held() {
      const now = plantingOf(live());
      const known = now.items.flatMap(({ id, sourceNodeId }) => [id, sourceNodeId]);
      const others = offered.filter((item) => !known.includes(item.id) && !known.includes(item.sourceNodeId));
      return withoutPlacements({ ...now, items: [...now.items, ...others] });
    },
    read: (stored: unknown) => storedSoftPlant(stored),
    take,
    merge: mergedPlanting,
    save() {
      write();
      afterMutation('软装植入已保存');
    },
    end() {
      isOpen = false;
      unfollow();
      endEngines();
      endEdits();
    },
  };
}
