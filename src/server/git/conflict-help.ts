import { createTranslator, type LanguageTag, messageCatalog } from '../../../public/i18n.js';
import type { Conflict } from './conflict.js';

const CONFLICT_MESSAGES = messageCatalog({
  merge: ['Merge remote changes', '合并远端修改'],
  sync: ['Sync and publish', '同步并发布'],
  safe: [
    'Both versions are safe: yours on this computer, theirs at the remote.',
    '两个版本都完好：你的在本机，对方的在远端。',
  ],
  nothing: ['(nothing)', '（没有内容）'],
  lines: [
    'You and somebody else changed the same lines in {files}. {safe} To bring them together, keep a copy of your words, put the published lines below in place of yours, and choose “{action}”. Once that has worked, write your words in again. An AI Agent or somebody who knows Git can do it too.\n\nPublished:\n{published}\n\nYours:\n{mine}',
    '你和其他人修改了 {files} 中相同的内容。{safe}要把两边合在一起，请先把你的文字另存一份，用下面已发布的内容替换你的内容，再点击“{action}”。成功之后，把你的文字重新写进去。也可以交给 AI Agent 或熟悉 Git 的人来合并。\n\n已发布的内容：\n{published}\n\n你的内容：\n{mine}',
  ],
  wholeFile: [
    'You and somebody else changed {files}, which can only be taken as a whole. {safe} Keep yours in another place, delete it here, and choose “{action}”. Then put yours in its place again, if it is the one to stay.',
    '你和其他人都修改了 {files}，而它只能整体取用。{safe}请先把你的文件另存到别处，在这里删除它，然后点击“{action}”。如果要保留你的版本，再把它放回原处。',
  ],
  sameName: [
    'You and somebody else both made {files}. {safe} Give yours another name, then choose “{action}”.',
    '你和其他人都新建了 {files}。{safe}请给你的文件换个名字，然后点击“{action}”。',
  ],
  otherName: [
    'You and somebody else gave {files} different names. {safe} Give yours its earlier name again, then choose “{action}”.',
    '你和其他人给 {files} 起了不同的名字。{safe}请把你的文件改回原来的名字，然后点击“{action}”。',
  ],
  fileAndFolder: [
    'One of you has a file named {files}, the other a folder. {safe} Give yours another name, a folder outside of Corvane, then choose “{action}”.',
    '你和其他人中，一方的 {files} 是文件，另一方的是文件夹。{safe}请给你的那一个换个名字（文件夹请在 Corvane 之外重命名），然后点击“{action}”。',
  ],
  ignoredName: [
    'Somebody published {files}, and what you have under this name is ignored by Git. {safe} Move yours out of this repository, then choose “{action}”.',
    '有人发布了 {files}，而你的同名文件或文件夹被 Git 忽略。{safe}请把你的移到本仓库之外，然后点击“{action}”。',
  ],
  unreadableName: [
    'Somebody published a file whose name this computer cannot read: {files}. Your text is as you left it, but nothing can come in or go out until that file has another name. Ask whoever published it to rename it, then choose “{action}”.',
    '有人发布了一个名称无法在本机读取的文件：{files}。你的文字保持原样，但在该文件改名之前，既不能合并也不能发布。请让发布者重命名该文件，然后点击“{action}”。',
  ],
});

/** Tells people what does not fit together, and what they can do; `action` is what they choose then. */
export function conflictHelp(
  { kind, files, mine, published }: Conflict,
  action: 'merge' | 'sync',
  locale: LanguageTag | undefined,
): string {
  const translate = createTranslator(CONFLICT_MESSAGES, locale);
  return translate(kind, {
    files,
    mine: mine || translate('nothing'),
    published: published || translate('nothing'),
    safe: translate('safe'),
    action: translate(action),
  });
}
