import { afterEach, expect, test } from 'vitest';
import { enhanceImageLoadStates } from './image-preview.js';

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

afterEach(() => document.body.replaceChildren());

test('a note stands in the frame from a failed load until the image loads', async () => {
  document.body.innerHTML = `
    <figure class="tessen-image-frame"><a><img src="data:image/png,broken" alt="Map <1>"></a></figure>
    <p><img src="${PICTURE}"></p>
    <p><img></p>`;
  const [broken, sound, empty] = document.querySelectorAll('img');
  if (!broken || !sound || !empty) throw new Error('The page is incomplete.');
  await expect.poll(() => [broken.complete, sound.complete]).toEqual([true, true]);

  enhanceImageLoadStates(document, { locale: 'en' });
  enhanceImageLoadStates(document, { locale: 'en' });
  await Promise.resolve();
  const notes = () => [...document.querySelectorAll('[role=note]')].map((note) => note.textContent);
  expect(notes()).toEqual([
    expect.stringContaining('Map <1>'),
    expect.stringContaining('Unknown image'),
  ]);
  const frame = document.querySelector('figure');
  expect(frame?.lastElementChild?.className).toBe('tessen-image-error');
  expect(frame?.classList).toContain('is-load-error');
  expect(broken.getAttribute('aria-invalid')).toBe('true');
  expect(sound.hasAttribute('aria-invalid')).toBe(false);

  broken.src = PICTURE;
  await expect.poll(notes).toHaveLength(1);
  expect(frame?.className).toBe('tessen-image-frame');
  expect(broken.hasAttribute('aria-invalid')).toBe(false);

  sound.src = 'data:image/png,gone';
  await expect.poll(notes).toHaveLength(2);
});
