// What the server writes into the page, see the page's first inline script.
declare global {
  interface Window {
    readonly CORVANE_INITIAL_FILE?: string;
    readonly CORVANE_INITIAL_REPO?: string;
    readonly CORVANE_WORKTREE_ID?: string;
    readonly CORVANE_CAN_EDIT?: boolean;
    readonly CORVANE_DESKTOP_PREFERENCES?: unknown;
    readonly CORVANE_INITIAL_LOCALE?: string;
  }
}

export {};
