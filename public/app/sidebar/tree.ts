export function renderTree(): void {}
