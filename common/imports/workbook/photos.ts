/*
 * Tells which picture belongs to which row of a sheet, and unpacks a single picture when it is
 * asked for. The search goes from the sheet's relationships to its drawings, and from each
 * drawing's own relationships to the picture paths, which are matched with the anchors by id. It
 * yields paths alone; the bytes are taken later from the whole package.
 */
import { MIB, type Parts, prefixed, readRelationships, readXml, unpack } from './parts'

export const MOST_PHOTO_BYTES = 12 * MIB

export const isPhotoPath = (path: string) => /^xl\/media\/[^/\\]+\.(png|jpe?g|webp)$/i.test(path)

export const photoType = (path: string) =>
  `image/${/\.(png|webp)$/i.exec(path)?.[1]?.toLowerCase() ?? 'jpeg'}`

/** Unpacks this one photo and nothing else. */
export function readPhoto(bytes: Uint8Array, path: string): File | null {
  // Null stands for a path that is no photo or is not in the package; a photo over the limit
  // throws a Refusal instead.
  if (!isPhotoPath(path)) return null
  const photo = unpack(bytes, {
    wanted: name => name === path,
    mostEach: MOST_PHOTO_BYTES,
    tooLarge: 'Product photo exceeds 12 MB. Uncheck photos or use a smaller image.',
  })[path]
  if (!photo) return null
  return new File([new Uint8Array(photo)], path.slice(path.lastIndexOf('/') + 1), { type: photoType(path) })
}

/** The path of the first picture that begins in each row. */
export function findRowPhotos(parts: Parts, sheetPath: string, drawingIds: string[]): Map<number, string> {
  const photos = new Map<number, string>()
  const targets = readRelationships(parts, sheetPath)
  for (const drawing of new Set(drawingIds.flatMap(id => targets.get(id) ?? []))) {
    const pictures = readRelationships(parts, drawing)
    const anchors = readAnchors(parts[drawing])
    // Within one drawing a two-cell anchor wins its row over a one-cell anchor, whichever comes
    // first in the XML.
    for (const kind of ['twoCellAnchor', 'oneCellAnchor'])
      for (const anchor of anchors) {
        // Anchors count rows from 0, so "1" is row 2 of the sheet.
        const row = Number.parseInt(anchor.fromRow, 10) + 1
        const path = pictures.get(anchor.pictureId) ?? ''
        if (anchor.kind === kind && /\.(png|jpe?g|webp)$/i.test(path) && !photos.has(row))
          photos.set(row, path)
      }
  }
  return photos
}

function readAnchors(drawing: Uint8Array | undefined) {
  const anchors: { kind: string; fromRow: string; pictureId: string }[] = []
  const within: string[] = []
  readXml(drawing, {
    open(name, attributes) {
      within.push(name)
      if (name.endsWith('Anchor')) anchors.push({ kind: name, fromRow: '', pictureId: '' })
      const anchor = anchors.at(-1)
      if (anchor && name === 'blip') anchor.pictureId ||= prefixed(attributes, 'embed')
    },
    close: () => within.pop(),
    text(text) {
      const anchor = anchors.at(-1)
      // A two-cell anchor also has a `row` in its `to`, so the parent element is tested. Text may
      // arrive in pieces and is joined.
      if (anchor && within.at(-1) === 'row' && within.at(-2) === 'from') anchor.fromRow += text
    },
  })
  return anchors
}
