/*
 * Registers the swapping of two compared pictures as a command, puts it in the island's menu, and
 * shows the island.
 */
import { registerCommand } from '../../../shell/keys/commands';
import { selectedComparePair, swapCompareSelection } from '../selection/selected-media';
import { showIsland } from './island';
import { registerIslandButton } from './island-acts';

export function startIsland(): void {
  registerCommand({
    id: 'swap',
    label: '交换参考顺序',
    icon: 'swap',
    when: () => selectedComparePair() !== null,
    run: swapCompareSelection,
  });
  // Only names the command, which is looked up by its id at each drawing.
  registerIslandButton({ command: 'swap', section: 'more' });
  showIsland();
}
