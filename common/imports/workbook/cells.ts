import { Refusal } from '../../refusal'
import { columnLettersToNumber, LAST_COLUMN, prefixed, readXml, rowOfRef } from './parts'

/** A few bytes can name a merge or a cell far away. What they cost in memory is bounded by this. */
export const MOST_CELLS = 1_000_000
const MOST_MERGED_ROWS = 2000

/** One number for a cell, as the key of a map. */
export const cellKey = (row: number, column: number) => row * LAST_COLUMN + column - 1

/** A number or a shared string, as nearly every cell is written. */
const PLAIN_CELL = /<c r="([A-Z]{1,3})\d+"(?: s="(\d+)")?(?: t="([ns])")?(?:\/>|><v>([\d.E+-]*)<\/v><\/c>)/g

export interface Cells {
  /** By row and column number, without the empty ones. */
  texts: Map<number, string[]>
  /** The numbers of the columns that hold anything. */
  usedColumns: Set<number>
  errors: Set<number>
  /** The top row, for each cell that lies under a vertical merge. */
  mergedUnder: Map<number, number>
  drawingIds: string[]
}

export function readSharedStrings(part: Uint8Array | undefined): string[] {
  const strings: string[] = []
  let isText = false
  readXml(part, {
    open(name) {
      if (name === 'si') strings.push('')
      isText = name === 't'
    },
    close() {
      isText = false
    },
    text(text) {
      if (isText) strings[strings.length - 1] += text
    },
  })
  return strings
}

/** `numberText` words a stored number by the style of its cell. */
export function readCells(
  part: Uint8Array,
  sharedStrings: string[],
  numberText = (stored: string, _style: number) => stored,
): Cells {
  const cells: Cells = {
    texts: new Map(),
    usedColumns: new Set(),
    errors: new Set(),
    mergedUnder: new Map(),
    drawingIds: [],
  }
  let [row, column, type, content, isContent, mergedInAll] = [0, 0, '', '', false, 0]
  let style = 0
  let rowTexts: string[] = []

  function addMerge(range: string): void {
    const [from = '', to = from] = range.split(':')
    const [merged, top, bottom] = [columnLettersToNumber(from), rowOfRef(from), rowOfRef(to)]
    if (merged !== columnLettersToNumber(to) || !(bottom > top)) return
    mergedInAll += bottom - top
    if (bottom - top > MOST_MERGED_ROWS || mergedInAll > MOST_CELLS)
      throw new Refusal('Merged range is too large.')
    for (let down = 1; down <= bottom - top; down++) cells.mergedUnder.set(cellKey(top + down, merged), top)
  }

  function addCell(): void {
    if (content === '' || column > LAST_COLUMN) return
    if (type === '' || type === 'n') content = numberText(content, style)
    const text = type === 's' ? sharedStrings[Number(content)] : content
    if (!text) return
    rowTexts[column] = text
    cells.usedColumns.add(column)
    if (type === 'e') cells.errors.add(cellKey(row, column))
  }

  readXml(part, {
    plain: {
      form: PLAIN_CELL,
      take([, letters = '', styled = '0', typed = '', value = '']) {
        column = columnLettersToNumber(letters)
        style = Number(styled)
        type = typed
        content = value
        addCell()
      },
    },
    open(name, attributes) {
      // Rows and cells may leave out their place: it is then the next one.
      if (name === 'c') {
        column = columnLettersToNumber(attributes.r ?? '') || column + 1
        type = attributes.t ?? ''
        style = Number(attributes.s ?? 0)
        content = ''
      } else if (name === 'row') {
        row = Number(attributes.r) || row + 1
        column = 0
        rowTexts = []
        cells.texts.set(row, rowTexts)
      } else if (name === 'mergeCell') addMerge(attributes.ref ?? '')
      else if (name === 'drawing') cells.drawingIds.push(prefixed(attributes, 'id'))
      isContent = name === (type === 'inlineStr' ? 't' : 'v')
    },
    text(text) {
      if (isContent) content += text
    },
    close(name) {
      isContent = false
      if (name === 'c') addCell()
    },
  })
  return cells
}
