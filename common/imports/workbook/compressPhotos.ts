/*
 * Shrinks the PNG and JPEG photos of a workbook through a converter that the caller supplies, and
 * gives back a whole package. Each photo that gets smaller moves to a new .jpg path, and the old
 * and new paths are collected in one map. After the last photo that map drives the edits to the
 * content types and to the relationship parts, so that the references follow the files.
 */
import { strFromU8, strToU8 } from 'fflate'
import { newLocalId } from '../../records/ids'
import { type Parts, pack, readXml, resolveTarget, unpack } from './parts'
import { isPhotoPath, photoType } from './photos'

const CONTENT_TYPES = '[Content_Types].xml'

/** The workbook with smaller photos, or the same bytes when that gains nothing. */
export async function compressWorkbookPhotos(
  bytes: Uint8Array,
  toJpeg: (photo: Uint8Array, type: string) => Promise<Uint8Array>,
): Promise<Uint8Array> {
  const parts = unpack(bytes, { tooLarge: 'Workbook is too large to compress on this device.' })
  const renamed = new Map<string, string>()
  // The entries are listed before the loop starts, so photos added under new paths are not
  // converted again.
  for (const [path, photo] of Object.entries(parts)) {
    if (!isPhotoPath(path) || photoType(path) === 'image/webp') continue
    // One photo that this device cannot read must not keep the list from the others.
    const jpeg = await toJpeg(photo, photoType(path)).catch(error => {
      console.warn(`[Imports] ${path} stays as it is`, error)
      return photo
    })
    // A photo that failed comes back as itself, so its equal length leads here too and its path
    // and type stay.
    if (jpeg.length >= photo.length) continue
    const newPath = `xl/media/tavro-shared-${newLocalId()}.jpg`
    parts[newPath] = new Uint8Array(jpeg)
    delete parts[path]
    renamed.set(path, newPath)
  }
  if (renamed.size > 0) {
    renameContentTypes(parts, renamed)
    for (const path of Object.keys(parts)) if (path.endsWith('.rels')) renameTargets(parts, path, renamed)
  }
  const packed = pack(parts)
  // Packing stores the parts uncompressed, so the XML can grow by more than the photos saved.
  return packed.length < bytes.length ? packed : bytes
}

function edit(parts: Parts, path: string, change: (xml: string) => string): void {
  const xml = strFromU8(parts[path] ?? new Uint8Array())
  const changed = change(xml)
  if (changed !== xml) parts[path] = strToU8(changed)
}

function renameContentTypes(parts: Parts, renamed: Map<string, string>): void {
  // Nothing is read here: the parser has malformed XML refused before the patterns below edit it
  // as text.
  readXml(parts[CONTENT_TYPES] ?? new Uint8Array(), { open() {} }, 'Invalid workbook image content types.')
  edit(parts, CONTENT_TYPES, xml =>
    xml
      // An extension may be declared only once.
      .replace(/<(?:[\w.-]+:)?Default\s[^>]*Extension=["']jpg["'][^>]*\/>/gi, '')
      .replace(/<\/((?:[\w.-]+:)?)Types\s*>/, '<$1Default Extension="jpg" ContentType="image/jpeg"/>$&')
      .replace(
        /<((?:[\w.-]+:)?Override)\s[^>]*PartName=["']\/?([^"']*)[^>]*?(\/?)>/g,
        (whole, name, path, end) =>
          renamed.has(path)
            ? `<${name} PartName="/${renamed.get(path)}" ContentType="image/jpeg"${end}>`
            : whole,
      ),
  )
}

function renameTargets(parts: Parts, path: string, renamed: Map<string, string>): void {
  // For `xl/drawings/_rels/drawing1.xml.rels` this is `xl/drawings/`, from which
  // `../media/image1.png` leads to `xl/media/image1.png`.
  const folder = path.slice(0, Math.max(0, path.lastIndexOf('_rels/')))
  edit(parts, path, xml =>
    xml.replace(/(\sTarget\s*=\s*)(["'])(.*?)\2/g, (whole, start, quote, target) => {
      // A target with a scheme, such as `https:`, is no path in the package. The new target begins
      // with a slash, so it holds from any folder.
      const newPath = !/^[a-z][\w+.-]*:/i.test(target) && renamed.get(resolveTarget(folder, target))
      return newPath ? `${start}${quote}/${newPath}${quote}` : whole
    }),
  )
}
