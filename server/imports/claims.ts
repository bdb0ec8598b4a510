import type { z } from 'zod'
import { type ImportProgressEntry, ROW_REMOVED, receiptInScope } from '../../common/imports/receipts'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { findPersonName } from '../records/effects/firstSum'
import type { claimForm, StateChange } from './forms'
import { type FileKey, lockFile, OF_FILE, requireRoom } from './state'

interface ClaimedRow {
  progress: ImportProgressEntry | null
  receipt_revision: number
  open_token: string | null
  claimed_by: number | null
}

/** One device at a time holds a row, until its receipt comes, it gives the row back, or a day has passed. */
export async function claimRow(
  tx: Queries,
  key: FileKey,
  personId: number,
  claim: z.infer<typeof claimForm>,
) {
  await lockFile(tx, key)
  const [row] = await tx.query<ClaimedRow>(
    `select progress, receipt_revision, claimed_by, case when claimed_until > now() then claim_token end as open_token
       from import_rows where ${OF_FILE} and row_id = $3`,
    [...key, claim.row_id],
  )
  if (!row) throw new Refusal(404, 'This item is no longer in the selected Excel file.')
  const receipts = row.progress?.receipts ?? []
  // Its first answer was lost.
  if (row.open_token === claim.token || receipts.some(one => one.shared_claim === claim.token)) return

  if (row.progress?.removed) throw new Refusal(409, ROW_REMOVED)
  if (row.open_token) {
    const holder = await findPersonName(tx, row.claimed_by ?? 0)
    const message = `${holder ?? 'Somebody'} is importing this item on another device. Refresh and try again.`
    throw new Refusal(409, message)
  }
  // More units than listed may always be imported, so only this tells a second press from a second delivery.
  const isUnseen = row.receipt_revision > (claim.revision ?? 0)
  const hasProduct = claim.mode === 'create' && receipts.some(one => receiptInScope(one, claim.destination))
  if (isUnseen || hasProduct)
    throw new Refusal(
      409,
      'Units of this item were imported meanwhile. Return to the list and check what remains.',
    )

  await requireRoom(tx, key)
  await tx.query(
    `update import_rows set claim_token = $4, claimed_by = $5, claimed_until = now() + interval '24 hours'
      where ${OF_FILE} and row_id = $3`,
    [...key, claim.row_id, claim.token, personId],
  )
}

/** Whether each of these receipts belongs to the claim that this person was the last to make of its row. */
export async function areOfOwnClaims(
  queries: Queries,
  key: FileKey,
  personId: number,
  progress: NonNullable<StateChange['progress']>,
): Promise<boolean> {
  const rows = await queries.query<{ row_id: string; claim_token: string }>(
    `select row_id, claim_token from import_rows where ${OF_FILE} and claimed_by = $3`,
    [...key, personId],
  )
  const tokens = new Map(rows.map(row => [row.row_id, row.claim_token]))
  return Object.entries(progress).every(([rowId, { receipts = [] }]) =>
    receipts.every(({ shared_claim }) => shared_claim && shared_claim === tokens.get(rowId)),
  )
}

export async function releaseRow(
  queries: Queries,
  key: FileKey,
  rowId: string,
  token: string,
): Promise<void> {
  await queries.query(
    `update import_rows set claimed_until = null where ${OF_FILE} and row_id = $3 and claim_token = $4`,
    [...key, rowId, token],
  )
}
