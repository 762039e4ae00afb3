import { isRecord } from '../../../../public/json-value.js';
import type { UserPreferences } from '../../../types/preferences.js';
import { showColors, showPreferences } from './controls.js';
import { elements } from './elements.js';
import { showError } from './error-box.js';
import type { SettingsMessageKey } from './messages.js';
import {
  applyModel,
  changeLanguage,
  currentPreferences,
  takeStoredPreferences,
  unsavedChoices,
} from './model.js';
import { shell } from './shell.js';
import { text } from './text.js';

const SAVED_NOTE_MS = 1200;

/** Ends with the latest save; never rejects. */
let saves = Promise.resolve();
let clearing: ReturnType<typeof setTimeout> | undefined;

function tell(key: SettingsMessageKey): void {
  clearTimeout(clearing);
  elements.saveStatus.textContent = text(key);
}

/** Only a change of language brings a model, since every text is another one then. */
function takeAnswer(answer: Readonly<Record<string, unknown>>): void {
  const { model, preferences } = answer;
  if (!isRecord(model)) {
    if (isRecord(preferences)) takeStoredPreferences(preferences);
    return;
  }
  takeStoredPreferences(model['preferences']);
  // Another language may have been chosen meanwhile: its own answer is on its way.
  const isLanguageWaiting = unsavedChoices.some(({ language }) => language !== undefined);
  if (!isLanguageWaiting) applyModel(model);
}

async function readStoredSettings(): Promise<void> {
  try {
    applyModel(await shell.getModel());
  } catch {
    showError('readSettingsFailed');
  }
}

async function save(choice: Partial<UserPreferences>): Promise<void> {
  tell('saving');
  try {
    const answer = await shell.updatePreferences(choice);
    unsavedChoices.shift();
    if (isRecord(answer)) takeAnswer(answer);
    tell(isRecord(answer) && answer['ok'] === false ? 'notSaved' : 'saved');
    clearing = setTimeout(() => elements.saveStatus.replaceChildren(), SAVED_NOTE_MS);
  } catch {
    unsavedChoices.shift();
    showPreferences(currentPreferences());
    tell('saveFailedShort');
    showError('saveFailed');
    await readStoredSettings();
  }
}

/** Shows what a choice changes at once, and saves it after those before it. */
export function choose(choice: Partial<UserPreferences>): void {
  unsavedChoices.push(choice);
  showColors(currentPreferences());
  const { language = 'system' } = choice;
  // Which language the system has, only the shell knows.
  if (language !== 'system') changeLanguage(language);
  saves = saves.then(() => save(choice));
}
