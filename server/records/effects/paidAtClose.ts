import { isDeepStrictEqual } from 'node:util'
import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { extractRegisterNumber } from '../../../common/register/registers'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { plainText } from '../../../common/text/cleanText'
import { type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import { findAlike } from './find'
import { transactions } from './ledger'
import { isClosed } from './registers'

/**
 * A close has booked what the drawer paid to staff and suppliers. Whoever corrects or deletes such an expense later means
 * those rows too: a supplier would count as paid, or be owed what he got.
 */
export async function correctPaidAtClose(
  records: RecordWriter,
  before: ShopRecord,
  after: ShopRecord,
): Promise<void> {
  const [was, is] = [paidOf(before), paidOf(after)]
  if (!was || isDeepStrictEqual(was, is)) return
  const key = `exp:${before.local_id ?? before.id}`
  const rows = await records.query<RecordRow>(
    `select * from transactions
      where business_id = $1 and data->>'closed_stretch' is not null and deleted_at is null
        and right(data->>'notes', $2::int) = $3`,
    [before.business_id, key.length + 3, ` · ${key}`],
  )
  if (rows.length === 0) return
  const [register] = await findAlike(records, 'cash_registers', before, {
    register_number: extractRegisterNumber(before),
  })
  const cents = is?.kind === was.kind ? is.cents : 0
  // A recalled register books by itself what is paid beyond that.
  if (cents > was.cents && register && !isClosed(register)) return

  for (const row of rows) {
    const record = toRecord<'transactions'>(row)
    const isWhole = readCents(record.amount) === was.cents
    const changes = {
      ...(cents === 0 && { deleted_at: records.time.toISOString() }),
      ...(cents > 0 && isWhole && { amount: toRupees(cents) }),
      ...(cents > 0 && record.type !== 'Income' && is?.payee),
    }
    const [changed] = await records.updateAll('transactions', [{ record, changes }])
    if (changed) await transactions.afterChange?.(records, record, changed)
  }
  const booked = Object(register?.close_postings)
  const corrected = Object.keys(booked).filter(
    name => name.endsWith(key) && readCents(booked[name]) === was.cents,
  )
  const close_postings = {
    ...booked,
    ...Object.fromEntries(corrected.map(name => [name, toRupees(cents)])),
  }
  if (register) await records.updateAll('cash_registers', [{ record: register, changes: { close_postings } }])
}

/** What the drawer paid with an expense, and to whom. */
function paidOf(expense: ShopRecord) {
  const { supplier_id, vendor_name, employee_id, employee_name } = expense
  const kind = plainText(expense.category)
  const payee = {
    salary: { employee_id, employee_name, reference: employee_name },
    'supplier payment': { supplier_id, supplier_name: vendor_name, reference: vendor_name },
  }[kind]
  const isCash = normalizePaymentMethod(expense.payment_method) === 'cash'
  return payee && isCash && !expense.deleted_at ? { kind, cents: readCents(expense.amount), payee } : null
}
