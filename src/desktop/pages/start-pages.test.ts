import { expect, test } from 'vitest';
import { BUILD_INFO } from '../../build-info.js';
import {
  desktopHomeHtml,
  desktopPageBackgroundColor,
  desktopProgressHtml,
  type HomePageCheck,
} from './start-pages.js';

const git: HomePageCheck = { id: 'git-command', label: 'Git', status: 'ok', message: '2.47' };

test('a repository can be chosen once Git is there', () => {
  const ready = desktopHomeHtml({ checks: [git] });
  expect(ready).toContain('data-next-action="allowed"');
  expect(ready).toContain('href="corvane://open-repository"');
  for (const checks of [[], [{ ...git, id: 'git-identity' }], [{ ...git, status: 'warn' }]]) {
    const blocked = desktopHomeHtml({ checks });
    expect(blocked).toContain('data-next-action="blocked"');
    expect(blocked).not.toContain('href=');
  }
});

test.each([
  [[], 'pending', 'Pending'],
  [[{ ...git, isPending: true }], 'pending', 'Pending'],
  [[{ ...git, status: 'pending' }], 'warning', 'Needs attention'],
  [[{ ...git, status: 'error' }], 'error', 'Error'],
] as const)('the checks %j say %s', (checks, tone, label) => {
  expect(desktopHomeHtml({ checks })).toContain(`data-tone="${tone}">${label}<`);
});

test('texts from outside are shown as they are, line by line', () => {
  const page = desktopHomeHtml({
    checks: [{ ...git, label: '<b>', message: 'git config --global' }],
    errorMessage: 'Could not open <i>\nbecause',
  });
  expect(page).toContain('<h3>&lt;b&gt;</h3>');
  expect(page).toContain('git config <span>--global</span>');
  expect(page).toContain('<p>Could not open &lt;i&gt;</p>\n<p>because</p>');
  expect(desktopProgressHtml({ title: '<b>', message: '' })).toContain(
    '<h1>&lt;b&gt;</h1>\n<p></p>',
  );
});

test.each([
  ['', '2026-03-01T23:30:00-05:00', '<p class="build-line">Released 2026-03-02</p>'],
  [' 1.8.0 ', '', '<p class="build-line">Version 1.8.0</p>'],
])('the version %j of %j gives %s', (version, builtAt, line) => {
  expect(desktopHomeHtml({ buildInfo: { ...BUILD_INFO, version, builtAt } })).toContain(line);
  const unknown = desktopHomeHtml({ buildInfo: { ...BUILD_INFO, version: '', builtAt: '' } });
  expect(unknown).not.toContain('<p class="build-line">');
});

test('pages speak the language and wear the colours that the user prefers', () => {
  const preferences = { language: 'zh-CN', colorMode: 'sepia' };
  expect(desktopProgressHtml({ preferences })).toContain(
    '<html lang="zh-CN" data-color-mode="system">',
  );
  expect(desktopProgressHtml({ preferences })).toContain('正在处理');
  const backgrounds = [
    desktopPageBackgroundColor({ colorMode: 'dark' }),
    desktopPageBackgroundColor(preferences, { systemDark: true }),
    desktopPageBackgroundColor({ colorMode: 'light' }, { systemDark: true }),
  ];
  expect(backgrounds).toEqual(['#111214', '#111214', '#f6f7f9']);
});
