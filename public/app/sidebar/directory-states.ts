export function adoptTreeDirectoryStates(_states: unknown): void {}
export function restoreTreeDirectoryState(): void {}
export function seedInitialTreeDirectoryExpansion(): void {}
