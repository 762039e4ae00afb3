/** A document or folder that the user marked in the file tree. */
export interface SidebarFavorite {
  readonly type: 'document' | 'directory';
  readonly path: string;
}
