import { Refusal } from '../../../../common/refusal'

/** Spreadsheet programs write UTF-8, UTF-16 with its mark, or the old code page of Windows. */
function decode(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

function delimiterOf(text: string, headerRow: number): string {
  const headings = (text.split(/\r\n?|\n/, headerRow).at(-1) ?? '').replace(/"[^"]*"/g, '')
  const countOf = (sign: string) => headings.split(sign).length
  return [',', ';', '\t'].reduce((best, sign) => (countOf(sign) > countOf(best) ? sign : best))
}

/** The rows of a CSV or TSV file by their number, with their cells from place 1 on. Cells stay text: "00123". */
export function* readDelimited(
  bytes: Uint8Array,
  isTabbed: boolean,
  headerRow: number,
): Generator<[number, string[]]> {
  const text = decode(bytes)
  const delimiter = isTabbed ? '\t' : delimiterOf(text, headerRow)
  const cell = new RegExp(
    `(?:"([^"]*(?:""[^"]*)*)"|([^${delimiter}\\r\\n]*))(${delimiter}|\\r\\n?|\\n|$)`,
    'y',
  )
  for (let row = 1; cell.lastIndex < text.length; row++) {
    const cells = ['']
    for (let end: string | undefined = delimiter; end === delimiter; ) {
      const [, quoted, plain = '', ending] = cell.exec(text) ?? []
      // In a CSV file it would shift the cells behind it; pasted rows hold such texts as they are.
      if (!isTabbed && plain.startsWith('"'))
        throw new Refusal(`Row ${row} has a quotation mark that is not closed at the end of its cell.`)
      cells.push(quoted?.replaceAll('""', '"') ?? plain)
      end = ending
    }
    yield [row, cells]
  }
}
