import { type LanguageOptions, resolveDesktopLanguage } from '../texts/language.js';
import {
  repositorySelectionErrorMessage,
  startupRepositoryErrorMessage,
} from '../texts/repository-errors.js';

/** Why the home page is shown instead of a repository. */
export interface HomeErrorState {
  /** The user chose a folder, or the app knew the repository already. */
  readonly kind: 'repository-selection' | 'startup-repository';
  readonly path: string;
  readonly error: unknown;
}

/** Empty without an error. */
export function localizeDesktopHomeError(
  state: HomeErrorState | null,
  preferences?: unknown,
  options?: LanguageOptions,
): string {
  if (!state) return '';
  const language = resolveDesktopLanguage(preferences, options);
  switch (state.kind) {
    case 'repository-selection':
      return repositorySelectionErrorMessage(state.path, state.error, { language });
    case 'startup-repository':
      return startupRepositoryErrorMessage(state.path, state.error, { language });
    default:
      return '';
  }
}
