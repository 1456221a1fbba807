/*
 * Registers the refining of a result as a command, as an island button that refers to this command
 * by its id, and as an entry among the downstream nodes.
 */
import { registerDownstreamNodes } from '../../canvas/editing/connecting/add-node-menus';
import { registerIslandButton } from '../../canvas/editing/island/island-acts';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { select } from '../../canvas/editing/selection/selection';
import { registerCommand } from '../../shell/keys/commands';
import { canContinueMark, continueMarkFromResult } from './continue-mark';

/** A generated result is refined from the island above it, or from an edge that is drawn from it to nowhere. */
export function offerContinueMark(): void {
  registerCommand({
    id: 'continue-mark',
    label: '继续标记 · 自动创建精修分支',
    menuLabel: '继续标记',
    icon: 'continueMark',
    // Asked again whenever the command is checked, whereas the entry below settles it for the one
    // source it is built for.
    when: () => canContinueMark(activeMediaNode()),
    run() {
      const result = activeMediaNode();
      return result && continueMarkFromResult(result);
    },
  });
  registerIslandButton({ command: 'continue-mark', section: 'edit', after: 'inpaint' });
  registerDownstreamNodes((source) => [
    {
      section: 'tools',
      after: 'inpaint',
      id: 'continue-mark',
      label: '继续标记',
      when: canContinueMark(source),
      run() {
        // The edge may start from a node that is not selected.
        select(source);
        return continueMarkFromResult(source);
      },
    },
  ]);
}
