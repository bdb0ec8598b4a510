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
  const largest = [...found].sort((a, b) => areaOf(a) - areaOf(b)).at(-1)
  return largest ? asPrinted(largest) : ''
}

/** The ways in which a UPC-E leaves out the zeros of its twelve digits. */
const SHORT_FORMS = [
  [/^(\d{3})([012])0000(\d{3})(\d)$/, '$1$3$2$4'],
  [/^(\d{4})00000(\d{2})(\d)$/, '$1$023$3'],
  [/^(\d{5})00000(\d)(\d)$/, '$1$024$3'],
  [/^(\d{6})0000(\d{2})$/, '$1$2'],
] as const

/** Our decoder gives every UPC thirteen digits. Products are stored under those that stand below the bars. */
function asPrinted({ rawValue, format = '' }: FoundCode): string {
  if (!/^(upc|ean)/.test(format) || !/^0\d{12}$/.test(rawValue)) return rawValue
  const twelve = rawValue.slice(1)
  const short = format === 'upc_e' && SHORT_FORMS.find(([long]) => long.test(twelve))
  return short ? twelve.replace(short[0], short[1]) : twelve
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
