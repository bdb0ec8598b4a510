/*
 * Turns an uploaded workbook into database rows and writes it out again with its current balance.
 * Storing first looks for a file already shared, has a workbook job read the upload before a
 * transaction opens, then inserts file, contents, rows and progress together. Deleting leaves a
 * record with the origin id, by which a later upload of the same workbook starts afresh under a
 * new id.
 */
import { randomUUID } from 'node:crypto'
import { isSameId } from '../../common/imports/receipts'
import { sumOf } from '../../common/money'
import type { Database, Queries } from '../database/database'
import type { Answering } from '../http/addressLimit'
import { countFile } from '../http/fileAllowance'
import { Refusal } from '../http/refusal'
import type { StateChange } from './forms'
import { MAPPED_COLUMNS } from './mappedFields'
import { changeState, type FileKey, lockFile, OF_FILE, readState } from './state'
import { runWorkbookJob } from './workbookJobs'

interface Upload {
  path: string
  name: string
  branchId: number
  state: StateChange
  sender: Answering
}

/** Gives the id under which the file is shared. One that is there already stays as it is. */
export async function storeFile(
  database: Database,
  [businessId, sentId]: FileKey,
  upload: Upload,
): Promise<string> {
  const [deleted] = await database.query<{ origin_id: string }>(
    `select origin_id from import_files_deleted where ${OF_FILE}`,
    [businessId, sentId],
  )
  // The origin outlives several deletions. If "list" is deleted, its next copy gets a random id
  // with origin "list", and deleting that copy passes "list" on again.
  const originId = deleted?.origin_id ?? sentId
  const findShared = async (queries: Queries) => {
    const [file] = await queries.query<{ file_id: string }>(
      'select file_id from import_files where business_id = $1 and (file_id = $2 or origin_id = $3)',
      [businessId, sentId, originId],
    )
    return file?.file_id
  }
  // Looked up before the workbook job, so a repeated upload costs one or two queries. The state
  // sent with it is then ignored.
  const known = await findShared(database)
  if (known) return known

  const { progress = {}, ...settings } = upload.state
  const isReset = deleted !== undefined
  const given = { path: upload.path, isReset, mapping: settings.columnMapping }
  const read = await runWorkbookJob('read', given)
  const sizeOf = (list: { length: number }[]) => sumOf(list, ({ length }) => length)
  const unpacked = read.contents.filter(({ kind }) => kind !== 'workbook').map(({ bytes }) => bytes)
  // The workbook was counted as it came. Its photos take as much again, and a small one can unpack into hundreds of megabytes.
  countFile(upload.sender, sizeOf(unpacked) + sizeOf(read.rowLists))
  const key: FileKey = [businessId, isReset ? randomUUID() : sentId]
  return database.transaction(async tx => {
    // A conflict returns no row, so an empty result means that another transaction has stored the
    // file.
    const [made] = await tx.query(
      `insert into import_files (business_id, file_id, origin_id, branch_id, name, rows_digest, settings)
       values ($1, $2, $3, $4, $5, $6, $7) on conflict do nothing returning 1`,
      [
        ...[...key, originId, upload.branchId, upload.name, read.digest],
        { ...settings, columnMapping: read.mapping, resetHistory: isReset },
      ],
    )
    // Another device was quicker.
    if (!made) return (await findShared(tx)) ?? sentId
    for (const { kind, name, bytes } of read.contents)
      await tx.query('insert into import_contents values ($1, $2, $3, $4, $5)', [...key, kind, name, bytes])
    // The `*` is matched by position: the order in MAPPED_COLUMNS must agree with the insert's
    // column list.
    for (const rows of read.rowLists)
      await tx.query(
        `insert into import_rows
           (business_id, file_id, row_id, code, code_order, name, quantity, row_number, imported_before, item)
         select $1, $2, * from json_to_recordset($3)
             as sent(${MAPPED_COLUMNS}, row_number bigint, imported_before double precision, item text)`,
        [...key, rows],
      )
    // Filters in place, so the progress passed on below no longer holds receipts of other
    // businesses.
    for (const entry of Object.values(progress))
      entry.receipts = entry.receipts?.filter(receipt => isSameId(receipt.business_id, businessId))
    // Runs in the same transaction, so if the progress is refused, the file is not stored either.
    if (!isReset) await changeState(tx, key, { progress })
    return key[1]
  })
}

/**
 * Needs a transaction, because the row lock must hold from the comparison to the delete. With the
 * file at revision 5, a device that sends 4 gets a 409.
 */
export async function deleteFile(tx: Queries, key: FileKey, revision: number): Promise<void> {
  const file = await lockFile(tx, key)
  if (file.revision !== revision)
    throw new Refusal(409, 'This file was changed on another device. Check it and delete it again.')
  await tx.query(`delete from import_files where ${OF_FILE}`, key)
  await tx.query('insert into import_files_deleted values ($1, $2, $3) on conflict do nothing', [
    ...key,
    file.origin_id,
  ])
}

export async function readContent(queries: Queries, key: FileKey, kind: 'sheet' | 'photo', name: string) {
  const [content] = await queries.query<{ bytes: Buffer }>(
    `select bytes from import_contents where ${OF_FILE} and kind = $3 and name = $4`,
    [...key, kind, name],
  )
  return content?.bytes
}

/** With the balance as it stands now. */
export async function writeWorkbook(queries: Queries, key: FileKey): Promise<Buffer> {
  // The workbook is stored in pieces, and the job gets them in the order of their names.
  const pieces = await queries.query<{ bytes: Buffer }>(
    `select bytes from import_contents where ${OF_FILE} and kind = 'workbook' order by name`,
    key,
  )
  const { state } = await readState(queries, key)
  const bytes = await runWorkbookJob('write', { pieces: pieces.map(piece => piece.bytes), state })
  // Wraps the same memory without copying. Offset and length matter because the array may be a
  // window into a larger buffer.
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
}
