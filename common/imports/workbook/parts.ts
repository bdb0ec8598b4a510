import { strFromU8, type Unzipped, unzipSync, zipSync } from 'fflate'
import { SaxesParser } from 'saxes'
import { Refusal } from '../../refusal'

export const MIB = 1024 * 1024
export const NO_WORKBOOK = 'Choose an Excel .xlsx workbook. Old .xls files must be saved as .xlsx first.'

/** The files inside a workbook, by path. */
export type Parts = Unzipped

interface Unpacking {
  wanted?: (path: string) => boolean
  mostEach?: number
  mostInAll?: number
  tooLarge: string
}

/** Sizes are tested before anything is unpacked, and no part grows beyond the size that it states. */
export function unpack(
  bytes: Uint8Array,
  { wanted = () => true, mostEach = 32 * MIB, mostInAll = 256 * MIB, tooLarge }: Unpacking,
): Parts {
  let inAll = 0
  try {
    return unzipSync(bytes, {
      filter({ name, size, originalSize, compression }) {
        // The file is passed on to colleagues, whose programs may unpack it to disk.
        if (name.split(/[/\\]/).includes('..'))
          throw new Refusal('The workbook contains an unsafe file path.')
        if (!wanted(name)) return false
        const unpacked = compression === 0 ? size : originalSize
        inAll += unpacked
        if (unpacked > mostEach || inAll > mostInAll) throw new Refusal(tooLarge)
        return true
      },
    })
  } catch (cause) {
    throw cause instanceof Refusal ? cause : new Refusal(NO_WORKBOOK, { cause })
  }
}

export const pack = (parts: Parts) => zipSync(parts, { level: 0 })

type Attributes = Record<string, string>

interface XmlReader {
  open(name: string, attributes: Attributes): void
  close?(name: string): void
  text?(text: string): void
  /** Elements of this form, each whole in itself, go past the parser: a sheet is made of little else. */
  plain?: { form: RegExp; take(element: RegExpExecArray): void }
}

/** Elements are named without their prefix, which every program chooses for itself. A missing part is empty. */
export function readXml(
  part: Uint8Array | undefined,
  { open, close, text, plain }: XmlReader,
  invalid = 'The workbook contains invalid XML.',
): void {
  if (!part) return
  const localName = (name: string) => name.slice(name.indexOf(':') + 1)
  const parser = new SaxesParser({ xmlns: false, position: false })
  parser.on('error', cause => {
    throw new Refusal(invalid, { cause })
  })
  parser.on('opentag', tag => open(localName(tag.name), tag.attributes))
  if (close) parser.on('closetag', tag => close(localName(tag.name)))
  if (text) {
    parser.on('text', text)
    parser.on('cdata', text)
  }
  const xml = strFromU8(part)
  let done = 0
  // What stands in a comment is no element.
  if (plain && !xml.includes('<!'))
    for (const element of xml.matchAll(plain.form)) {
      if (element.index > done) parser.write(xml.slice(done, element.index))
      plain.take(element)
      done = element.index + element[0].length
    }
  parser.write(xml.slice(done)).close()
}

/** Such as `r:id`, under any prefix. */
export const prefixed = (attributes: Attributes, name: string) =>
  Object.entries(attributes).find(([key]) => key.endsWith(`:${name}`))?.[1] ?? ''

/** `folder` is empty or ends with a slash. */
export function resolveTarget(folder: string, target: string): string {
  const path: string[] = []
  for (const segment of (target.startsWith('/') ? target : folder + target).split('/')) {
    if (segment === '..') path.pop()
    else if (segment && segment !== '.') path.push(segment)
  }
  return path.join('/')
}

/** The paths that a part refers to, by their ids. */
export function readRelationships(parts: Parts, path: string): Map<string, string> {
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  const targets = new Map<string, string>()
  readXml(parts[`${folder}_rels/${path.slice(folder.length)}.rels`], {
    open(name, { Id, Target, TargetMode }) {
      if (name === 'Relationship' && Id && Target && TargetMode !== 'External')
        targets.set(Id, resolveTarget(folder, Target))
    },
  })
  return targets
}

/** Also of a whole reference, such as "AB12". */
export function columnLettersToNumber(letters: string): number {
  let number = 0
  for (let place = 0; letters.charCodeAt(place) >= 65; place++)
    number = number * 26 + (letters.charCodeAt(place) & 31)
  return number
}

export function columnNumberToLetters(number: number): string {
  if (number < 1) return ''
  return columnNumberToLetters(Math.floor((number - 1) / 26)) + String.fromCharCode(65 + ((number - 1) % 26))
}

export const LAST_COLUMN = 16_384
export const rowOfRef = (ref: string) => Number(ref.replace(/^\D+/, ''))
