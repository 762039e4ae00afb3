/** The page of a file on the code host; empty when the repository has none there. */
export function githubFileUrl(githubBlobRoot: string | null | undefined, path: string): string {
  if (!githubBlobRoot) return '';
  return `${githubBlobRoot}/${path.split('/').map(encodeURIComponent).join('/')}`;
}
