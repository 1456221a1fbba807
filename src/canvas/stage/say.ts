import { toast } from '../../shell/toast';

/** The canvas's message to the user, in the shell's toast area. */
export function say(message: string, isError = false): void {
  toast(message, isError, 3000);
}
