interface FocusWatch {
  readonly hasFocus: () => boolean;
  readonly stop: () => void;
}

/** The focus may be nowhere for a moment, on its way from one table cell to the next. */
const SETTLE_MS = 50;

/** Follows the focus into everything that the editor holds, not only its text. */
export function watchFocus(root: HTMLElement, onChange: (focused: boolean) => void): FocusWatch {
  const watch = new AbortController();
  const { signal } = watch;
  let hasFocus = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const settle = () => {
    const { ownerDocument } = root;
    const isInside = ownerDocument.hasFocus() && root.contains(ownerDocument.activeElement);
    if (isInside === hasFocus) return;
    hasFocus = isInside;
    onChange(hasFocus);
  };
  root.addEventListener(
    'focusin',
    () => {
      clearTimeout(timer);
      settle();
    },
    { signal },
  );
  // On the way down: a table cell that is left takes its field away, and nothing comes up from there.
  root.addEventListener(
    'blur',
    () => {
      clearTimeout(timer);
      timer = setTimeout(settle, SETTLE_MS);
    },
    { signal, capture: true },
  );
  return {
    hasFocus: () => hasFocus,
    stop() {
      clearTimeout(timer);
      watch.abort();
    },
  };
}
