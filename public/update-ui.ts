/*
 * Turns a reported update state into what the sidebar shows: a title, a detail and perhaps an
 * action, or nothing at all.
 */
import { type LanguageTag, createTranslator } from './i18n.js';
import { WORKBENCH_MESSAGES, type WorkbenchMessageKey } from './workbench-locales.js';

interface ReportedUpdate {
  readonly state?: string;
  readonly version?: string;
}

export type SidebarUpdateView =
  | { readonly hidden: true }
  | {
      readonly hidden: false;
      readonly title: string;
      readonly detail: string;
      /** Empty when there is nothing to do. */
      readonly actionLabel: string;
      readonly actionDisabled: boolean;
    };

export function sidebarUpdateView(
  update?: ReportedUpdate | null,
  locale: LanguageTag = 'zh-CN',
): SidebarUpdateView {
  // Both a missing report and missing fields end up as empty strings, and an empty state falls
  // through to the hidden view.
  const { state = '', version = '' } = update ?? {};
  const translate = createTranslator(WORKBENCH_MESSAGES, locale);
  const versionText = version.trim();
  // Without an action key the label is empty and the action disabled, so the two cannot disagree.
  const view = (
    detailKey: WorkbenchMessageKey,
    actionKey?: WorkbenchMessageKey,
  ): SidebarUpdateView => ({
    hidden: false,
    title: versionText ? `Corvane ${versionText}` : translate('update.newVersion'),
    detail: translate(detailKey),
    actionLabel: actionKey ? translate(actionKey) : '',
    actionDisabled: !actionKey,
  });

  switch (state) {
    case 'available':
    case 'downloading':
    case 'preparing':
      return view('update.preparingDetail');
    case 'downloaded':
      return view('update.readyDetail', 'update.restart');
    case 'error':
      // A failed update is worth mentioning only when it can be named by its version.
      return versionText ? view('update.retryDetail', 'action.retry') : { hidden: true };
    default:
      return { hidden: true };
  }
}
