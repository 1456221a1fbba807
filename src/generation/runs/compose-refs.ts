import { aside } from '../../providers/aside/aside';

/** The structure on the left and the reference on the right, for services that take one picture only. Both are data URLs. */
export function composeRefs(left: string, right: string): Promise<string> {
  return aside('sideBySide', { left, right });
}
