/** A document or folder that the user marked in the file tree. */
export interface SidebarFavorite {
  readonly type: 'document' | 'directory';
  readonly path: string;
}

/** The favorites of each repository or worktree, in the order they were added. */
export type SidebarFavoriteScopes = Readonly<Record<string, readonly SidebarFavorite[]>>;

/** A change as the page asks for it; whoever stores the favorites knows their scope. */
export type FavoriteChange =
  | (SidebarFavorite & { readonly action: 'add' | 'remove' })
  | (SidebarFavorite & { readonly action: 'replace'; readonly toPath: string })
  | { readonly action: 'remove-many'; readonly entries: readonly SidebarFavorite[] };

export type FavoriteOperation = FavoriteChange & { readonly scope: string };

export interface FavoritesPayload {
  /** Without the desktop app the page keeps its favorites itself. */
  readonly available: boolean;
  readonly favorites: readonly SidebarFavorite[];
}
