// biome-ignore format: a list of names
export const FORMATS = [
  'ean_13', 'ean_8', 'code_128', 'code_39', 'code_93', 'codabar', 'qr_code', 'upc_a', 'upc_e', 'itf', 'aztec',
  'data_matrix', 'pdf417',
] as const

export interface FoundCode {
  rawValue: string
  format?: string
  boundingBox?: { width: number; height: number }
}

/** Of several codes in sight, the one that is held closest. */
export function largestCode(found: readonly FoundCode[]): string {
  const areaOf = ({ boundingBox: box }: FoundCode) => (box ? box.width * box.height : 0)
  return [...found].sort((a, b) => areaOf(a) - areaOf(b)).at(-1)?.rawValue ?? ''
}

const QUIET_AFTER_CODE_MS = 1200

/** A blurred frame can read as another code, so a code counts when it is read twice in a row. */
export function createReadTracker(quietUntil = 0): (read: string, now: number) => string | null {
  let candidate = ''
  let quietEnd = quietUntil
  return (read, now) => {
    const code = read.trim()
    if (!code || now < quietEnd) return null
    const isConfirmed = code === candidate
    candidate = isConfirmed ? '' : code
    if (isConfirmed) quietEnd = now + QUIET_AFTER_CODE_MS
    return isConfirmed ? code : null
  }
}
