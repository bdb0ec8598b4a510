/*
 * Turns the dots that readEscPos collected into a PNG with one bit per pixel and a white margin.
 * Rows become scanlines, which are compressed together and wrapped in chunks.
 */
import { crc32, deflateSync } from 'node:zlib'
import type { Slip } from './readEscPos'

const MARGIN = 16

const fourBytes = (number: number) => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(number >>> 0)
  return bytes
}

function chunk(name: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(name), data])
  // The checksum covers the name and the data, but not the length before them.
  return Buffer.concat([fourBytes(data.length), body, fourBytes(crc32(body))])
}

/** The drawn part of a slip as a picture to look at, on white paper. */
export function toPng({ dots }: Slip): Buffer {
  const bytesPerRow = dots.width / 8 + 2 * (MARGIN / 8)
  // Each PNG scanline starts with a filter byte, 0 for none; the rest is white.
  const blank = Buffer.alloc(1 + bytesPerRow, 0xff).fill(0, 0, 1)
  const rows = dots.rows.map(row => {
    const line = Buffer.from(blank)
    // A set bit is black to the printer but white in the PNG, so 0xf0 becomes 0x0f.
    for (const [index, byte] of row.entries()) line[1 + MARGIN / 8 + index] = ~byte & 0xff
    return line
  })
  const margin = Array<Buffer>(MARGIN).fill(blank)
  const height = rows.length + 2 * MARGIN
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', Buffer.concat([fourBytes(bytesPerRow * 8), fourBytes(height), Buffer.of(1, 0, 0, 0, 0)])),
    chunk('IDAT', deflateSync(Buffer.concat([...margin, ...rows, ...margin]))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
