/** Every address that asks the desktop shell for something leaves the page here. */
export function openDesktopAction(url: string): void {
  window.location.assign(url);
}
