/** The part of Electron's session that decides what its pages may do. */
interface PermissionSession {
  setPermissionCheckHandler(decide: (page: unknown, permission: string) => boolean): void;
  setPermissionRequestHandler(
    decide: (page: unknown, permission: string, answer: (isGranted: boolean) => void) => void,
  ): void;
}

/** All that the app's pages need. */
const GRANTED: ReadonlySet<string> = new Set(['clipboard-sanitized-write', 'fullscreen']);

/**
 * Left to itself the shell grants everything, and tells nobody: also to the scripts of a shown HTML
 * file, which could start other programs by their addresses.
 */
export function limitPermissions(session: PermissionSession): void {
  session.setPermissionCheckHandler((_page, permission) => GRANTED.has(permission));
  session.setPermissionRequestHandler((_page, permission, answer) =>
    answer(GRANTED.has(permission)),
  );
}
