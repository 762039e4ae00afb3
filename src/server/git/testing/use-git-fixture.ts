import { onTestFinished } from 'vitest';
import { createGitFixture, type GitFixture, type GitFixtureOptions } from './git-fixture.js';

/** A fixture of the running test alone, removed when that test ends. */
export async function useGitFixture(options?: GitFixtureOptions): Promise<GitFixture> {
  const fixture = await createGitFixture(options);
  onTestFinished(() => fixture.remove());
  return fixture;
}
