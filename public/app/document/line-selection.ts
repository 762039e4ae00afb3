export function updateLineSelectionUi(): void {}
export function scrollToHashSelectedLine(): void {}
