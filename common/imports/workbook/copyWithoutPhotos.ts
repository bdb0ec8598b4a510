import { strFromU8 } from 'fflate'
import { isPhotoPath } from './photos'

/** Of a zip package: the record at its end, an entry of the directory before that, and the head of a part. */
const END = { bytes: 22, mark: 0x06054b50, directoryAt: 16 }
const ENTRY = { bytes: 46, mark: 0x02014b50, packedSizeAt: 20, lengthsAt: [28, 30, 32], partAt: 42 }
const PART_HEAD_BYTES = 30

/**
 * A copy to read the cells from, with zeros where the photos lie. They are nearly all of a workbook, and copying them
 * would halt the screen. A package that is laid out unusually is copied whole.
 */
export function copyWithoutPhotos(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const copy = new Uint8Array(bytes.length)
  let done = 0
  for (const { from, to } of findPhotos(bytes).sort((a, b) => a.from - b.from)) {
    copy.set(bytes.subarray(done, from), done)
    done = Math.max(done, to)
  }
  copy.set(bytes.subarray(done), done)
  return copy
}

function findPhotos(bytes: Uint8Array): { from: number; to: number }[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const long = (at: number) => view.getUint32(at, true)
  const end = bytes.length - END.bytes
  if (end < 0 || long(end) !== END.mark) return []
  const directory = long(end + END.directoryAt)
  const photos = []
  for (let at = directory; at + ENTRY.bytes <= end && long(at) === ENTRY.mark; ) {
    const [name = 0, extra = 0, comment = 0] = ENTRY.lengthsAt.map(place => view.getUint16(at + place, true))
    const from = long(at + ENTRY.partAt) + PART_HEAD_BYTES
    const to = from + long(at + ENTRY.packedSizeAt)
    at += ENTRY.bytes
    if (to <= directory && isPhotoPath(strFromU8(bytes.subarray(at, at + name)))) photos.push({ from, to })
    at += name + extra + comment
  }
  return photos
}
