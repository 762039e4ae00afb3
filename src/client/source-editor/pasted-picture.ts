const IMAGE_TYPE = /^image\//i;

export function clipboardImageFile(clipboard: DataTransfer | null): File | null {
  if (!clipboard) return null;
  const item = Array.from(clipboard.items).find(
    ({ kind, type }) => kind === 'file' && IMAGE_TYPE.test(type),
  );
  if (item) return item.getAsFile();
  return Array.from(clipboard.files).find(({ type }) => IMAGE_TYPE.test(type)) ?? null;
}

/** The picture on the clipboard, or of a drag, unless it only shows copied words. */
export function pictureIn(data: DataTransfer | null): File | null {
  const picture = clipboardImageFile(data);
  // Programs for tables and texts put one beside what was copied.
  const copied = new DOMParser().parseFromString(data?.getData('text/html') ?? '', 'text/html');
  return copied.body.textContent.trim() === '' ? picture : null;
}
