const GITHUB_HOST = 'github.com';

/** Former identities of the product's own repositories. */
const GITHUB_REPOSITORY_RENAME_ALIASES: ReadonlyMap<string, string> = new Map([
  ['dunmorrow/tessen', 'corvane/corvane'],
  ['dunmorrow/pallisk', 'corvane/corvane'],
  ['dunmorrow/corvane', 'corvane/corvane'],
  ['dunmorrow/tessen-example-knowledge-base', 'corvane/corvane-example-knowledge-base'],
  ['dunmorrow/pallisk-example-knowledge-base', 'corvane/corvane-example-knowledge-base'],
  ['dunmorrow/corvane-example-knowledge-base', 'corvane/corvane-example-knowledge-base'],
]);

interface GithubRepository {
  readonly owner: string;
  readonly name: string;
}

function githubRepositoryFromRemote(remote: string): GithubRepository | null {
  const text = remote.trim();
  const short = /^git@github\.com:([^/]+)\/(.+)$/.exec(text);
  const [owner, name] = short ? short.slice(1) : ownerAndNameOfUrl(text);
  return owner && name ? { owner, name: name.replace(/\.git$/, '') } : null;
}

function ownerAndNameOfUrl(text: string): readonly string[] {
  if (!URL.canParse(text)) return [];
  const url = new URL(text);
  return url.hostname.toLowerCase() === GITHUB_HOST
    ? url.pathname.replace(/^\/+/, '').split('/')
    : [];
}

/** The identity under which a repository is compared: lower-case, former names mapped to current. */
export function canonicalGithubRepositoryIdentity(identity: string): string {
  const name = identity
    .trim()
    .replace(/\.git$/i, '')
    .toLowerCase();
  return GITHUB_REPOSITORY_RENAME_ALIASES.get(name) ?? name;
}

/** The repository's identity, or an empty text for a remote that is not on GitHub. */
export function githubRepositoryIdentityFromRemote(remote: string): string {
  const repository = githubRepositoryFromRemote(remote);
  return repository
    ? canonicalGithubRepositoryIdentity(`${repository.owner}/${repository.name}`)
    : '';
}

export function githubRepositoryUrl(identity: string): string {
  return `https://${GITHUB_HOST}/${identity.trim()}`;
}

/** The address below which GitHub shows the files of a branch or commit. */
export function githubBlobRootOfRemote(remote: string, ref: string): string | null {
  const repository = githubRepositoryFromRemote(remote);
  if (!repository) return null;
  const encodedRef = ref.split('/').map(encodeURIComponent).join('/');
  return `${githubRepositoryUrl(`${repository.owner}/${repository.name}`)}/blob/${encodedRef}`;
}
