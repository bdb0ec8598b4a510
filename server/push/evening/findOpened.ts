import { customerPhoneKey } from '../../../common/customers/balance'
import { readCents, sumOf } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { type RecordRow, toRecord } from '../../records/read'
import { ARE_OWNERS, hasNumberIn, isWithin, type Span, type Stray, type Strays } from './strays'

/** Whoever completes a name leaves what was there. A letter or two may begin anybody's. */
function isNameOf(...names: [unknown, unknown]): boolean {
  const [short = '', long = ''] = names.map(plainText).sort((one, other) => one.length - other.length)
  return short === long || (short.length > 2 && ` ${long}`.includes(` ${short}`))
}

/** But for a slip of the fingers. */
const isNumberOf = (one: unknown, other: string) =>
  [...String(one)].filter((digit, place) => digit !== other[place]).length <= 2

/**
 * What customers are said to have paid ahead, or not to owe any more: no drawer has had it. Nor does anybody owe what
 * another has bought, who has his name and number now.
 */
export async function findOpened(queries: Queries, span: Span): Promise<Strays[]> {
  const rows = await queries.query<RecordRow & { created_no: number; is_of_office: boolean }>(
    `select *, array[coalesce(data->>'sent_by', data->>'created_by', '')] ${ARE_OWNERS} as is_of_office
       from customers
      where business_id = $1 and change_no > $2
        and (created_no > $2 and created_no <= $3
             or ${hasNumberIn(`data->'opening_changes'`, '$[*].no', '$2', '$3')})
      order by id`,
    span,
  )
  const isNew = (no: unknown) => isWithin(span, no)
  const taken: Stray[] = []
  const renamed: Stray[] = []
  for (const row of rows) {
    const customer: ShopRecord = { ...toRecord<'customers'>(row), kind: 'customers', deleted_by: null }
    const changes = readStoredList<Fields>(customer.opening_changes)
    const lowered = sumOf(changes, ({ less }) => readCents(less))
    const lessBy = new Map<unknown, number>()
    if (isNew(row.created_no) && !row.is_of_office)
      lessBy.set(customer.sent_by ?? customer.created_by, -readCents(customer.opening_balance) - lowered)
    const owed = readCents(customer.current_balance)
    for (const { by: sent_by, less, customer_name, phone } of changes.filter(({ no }) => isNew(no))) {
      lessBy.set(sent_by, (lessBy.get(sent_by) ?? 0) + readCents(less))
      const isSame =
        isNameOf(customer_name, customer.customer_name) || isNumberOf(phone, customerPhoneKey(customer))
      if (customer_name && phone && !isSame && owed > 0)
        renamed.push({ ...customer, cents: owed, sent_by, trouble: `who was ${customer_name}` })
    }
    for (const [sent_by, cents] of lessBy)
      if (cents > 0) taken.push({ ...customer, cents, sent_by, trouble: 'by the opening balance' })
  }
  return [
    { title: 'Owed less', taken },
    { title: 'Please check', done: 'renamed', taken: renamed },
  ]
}
