export const delay = (ms: number) => new Promise((resolve) => void setTimeout(resolve, ms));
