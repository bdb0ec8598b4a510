/** What the file itself says it is; its name and the sender's word count for nothing. */
export function videoTypeOf(bytes: Buffer): { type: string; ending: string } | null {
  const text = (start: number, end: number) => bytes.toString('latin1', start, end)
  if (text(0, 4) === '\x1aE\xdf\xa3' && text(4, 64).includes('webm'))
    return { type: 'video/webm', ending: 'webm' }
  if (text(4, 8) !== 'ftyp') return null
  const brand = text(8, 12)
  if (brand === 'qt  ') return { type: 'video/quicktime', ending: 'mov' }
  // Photos of phones and sound files come in the same container.
  return /^(hei|hev|mif|msf|avi[fs]|M4[ABP])/.test(brand) ? null : { type: 'video/mp4', ending: 'mp4' }
}
