/*
 * Turns the bytes of a workbook into grids of plain texts, one for each sheet that has a load list
 * header. The XML parts are unpacked under size limits, the sheets are found through the
 * workbook's relationships, and their cells are read with the shared strings. Each headed sheet is
 * then laid out with its photos, while one budget of cells and characters runs down across all
 * sheets. Merged cells repeat the value of their top row, and each row records where such a value
 * came from.
 */
import { sumOf } from '../../money'
import { Refusal } from '../../refusal'
import type { CatalogWorksheet } from '../catalog'
import { MOST_WORKBOOK_BYTES, normalizeHeader, WORKBOOK_TOO_LARGE } from '../loadList'
import { type Cells, cellKey, MOST_CELLS, readCells, readSharedStrings } from './cells'
import {
  columnNumberToLetters,
  MIB,
  NO_WORKBOOK,
  prefixed,
  readRelationships,
  readXml,
  unpack,
} from './parts'
import { findRowPhotos } from './photos'

const XML_TOO_LARGE = 'Workbook XML is too large to process safely on this device.'
const MOST_ROWS = 5000
/** Each page of items brings some thirty of them, whole. */
const MOST_ROW_CHARACTERS = 100_000
const [B, C, D, S] = [2, 3, 4, 19]

export type GridRow = CatalogWorksheet['rows'][number] & {
  /** The letters of its error cells. */
  errors: string[]
  /** Also that of the top row of a merged description. */
  itemImagePath: string
}

/** A sheet with a load list, as plain texts: the form that passes fastest from a worker to the screen. */
export interface Grid extends CatalogWorksheet {
  path: string
  rows: GridRow[]
}

export function readGrids(bytes: Uint8Array): Grid[] {
  if (bytes.length > MOST_WORKBOOK_BYTES) throw new Refusal(WORKBOOK_TOO_LARGE)
  const parts = unpack(bytes, {
    wanted: path => path === '[Content_Types].xml' || /^xl\/.*\.(xml|rels)$/.test(path),
    mostEach: 12 * MIB,
    mostInAll: 32 * MIB,
    tooLarge: XML_TOO_LARGE,
  })
  if (!parts['xl/workbook.xml']) throw new Refusal(NO_WORKBOOK)
  const sharedStrings = readSharedStrings(parts['xl/sharedStrings.xml'])
  const targets = readRelationships(parts, 'xl/workbook.xml')
  const names = new Map<string, string>()
  readXml(parts['xl/workbook.xml'], {
    open(element, attributes) {
      const path = element === 'sheet' && targets.get(prefixed(attributes, 'id'))
      // A sheet counts when its part was really unpacked. The map keeps the order of the workbook,
      // and so do the grids.
      if (path && Object.hasOwn(parts, path)) names.set(path, attributes.name ?? '')
    },
  })

  // One long shared text may stand in every cell, and one label above every value.
  const left = { cells: MOST_CELLS, characters: 8 * MIB }
  // The budget is spent while the rows are being built, so an oversized workbook stops midway
  // instead of after the memory is taken.
  const spend = (cells: number, characters: number) => {
    left.cells -= cells
    left.characters -= characters
    if (left.cells < 0 || left.characters < 0) throw new Refusal(XML_TOO_LARGE)
  }

  const grids = [...names].flatMap(([path, name]) => {
    const cells = readCells(parts[path] ?? new Uint8Array(), sharedStrings)
    // The cut at 200 characters bounds the work on long cells, for each row is tried until a
    // header is found.
    const isHeaded = (row: number, column: number, header: string) =>
      normalizeHeader(displayText(cells, row, column).slice(0, 200)) === header
    const headerRow = [...cells.texts.keys()].find(
      row => isHeaded(row, B, 'itemno') && isHeaded(row, D, 'description'),
    )
    if (headerRow === undefined) return []
    if (cells.texts.size > MOST_ROWS) throw new Refusal('Please split load lists with more than 5,000 rows.')
    // The name is charged once for each row because every item repeats it in its id and notes.
    spend(0, name.length * cells.texts.size)
    return {
      name,
      path,
      headerRow,
      ...layOut(cells, headerRow, findRowPhotos(parts, path, cells.drawingIds), spend),
    }
  })
  if (grids.length === 0)
    throw new Refusal('No load list found. Expected ITEM NO in column B and DESCRIPTION in column D')
  return grids
}

/**
 * The row whose cell speaks for this one: the top of its merge, or the row itself when nothing is
 * merged over it.
 */
const topRow = (cells: Cells, row: number, column: number) =>
  cells.mergedUnder.get(cellKey(row, column)) ?? row

/**
 * An error cell counts as empty here, so it can be neither a header nor a label.
 */
function displayText(cells: Cells, row: number, column: number): string {
  const top = topRow(cells, row, column)
  return cells.errors.has(cellKey(top, column)) ? '' : (cells.texts.get(top)?.[column] ?? '')
}

function layOut(
  cells: Cells,
  headerRow: number,
  photos: Map<number, string>,
  spend: (cells: number, characters: number) => void,
): Pick<Grid, 'columns' | 'rows'> {
  // Columns A to S are present even when empty, and used columns beyond them join. A sheet that
  // uses B and X gets 1 to 19 and 24.
  const usual = Array.from({ length: S }, (_, place) => place + 1)
  const columns = [...new Set([...usual, ...cells.usedColumns])]
    .sort((a, b) => a - b)
    .map(number => {
      const letters = columnNumberToLetters(number)
      const label =
        displayText(cells, headerRow, number) || (number === S ? 'Clearing basis' : `Column ${letters}`)
      return { number, letters, label }
    })

  // A photo may lie anywhere in a merged photo cell. With C6:C8 merged and a picture in row 7, it
  // is filed under row 6, where rows 6, 7 and 8 all find it.
  const blockPhotos = new Map<number, string>()
  for (const [row, path] of photos) {
    const top = topRow(cells, row, C)
    if (!blockPhotos.has(top)) blockPhotos.set(top, path)
  }

  const rows = [...cells.texts].map(([row, texts]): GridRow => {
    const merged: Record<string, string> = {}
    const errors: string[] = []
    const values = columns.map(({ number, letters, label }) => {
      const top = topRow(cells, row, number)
      // With G2:G3 merged, row 3 gets `merged.G = 'G2'`, while row 2 gets no entry. Readers tell a
      // borrowed value from an own one by this.
      if (top !== row) merged[letters] = letters + top
      if (cells.errors.has(cellKey(top, number))) errors.push(letters)
      // Unlike in a label, the text of an error cell is kept; `errors` is what marks it as no real
      // value.
      const value = (top === row ? texts : cells.texts.get(top))?.[number] ?? ''
      spend(1, value.length + label.length)
      return value
    })
    if (sumOf(values, ({ length }) => length) > MOST_ROW_CHARACTERS) throw new Refusal(XML_TOO_LARGE)
    const imagePath = photos.get(row) ?? blockPhotos.get(topRow(cells, row, C)) ?? ''
    // The fallback to the merged description applies to the item alone, so `imagePath` stays true
    // to the photo column.
    const itemImagePath = imagePath || (photos.get(topRow(cells, row, D)) ?? '')
    return { row, imagePath, itemImagePath, merged, errors, values }
  })
  return { columns: columns.map(({ letters, label }) => [letters, label]), rows }
}
