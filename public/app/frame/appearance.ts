import type { UserPreferences } from '../../../src/types/preferences.js';

export function applyAppearancePreferences(_preferences: UserPreferences): void {}
