import { pathAfterMoves } from '../../../../public/file-address.js';
import { messageCatalog } from '../../../../public/i18n.js';
import type {
  GitSyncResult,
  PublicationConsent,
  SharePublicationFailure,
  SharePublicationResult,
} from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { textProperty } from '../../external-command.js';
import { agentPrompt } from '../agent-prompt.js';
import type { GitRunner } from '../git-command.js';
import { gitStatusPayload } from '../git-status.js';
import { stepOf } from '../git-step.js';
import { publishCurrentBranch } from '../sync/git-publish-branch.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';
import { syncSelectedFiles } from '../sync/git-sync.js';
import { createCorvaneShareLink } from './corvane-open-link.js';
import { createShareTranslator, type ShareTranslator } from './git-share-translator.js';

export const GIT_SHARE_PUBLISH_MESSAGES = messageCatalog({
  'error.publishFailed': ['Could not complete the remote publication.', '无法完成远端发布。'],
  'error.verifyFailed': [
    'A share link still could not be created after the remote publication.',
    '远端发布后仍无法生成分享链接。',
  ],
  'prompt.title': [
    'Please resolve this Corvane share publication failure:',
    '请处理 Corvane 分享链接发布失败：',
  ],
  'prompt.repository': ['Repository: {repository}', '仓库：{repository}'],
  'prompt.repositoryPath': ['Repository path: {path}', '仓库路径：{path}'],
  'prompt.branch': ['Current branch: {branch}', '当前分支：{branch}'],
  'prompt.files': ['Selected files:', '选中文件：'],
  'prompt.failedStep': ['Failed step: {step}', '失败步骤：{step}'],
  'prompt.errorOutput': ['Error output:', '错误输出：'],
  'prompt.noErrorOutput': ['No error output', '无错误输出'],
  'prompt.goal': ['Goal:', '目标：'],
  'prompt.goalPreserve': [
    "1. Preserve the Corvane user's changes to the files above.",
    '1. 保留 Corvane 用户对上述文件的修改。',
  ],
  'prompt.goalResolve': [
    '2. Resolve the current Git state, failed checks, or conflicts.',
    '2. 处理当前 Git 状态、检查失败或冲突。',
  ],
  'prompt.goalPublish': [
    '3. After the necessary checks, commit and push the current branch {branch}.',
    '3. 完成必要检查后，提交并推送当前分支 {branch}。',
  ],
  'prompt.goalVerify': [
    '4. Verify that the selected document is available on origin/main and its share link can be generated.',
    '4. 确认选中文档已经发布到 origin/main，并且可以生成分享链接。',
  ],
});

type SharePublishKey = keyof typeof GIT_SHARE_PUBLISH_MESSAGES.en;

const PUBLICATION_FAILED = 'share_publish_failed';

/** The refusals of a link that a publication can cure. */
const PUBLISHABLE_SHARE_ERRORS: readonly string[] = [
  'document_not_committed',
  'document_not_published',
];

type SharedRepository = Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;

interface SharePublicationOptions extends MessageLanguage, PublicationConsent {
  readonly repo: SharedRepository;
  readonly file: string;
  readonly gitRunner?: GitRunner | undefined;
  readonly createShareLink?: typeof createCorvaneShareLink;
  readonly readStatus?: typeof gitStatusPayload;
  readonly syncChanges?: typeof syncSelectedFiles;
  readonly publishBranch?: typeof publishCurrentBranch;
}

function buildSharePublishAgentPrompt(
  repo: SharedRepository,
  files: readonly string[],
  step: string,
  error: string,
  translate: ShareTranslator<SharePublishKey>,
): string {
  return agentPrompt(translate, {
    repo,
    files,
    failure: [
      translate('prompt.failedStep', { step }),
      translate('prompt.errorOutput'),
      error || translate('prompt.noErrorOutput'),
    ],
    goals: [
      translate('prompt.goal'),
      translate('prompt.goalPreserve'),
      translate('prompt.goalResolve'),
      translate('prompt.goalPublish', { branch: repo.branch }),
      translate('prompt.goalVerify'),
    ],
  });
}

/**
 * Makes a share link, and first publishes the document when that is all it lacks: with every local
 * change of the worktree, or with the branch when there is none.
 */
export async function publishCorvaneShareLink({
  repo,
  file,
  language,
  locale,
  gitRunner,
  branch,
  createsBranch,
  createShareLink = createCorvaneShareLink,
  readStatus = gitStatusPayload,
  syncChanges = syncSelectedFiles,
  publishBranch = publishCurrentBranch,
}: SharePublicationOptions): Promise<SharePublicationResult> {
  const translate = createShareTranslator(GIT_SHARE_PUBLISH_MESSAGES, locale ?? language);
  const languages = { language: translate.locale, locale };
  const linkTo = (path: string) =>
    createShareLink({ repoRoot: repo.root, file: path, gitRunner, ...languages });
  const publish = async (): Promise<GitSyncResult> => {
    const { changes } = await readStatus({ repo, gitRunner });
    const options = { repo, gitRunner, branch, createsBranch, ...languages };
    return changes.length > 0
      ? syncChanges({ ...options, allChanges: true })
      : publishBranch({ ...options, files: [file] });
  };
  const failure = (
    code: string,
    step: string,
    error: string,
    files: readonly string[] = [],
  ): SharePublicationFailure => {
    const listed = files.length > 0 ? files : [file].filter(Boolean);
    const prompt = buildSharePublishAgentPrompt(repo, listed, step, error, translate);
    return { ok: false, code, step, error, retryable: true, agentPrompt: prompt };
  };
  const messageOf = (error: unknown, fallback: SharePublishKey) =>
    (error instanceof Error && error.message) || translate(fallback);

  try {
    return { ok: true, url: await linkTo(file), published: false };
  } catch (error) {
    if (!PUBLISHABLE_SHARE_ERRORS.includes(textProperty(error, 'code'))) throw error;
  }

  let publication: GitSyncResult;
  try {
    publication = await publish();
  } catch (error) {
    const step = stepOf(error) || 'publish';
    return failure(PUBLICATION_FAILED, step, messageOf(error, 'error.publishFailed'));
  }
  if (!publication.ok) {
    const { step, files } = publication;
    const error = publication.error || translate('error.publishFailed');
    return { ...publication, ...failure(PUBLICATION_FAILED, step, error, files) };
  }

  try {
    const url = await linkTo(pathAfterMoves(file, publication.movedFiles));
    return { ...publication, url, published: true };
  } catch (error) {
    const code = textProperty(error, 'code') || PUBLICATION_FAILED;
    const step = code === 'document_not_committed' ? 'workspace changed' : 'verify publication';
    const message = messageOf(error, 'error.verifyFailed');
    return { ...publication, ...failure(code, step, message, publication.files) };
  }
}
