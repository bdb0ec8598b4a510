/*
 * Works out the account of one register session from the rows on this device. The register is
 * settled first, then its rows are collected and summed, and voucher codes are filtered last.
 * Reads go through a `source`, so the same path serves a plain read and one inside a caller's
 * transaction.
 */
import type { Kind } from '../../../common/records/kinds'
import {
  type RegisterFigures,
  type RegisterRecords,
  summarizeRegister,
} from '../../../common/register/registerSummary'
import { getApiDateTimeMs } from '../../../common/time/time'
import { PENDING_SALES, type TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { readRowsSince } from '../records/recordsSince'
import { newestSales } from '../sales/newestSales'
import { type PendingSale, withPaidEdits } from '../sales/pending/records'
import { asPermitted } from '../vouchers/hideCodes'
import { getCurrentSession } from './currentSession'
import { isOpenRegister } from './openRegisters'
import { readPartPayments, withPartPayments } from './partPayments'
import type { RegisterSession } from './session'

export interface RegisterSessionSummary extends RegisterFigures {
  session: RegisterSession
}

type Source = Pick<WriteTransaction, 'getAllByIndex'>

/** The account of a register session, by default of the current one; null when there is none. */
export async function getSessionSummary(
  session?: RegisterSession | null,
): Promise<RegisterSessionSummary | null> {
  const found = session ?? (await getCurrentSession())
  if (!found) return null
  // Part payments are merged in before the figures are read, since those are computed from
  // `register`, not `found`. A register that is no longer open is taken as stored.
  const register = isOpenRegister(found) ? withPartPayments(found, await readPartPayments(found)) : found
  return withoutCodes({ session: register, ...(await readFigures(register)) })
}

/** Whoever may not see vouchers reads no code with which anybody could pay. */
export async function withoutCodes(summary: RegisterSessionSummary): Promise<RegisterSessionSummary> {
  // Only this field goes through the permission check. Its result is spread last, so it replaces
  // the summary's own.
  const { giftVouchersSold } = summary
  return { ...summary, ...(await asPermitted({ giftVouchersSold })) }
}

/** Also from within the transaction that closes the register: then no sale can slip in between. */
export async function readFigures(
  register: RegisterSession,
  source: Source = { getAllByIndex },
): Promise<RegisterFigures> {
  return summarizeRegister({ ...register }, await readRegisterRecords(register, source))
}

export async function readRegisterRecords(
  register: RegisterSession,
  source: Source,
): Promise<RegisterRecords> {
  const openedAt = getApiDateTimeMs(register.opened_at)
  // The read is bounded by branch and opening time, not by register; `summarizeRegister` gets the
  // register beside the rows.
  const read = <K extends Kind>(kind: K) => readRowsSince(kind, Number(register.branch_id), openedAt, source)
  // Read with no bound of branch or time, unlike the other kinds.
  const readPending = async () =>
    source.getAllByIndex<PendingSale & TableRow>('tables', 'table', PENDING_SALES)
  const [sales, pending, expenses, exchangeTokens, customerPayments] = await Promise.all([
    read('sales'),
    readPending(),
    read('expenses'),
    read('exchange_tokens'),
    read('customer_payments'),
  ])
  // Sales pass through `newestSales` before the pending edits are laid over them.
  return { sales: withPaidEdits(newestSales(sales), pending), expenses, exchangeTokens, customerPayments }
}
