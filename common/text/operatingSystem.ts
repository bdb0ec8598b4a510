/** The family of a device's system as staff call it. `platform` is the browser's own word, where it is known. */
export function operatingSystemOf(userAgent: string, platform = ''): string {
  if (/android/i.test(userAgent)) return 'Android'
  if (/iphone|ipad|ipod/i.test(userAgent)) return 'iOS'
  // "Darwin" contains "win" too, so the platform has to begin with it.
  if (/windows/i.test(userAgent) || /^win/i.test(platform)) return 'Windows'
  if (/mac/i.test(userAgent) || /mac/i.test(platform)) return 'Mac'
  return /linux/i.test(userAgent) ? 'Linux' : 'Browser'
}
