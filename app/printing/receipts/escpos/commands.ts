// Commands of receipt printers, as texts of one character a byte.

export const INITIALISE = '\x1b@'
export const LEFT = '\x1ba\x00'
export const CENTRE = '\x1ba\x01'
export const RIGHT = '\x1ba\x02'
export const FEED_AND_CUT = '\x1dVA\x03'

/** Pulse on pin 2 of the drawer socket: 50 ms on, 500 ms off. */
export const DRAWER_PULSE = Uint8Array.of(0x1b, 0x70, 0x00, 0x19, 0xfa)

export const toBytes = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0))

export function joinBytes(parts: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}

const twoBytes = (number: number) => [number & 0xff, number >> 8]

/** A picture as the printer takes it: one bit a dot, `bytesPerRow` bytes a row. */
export function rasterCommand(bytesPerRow: number, dots: Uint8Array): Uint8Array {
  const rows = dots.length / bytesPerRow
  return joinBytes([Uint8Array.of(0x1d, 0x76, 0x30, 0x00, ...twoBytes(bytesPerRow), ...twoBytes(rows)), dots])
}

/** The printer draws the code itself. */
export function qrCommand(text: string, dotsPerSquare: number): string {
  const [low = 0, high = 0] = twoBytes(text.length + 3)
  return [
    `\x1d(k\x03\x001C${String.fromCharCode(dotsPerSquare)}`,
    '\x1d(k\x03\x001E1',
    `\x1d(k${String.fromCharCode(low, high)}1P0${text}`,
    '\x1d(k\x03\x001Q0',
  ].join('')
}
