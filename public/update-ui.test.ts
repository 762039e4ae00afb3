/*
 * Checks which update states give a visible notice in the sidebar, with what English wording, and
 * which give none.
 */
import { expect, test } from 'vitest';
import { sidebarUpdateView } from './update-ui.js';

test.each([
  [
    { state: 'available', version: ' ' },
    'Corvane update',
    'Downloading and preparing the new version…',
    '',
  ],
  [
    { state: 'downloaded', version: '3.1.0' },
    'Corvane 3.1.0',
    'Ready. It will install after you quit.',
    'Restart now',
  ],
  [
    { state: 'error', version: '3.1.0' },
    'Corvane 3.1.0',
    'Update incomplete. Click to retry.',
    'Retry',
  ],
])('%j is shown', (status, title, detail, actionLabel) => {
  // A blank version falls back to the general title, and an empty action label goes together with
  // a disabled action.
  expect(sidebarUpdateView(status, 'en')).toEqual({
    hidden: false,
    title,
    detail,
    actionLabel,
    actionDisabled: actionLabel === '',
  });
});

test.each([null, {}, { state: 'current', version: '3.1.0' }, { state: 'error', version: ' ' }])(
  '%j is hidden',
  (status) => {
    // The locale can be left out, because a hidden view carries no text.
    expect(sidebarUpdateView(status)).toEqual({ hidden: true });
  },
);
