/** What came out of a receipt printer, up to a cut. */
export interface Slip {
  /** Pictures that follow each other on the paper, as one. */
  dots: { width: number; rows: Uint8Array[] }
  /** What it printed in its own letters. */
  text: string
  /** What the bar and QR codes say that it drew itself. */
  codes: string[]
  isCut: boolean
}

export interface Printed {
  slips: Slip[]
  /** How often the cash drawer was opened. */
  drawerPulses: number
  /** Commands that this printer doesn't know; a real one would print rubbish. */
  unknown: string[]
}

/** Lengths of the commands with fixed parameters, by their first two bytes. */
const LENGTHS: Record<string, number> = {
  '1b40': 2,
  '1b21': 3,
  '1b64': 3,
  '1b32': 2,
  '1b33': 3,
  '1b4d': 3,
  '1c26': 2,
  '1d68': 3,
  '1d77': 3,
}

const emptySlip = (): Slip => ({ dots: { width: 0, rows: [] }, text: '', codes: [], isCut: false })

/** Does with bytes what a receipt printer does, and keeps the paper. */
export function readEscPos(bytes: Uint8Array): Printed {
  const printed: Printed = { slips: [], drawerPulses: 0, unknown: [] }
  let slip = emptySlip()
  const at = (index: number) => bytes[index] ?? 0
  const pair = (index: number) => at(index) + at(index + 1) * 256
  const textOf = (start: number, end: number) => new TextDecoder().decode(bytes.slice(start, end))

  let isCentring = false
  const centred = new Set<Uint8Array>()
  let index = 0
  while (index < bytes.length) {
    const byte = at(index)
    if (byte < 0x1b || byte > 0x1d) {
      slip.text += String.fromCharCode(byte)
      index += 1
      continue
    }
    const name =
      byte.toString(16) +
      at(index + 1)
        .toString(16)
        .padStart(2, '0')
    const length = LENGTHS[name]
    if (length) {
      index += length
    } else if (name === '1b61') {
      isCentring = (at(index + 2) & 3) === 1
      index += 3
    } else if (name === '1b70') {
      printed.drawerPulses += 1
      index += 5
    } else if (name === '1d76') {
      const [bytesPerRow, rows] = [pair(index + 4), pair(index + 6)]
      for (let row = 0; row < rows; row++) {
        const start = index + 8 + row * bytesPerRow
        const dots = bytes.slice(start, start + bytesPerRow)
        slip.dots.rows.push(dots)
        if (isCentring) centred.add(dots)
      }
      slip.dots.width = Math.max(slip.dots.width, bytesPerRow * 8)
      index += 8 + bytesPerRow * rows
    } else if (name === '1d28') {
      const end = index + 5 + pair(index + 3)
      if (textOf(index + 5, index + 8) === '1P0') slip.codes.push(textOf(index + 8, end))
      index = end
    } else if (name === '1d6b') {
      const end = index + 4 + at(index + 3)
      // Code set B, with which it draws what a keyboard types, on a roll of 80 mm.
      const [, data] = textOf(index + 4, end).match(/^\{B((?:[ -z|}~]|\{\{){1,23})$/) ?? []
      if (data === undefined) printed.unknown.push('a Code 128 that cannot be drawn')
      else slip.codes.push(data.replaceAll('{{', '{'))
      index = end
    } else if (name === '1d56' || name === '1b69') {
      printed.slips.push({ ...slip, isCut: true })
      slip = emptySlip()
      index += name === '1d56' ? 4 : 2
    } else {
      printed.unknown.push(name)
      index += 2
    }
  }
  if (slip.text.trim() || slip.dots.rows.length > 0) printed.slips.push(slip)
  for (const { dots } of printed.slips)
    dots.rows = dots.rows.map(row => (centred.has(row) ? inTheMiddle(row, dots.width / 8) : row))
  return printed
}

/** To the nearest eight dots, on a roll as wide as the slip's widest picture. */
function inTheMiddle(row: Uint8Array, bytesPerRow: number): Uint8Array {
  const line = new Uint8Array(bytesPerRow)
  line.set(row, (bytesPerRow - row.length) >> 1)
  return line
}
