// Charts and screenshots are often made anew by another program while their document is open.
import type { DocumentStatus } from '../../../src/types/documents.js';
import { readFileAddress } from '../../file-address.js';
import { previewPane } from '../core/elements.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { state } from '../core/state.js';
import { refreshPictures, takenAt } from './late-parts.js';

/** When the files of pictures were changed, as far as the page has looked. */
const knownTimes = new Map<string, number>();

/** The files of the pictures in sight, each with when the page took it. */
function filesInSight(): Map<string, number> {
  const { top, bottom } = previewPane.getBoundingClientRect();
  const files = new Map<string, number>();
  for (const picture of previewPane.querySelectorAll<HTMLImageElement>('img[src^="/raw?"]')) {
    // One whose file is missing takes no room itself.
    const [place = picture.parentElement?.getBoundingClientRect()] = picture.getClientRects();
    const isInSight = place && place.width > 0 && place.bottom > top && place.top < bottom;
    const file = isInSight && readFileAddress(picture.src)?.file;
    if (file) files.set(file, takenAt(picture));
  }
  return files;
}

async function hasChanged([file, taken]: readonly [string, number]): Promise<boolean> {
  const answer = await requestJson<DocumentStatus>(apiUrl('/api/document-status', { file }));
  const time = answer.ok ? answer.data.mtimeMs : 0;
  // Until the reader comes to a picture, nobody looks after it. A date to come tells nothing of that time.
  const isTaken = time <= taken || (taken > 0 && time > Date.now());
  const known = knownTimes.get(file) ?? (isTaken ? time : 0);
  knownTimes.set(file, time);
  return known !== time;
}

/** Looks at the files of the pictures in sight, and shows all pictures anew when one has changed. */
export async function followPictures(): Promise<void> {
  const changes = await Promise.all([...filesInSight()].map(hasChanged));
  if (!changes.includes(true)) return;
  state.pictureChanges += 1;
  refreshPictures(previewPane);
}
