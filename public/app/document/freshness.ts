export function resetStatusPolling(): void {}
export function resetDocumentWatch(): void {}
