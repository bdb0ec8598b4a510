/** Sends a tab away through a link of its own, which is the one way to go there without a referrer. */
export const leadTo = (tab: Window, address: string) =>
  Object.assign(tab.document.createElement('a'), { href: address, rel: 'noreferrer' }).click()

/**
 * Opens an address outside the application in a new tab, which learns nothing of this one. False where the browser
 * allows none, as it does some seconds after the last press.
 */
export function openSite(address: string): boolean {
  const tab = window.open('', '_blank')
  if (!tab) return false
  tab.opener = null
  leadTo(tab, address)
  return true
}
