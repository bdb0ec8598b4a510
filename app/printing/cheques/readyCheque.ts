/*
 * Turns a transaction of the ledger into the plain texts that a waiting cheque holds.
 */
import { firstText } from '../../../common/text/cleanText'
import { formatSlDateYmd } from '../../../common/time/time'
import type { LedgerTransaction } from '../../data/ledger/transactions'
import { keyOf } from '../../data/records/links'
import type { ReadyCheque } from './batch/rows'

/**
 * A date such as 2026-03-05T10:00 is cut to 2026-03-05, and one without such a start becomes the
 * current day. A missing amount becomes an empty text.
 */
export const toReadyCheque = (row: LedgerTransaction): ReadyCheque => ({
  key: keyOf(row),
  amount: String(row.amount ?? ''),
  date: /^\d{4}-\d{2}-\d{2}/.exec(row.date)?.[0] ?? formatSlDateYmd(),
  bankName: firstText(row.bank_name),
  supplierName: firstText(row.supplier_name),
  notes: firstText(row.notes),
})
