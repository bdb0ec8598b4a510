/*
 * Does one workbook job in a process of its own: it takes a single message, runs the function that
 * the message names, and sends back either a result or the text of a refusal. Reading turns an
 * uploaded file into rows, worksheets, photos and pieces of the file itself; writing joins such
 * pieces again and puts the state into the workbook. The types of question and answer are derived
 * from `JOBS`, so a changed job changes what its callers must give.
 */
import { readFileSync } from 'node:fs'
import { digestRows } from '../../common/imports/catalog'
import { detectColumnMapping } from '../../common/imports/columnMapping'
import type { SharedState } from '../../common/imports/fileSettings'
import type { ColumnMapping } from '../../common/imports/mappingFields'
import { unpack } from '../../common/imports/workbook/parts'
import { isPhotoPath, MOST_PHOTO_BYTES } from '../../common/imports/workbook/photos'
import { readGrids } from '../../common/imports/workbook/readGrids'
import { readLoadListWorkbook, toLoadListSheet } from '../../common/imports/workbook/readLoadList'
import { clearImportColumns, writeFileState } from '../../common/imports/workbook/writeBalance'
import { Refusal } from '../../common/refusal'
import { readSheet } from '../console/imports/reading/readSheet'
import { mappedFields } from './mappedFields'

const PIECE_BYTES = 2 * 1024 * 1024
const ROWS_AT_ONCE = 500
/** Excel itself allows 31 characters. Names of sheets and photos become keys, which have a limit of their own. */
const LONGEST_NAME = 200

/**
 * Works for arrays and bytes alike. 1200 rows at 500 give 0–500, 500–1000 and 1000–1200; an empty
 * list gives no portion at all.
 */
const portions = <List extends { length: number; slice(from: number, to: number): List }>(
  list: List,
  size: number,
) =>
  Array.from({ length: Math.ceil(list.length / size) }, (_, place) =>
    list.slice(place * size, (place + 1) * size),
  )

/** Everything that is stored of an upload, ready for the database. */
function read({ path, isReset, mapping }: { path: string; isReset: boolean; mapping?: ColumnMapping }) {
  let bytes = new Uint8Array(readFileSync(path))
  // Must come before anything is read, so that the rows, the worksheets and the stored pieces all
  // stem from the cleared workbook.
  if (isReset) bytes = clearImportColumns(bytes, readLoadListWorkbook(bytes).sheets)
  const grids = readGrids(bytes)
  const names = grids.map(({ name }) => name)
  if (new Set(names).size < names.length || names.some(name => name.length > LONGEST_NAME))
    throw new Refusal('Give each worksheet a short name of its own.')
  // All of it, as writing the balance will: what fails then is refused now.
  const parts = unpack(bytes, { tooLarge: 'This workbook is too large when unpacked.' })
  // A photo that fails a condition is left out without refusing the upload. PostgreSQL cannot hold
  // a null character in text, hence the test of the name.
  const photos = Object.entries(parts).filter(
    ([name, photo]) =>
      isPhotoPath(name) &&
      /^[^\0]*$/.test(name) &&
      name.length <= LONGEST_NAME &&
      photo.length <= MOST_PHOTO_BYTES,
  )
  const sheets = grids.map(toLoadListSheet)
  const rows = sheets.flatMap(sheet =>
    sheet.rows.map(row => ({
      ...mappedFields(row, mapping),
      row_number: row.row,
      imported_before: Math.max(0, row.importSummary.imported),
      item: JSON.stringify({ ...row, sheetName: sheet.name }),
    })),
  )
  const worksheets = grids.map(({ name, headerRow, columns, rows }) => {
    const lines = rows.map(({ row, imagePath, merged, values }) => ({ row, imagePath, merged, values }))
    const json = JSON.stringify({ name, headerRow, columns, rows: lines })
    return { kind: 'sheet', name, bytes: new TextEncoder().encode(json) }
  })
  // A mapping that was given wins over the detected one, field by field. Pieces are named from
  // 1000 upwards so that sorting by text keeps their order: counted from 0, "10" would come before
  // "2".
  return {
    digest: digestRows(sheets),
    // Of all items: one alone may lack what gives the columns away, and would show another cost on the import page.
    mapping: { ...detectColumnMapping(sheets.flatMap(sheet => sheet.rows)), ...mapping },
    rowLists: portions(rows, ROWS_AT_ONCE).map(list => JSON.stringify(list)),
    contents: [
      ...portions(bytes, PIECE_BYTES).map((bytes, place) => ({
        kind: 'workbook',
        name: String(1000 + place),
        bytes,
      })),
      ...photos.map(([name, bytes]) => ({ kind: 'photo', name, bytes })),
      ...worksheets,
    ],
  }
}

/**
 * The pieces must arrive in their order, as they are joined just as they come.
 */
const write = ({ pieces, state }: { pieces: Uint8Array[]; state: SharedState }) =>
  writeFileState(new Uint8Array(Buffer.concat(pieces)), state)

const JOBS = { read, write, readSheet }
export type Jobs = typeof JOBS

/** What `runWorkbookJob` asks for, and gets. */
export interface Asked<Job extends keyof Jobs = keyof Jobs> {
  job: Job
  given: Parameters<Jobs[Job]>[0]
}
export type Answer<Job extends keyof Jobs> = { result: ReturnType<Jobs[Job]> } | { refusal: string }

process.once('message', ({ job, given }: Asked) => {
  try {
    // TypeScript cannot tell that `given` belongs to this very `job`, so the parameter is typed as
    // `never` and the argument is cast.
    const run: (given: never) => unknown = JOBS[job]
    process.send?.({ result: run(given as never) }) // of the same job
  } catch (error) {
    // Any other error is no answer for the user: it is thrown on, and no message is sent.
    if (!(error instanceof Refusal)) throw error
    process.send?.({ refusal: error.message })
  }
})
process.once('disconnect', () => process.exit())
