import type { Session } from 'electron';

const ALLOWED = 'clipboard-sanitized-write';

/** The pages of a session are allowed nothing but to copy texts. */
export function refusePermissions(session: Session): void {
  session.setPermissionRequestHandler((_page, permission, answer) => answer(permission === ALLOWED));
  session.setPermissionCheckHandler((_page, permission) => permission === ALLOWED);
}
