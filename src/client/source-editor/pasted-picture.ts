const IMAGE_TYPE = /^image\//i;

export function clipboardImageFile(clipboard: DataTransfer | null): File | null {
  if (!clipboard) return null;
  const item = Array.from(clipboard.items).find(
    ({ kind, type }) => kind === 'file' && IMAGE_TYPE.test(type),
  );
  if (item) return item.getAsFile();
  return Array.from(clipboard.files).find(({ type }) => IMAGE_TYPE.test(type)) ?? null;
}

/** Whether a text beside a picture says no more than where that came from. */
function isNameOf(picture: File, text: string, html: string): boolean {
  const name = text.trim();
  if (name === '' || name === picture.name || name.endsWith(`/${encodeURI(picture.name)}`))
    return true;
  const copied = new DOMParser().parseFromString(html, 'text/html');
  return copied.querySelector('img')?.getAttribute('src') === name;
}

/** The picture on the clipboard, or of a drag, if that is all there is. */
export function pictureIn(data: DataTransfer | null): File | null {
  const picture = clipboardImageFile(data);
  const [text = '', html = ''] = ['text/plain', 'text/html'].map((type) => data?.getData(type));
  // Programs for tables and texts put a picture of what was copied beside it.
  return picture && isNameOf(picture, text, html) ? picture : null;
}
