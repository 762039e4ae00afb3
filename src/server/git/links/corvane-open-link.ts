import path from 'node:path';
import { messageCatalog } from '../../../../public/i18n.js';
import { treeAncestorDirectories } from '../../../../public/tree-state.js';
import { extractTitle } from '../../../content/markdown/document-title.js';
import type { WorktreeInfo } from '../../../types/repository.js';
import { entryStatus } from '../../repository/entry-types.js';
import { listGitWorktrees } from '../../repository/git-worktrees.js';
import { githubRepositoryIdentityFromRemote } from '../../repository/github-remote.js';
import { remoteBranchRef } from '../git-branch.js';
import { type GitRunner, literalPath, runGitCommand } from '../git-command.js';
import { pathVisibility } from '../hidden-files.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';
import { createShareTranslator } from './git-share-translator.js';
import { corvaneHttpsOpenUrl, corvaneShareUrl, normalizeGitRevision } from './hosted-links.js';

export const CORVANE_OPEN_LINK_MESSAGES = messageCatalog({
  'open.repositoryRequired': ['A Git repository root is required.', '需要提供 Git 仓库根目录。'],
  'open.githubOriginRequired': [
    'The repository must have a GitHub origin before creating a shareable link.',
    '创建可分享链接前，仓库必须配置 GitHub origin。',
  ],
  'open.currentWorktreeRequired': [
    'Could not identify the current Git worktree.',
    '无法识别当前 Git 工作区。',
  ],
  'share.repositoryRequired': [
    'Open a Git repository before creating a share link.',
    '需要先打开一个 Git 仓库。',
  ],
  'share.primaryRequired': [
    'Share links are available only from the primary worktree.',
    '分享链接只支持主工作区。',
  ],
  'share.mainRequired': [
    'Share links are available only from the main branch of the primary worktree.',
    '分享链接只支持主工作区的 main 分支。',
  ],
  'share.githubOriginRequired': [
    'This repository does not have a recognizable GitHub origin.',
    '当前仓库没有可识别的 GitHub origin。',
  ],
  'share.documentMissing': [
    'This document was deleted or renamed. If it has a new name, open it and copy its link there.',
    '当前文档已被删除或重命名。如果它有了新名称，请打开新文档，再从那里复制链接。',
  ],
  'share.documentElsewhere': [
    'This document belongs to another repository inside this one, which alone can publish it. Open the folder of that repository to share the document.',
    '当前文档属于此仓库内的另一个仓库，只有那个仓库才能发布它。如需分享，请打开那个仓库的文件夹。',
  ],
  'share.documentModified': [
    'This document has uncommitted changes. Sync it before sharing.',
    '当前文档还有未提交修改，请先同步当前文档。',
  ],
  'share.documentUncommitted': [
    'This document has not been committed yet. Sync it before sharing.',
    '当前文档还没有提交记录，请先同步当前文档。',
  ],
  'share.documentHidden': [
    'Git ignores this document, so it stays on this computer. To share its text, copy it into a new document with another name or in another folder.',
    'Git 会忽略当前文档，因此它只保存在本机。如需分享其中的文字，请复制到另一个名称或另一个文件夹的新文档中。',
  ],
  'share.documentUnpublished': [
    'This document is committed but has not been published to origin/main.',
    '当前文档已经提交，但尚未发布到 origin/main。',
  ],
});

type ShareLinkErrorCode =
  | 'repository_required'
  | 'primary_required'
  | 'main_required'
  | 'github_origin_required'
  | 'document_missing'
  | 'document_elsewhere'
  | 'document_hidden'
  | 'document_not_committed'
  | 'document_not_published';

/** Why a document cannot be shared as it stands. */
class ShareLinkError extends Error {
  override readonly name = 'ShareLinkError';

  constructor(
    readonly code: ShareLinkErrorCode,
    message: string,
  ) {
    super(message);
  }
}

interface LinkedDocument extends MessageLanguage {
  readonly repoRoot: string;
  readonly file: string;
  readonly gitRunner?: GitRunner | undefined;
  readonly readOrigin?: (repoRoot: string) => Promise<string>;
  readonly listWorktrees?: (repoRoot: string) => Promise<readonly WorktreeInfo[]>;
}

/** What both kinds of links need of the repository; each asks for it in its own order. */
function linkSource({
  repoRoot,
  locale,
  language,
  gitRunner = runGitCommand,
  readOrigin = async (root) => (await gitRunner(root, ['remote', 'get-url', 'origin'])).stdout,
  listWorktrees = (root) => listGitWorktrees(root, { gitRunner }),
}: LinkedDocument) {
  return {
    gitRunner,
    translate: createShareTranslator(CORVANE_OPEN_LINK_MESSAGES, locale ?? language),
    readRepository: async () => githubRepositoryIdentityFromRemote(await readOrigin(repoRoot)),
    findWorktree: async () => (await listWorktrees(repoRoot)).find(({ current }) => current),
  };
}

/** Whether a submodule or another repository stands between the root and a file. */
function isInInnerRepository(repoRoot: string, file: string): boolean {
  return treeAncestorDirectories(file).some(
    (folder) => entryStatus(path.join(repoRoot, folder, '.git')) !== null,
  );
}

/** The published text only names the document; the link holds without it. */
async function publishedTitle(
  git: (...args: string[]) => Promise<string>,
  rev: string,
  file: string,
): Promise<string> {
  const text = await git('show', `${rev}:${file}`).catch(() => '');
  return extractTitle(text, file);
}

/** A link to the document as the remote's main branch holds it; rejects when it does not yet. */
export async function createCorvaneShareLink(link: LinkedDocument): Promise<string> {
  const { repoRoot, file } = link;
  const { gitRunner, translate, readRepository, findWorktree } = linkSource(link);
  const refusal = (code: ShareLinkErrorCode, key: keyof typeof CORVANE_OPEN_LINK_MESSAGES.en) =>
    new ShareLinkError(code, translate(key));
  const git = async (...args: string[]) => (await gitRunner(repoRoot, args)).stdout;

  if (!repoRoot) throw refusal('repository_required', 'share.repositoryRequired');
  const worktree = await findWorktree();
  if (!worktree?.primary) throw refusal('primary_required', 'share.primaryRequired');
  if (worktree.branch !== 'main') throw refusal('main_required', 'share.mainRequired');
  const repository = await readRepository();
  if (repository === '') throw refusal('github_origin_required', 'share.githubOriginRequired');

  if (!entryStatus(path.join(repoRoot, file))) {
    throw refusal('document_missing', 'share.documentMissing');
  }

  const document = ['--', literalPath(file)];
  const uncommitted = async (key: 'share.documentModified' | 'share.documentUncommitted') => {
    if (isInInnerRepository(repoRoot, file)) {
      return refusal('document_elsewhere', 'share.documentElsewhere');
    }
    return (await pathVisibility(repoRoot, file, gitRunner)) === 'hidden'
      ? refusal('document_hidden', 'share.documentHidden')
      : refusal('document_not_committed', key);
  };
  const status = await git('status', '--porcelain=v1', '--untracked-files=all', ...document);
  if (status.trim() !== '') throw await uncommitted('share.documentModified');
  // The last commit that touched a document may have taken it away.
  const committed = await git('ls-tree', 'HEAD', ...document);
  if (committed === '') throw await uncommitted('share.documentUncommitted');
  // Unlike "log", "rev-list" never prints signatures along.
  const rev = normalizeGitRevision(await git('rev-list', '-1', 'HEAD', ...document));
  // Nothing also where the remote never had a branch.
  if ((await git('for-each-ref', '--contains', rev, remoteBranchRef('main'))).trim() === '') {
    throw refusal('document_not_published', 'share.documentUnpublished');
  }
  const title = await publishedTitle(git, rev, file);
  return corvaneShareUrl({ repository, file, rev, title });
}

/** A link that opens the document, in this worktree, wherever the repository is cloned. */
export async function createCorvaneOpenLink(link: LinkedDocument): Promise<string> {
  const { repoRoot, file } = link;
  const { translate, readRepository, findWorktree } = linkSource(link);
  if (!repoRoot) throw new Error(translate('open.repositoryRequired'));
  const repository = await readRepository();
  if (repository === '') throw new Error(translate('open.githubOriginRequired'));
  const worktree = await findWorktree();
  if (!worktree) throw new Error(translate('open.currentWorktreeRequired'));
  return corvaneHttpsOpenUrl({ repository, file, worktree: worktree.primary ? '' : worktree.id });
}
