import type { MarkdownIt } from 'markdown-it';

const EAST_ASIAN =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3001-\u303f\uff01-\uffee]/u;
/** No words begin with what ends others, nor end with an opening bracket. */
const BEGINS_WORDS = /[^\s\p{Pe}\p{Pf},;:!?、。，；：！？]/u;
const ENDS_WORDS = /[^\s\p{Ps}\p{Pi}]/u;

/**
 * Stars between a punctuation mark and a letter mean nothing, as a blank stands there in most languages. In
 * Chinese, Japanese and Korean none does: beside their signs two stars begin and end words all the same. A
 * single one may be a formula's, and those behind a name hide the rest of it.
 */
export function emphasis({ inline }: MarkdownIt): void {
  inline.State = class extends inline.State {
    override scanDelims(start: number, canSplitWord: boolean) {
      const run = super.scanDelims(start, canSplitWord);
      const end = start + run.length;
      const before = this.src.charAt(start - 1);
      const behind = end < this.posMax ? this.src.charAt(end) : '';
      if (!canSplitWord || run.length < 2 || !EAST_ASIAN.test(before + behind)) return run;
      return {
        ...run,
        can_open: run.can_open || BEGINS_WORDS.test(behind),
        can_close: run.can_close || ENDS_WORDS.test(before),
      };
    }
  };
}
