export function renderDocumentOutline(): void {}
export function hideDocumentOutline(): void {}
