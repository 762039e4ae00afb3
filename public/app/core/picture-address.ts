import { state } from './state.js';

/**
 * The browser would show a picture as it was when it first loaded it. So its address gets a key that
 * is new with every opening of a document, and with every change of a picture that it shows.
 */
export function freshPictureAddress(address: string): string {
  if (!address.startsWith('/raw?')) return address;
  const { documentNavigationRequestId, pictureChanges } = state;
  const stamp = Math.round(performance.timeOrigin) + documentNavigationRequestId + pictureChanges;
  return address.replace(/\?(?:v=\d+&)?/, `?v=${stamp}&`);
}
