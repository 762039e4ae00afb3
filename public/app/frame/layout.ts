export function restoreLayout(): void {}
