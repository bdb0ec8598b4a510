/** Where an outside service can fetch a photo; '' for one that lies on a device only. */
export function publicImageUrl(stored: string, publicOrigin: string): string {
  const address = stored.trim()
  if (!address || /^(blob|data):/i.test(address)) return ''
  try {
    const path = new URL(address, publicOrigin).pathname.replace(/^\/(pos|test|app)(?=\/upload\/)/, '')
    if (path.startsWith('/upload/')) return publicOrigin + path
    return /^https?:\/\//i.test(address) ? address.replace(/\?.*/, '') : ''
  } catch {
    return ''
  }
}
