import { readCents, sumOf } from '../../../common/money'
import { readStoredList } from '../../../common/text/storedJson'
import { compactVoucherCode } from '../../../common/vouchers/codes'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { findVouchersByCode } from '../../vouchers/store'
import { COLUMNS, type Row, type Span, type Strays } from './strays'

/** What was paid by gift vouchers whose sale has not come since. */
export async function findUnsold(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<Row>(
    `select ${COLUMNS}, data->'gift_vouchers' as gift_vouchers from sales
      where business_id = $1 and deleted_at is null and change_no > $2 and created_no > $2 and created_no <= $3
        and length(data->>'gift_vouchers') > 2
      order by id`,
    span,
  )
  const spentOn = ({ gift_vouchers }: Row) => readStoredList<Fields>(gift_vouchers)
  const codes = rows.flatMap(spentOn).map(({ code }) => compactVoucherCode(code))
  const vouchers = codes.length > 0 ? await findVouchersByCode(queries, span[0], codes) : []
  const unsold = new Set(
    vouchers
      .filter(({ sold_at, movement_sum }) => !sold_at && readCents(movement_sum) < 0)
      .map(({ code }) => compactVoucherCode(code)),
  )
  const centsOf = ({ code, amount }: Fields) => (unsold.has(compactVoucherCode(code)) ? readCents(amount) : 0)
  return {
    title: 'Paid by a voucher whose sale has not come',
    taken: rows.map(row => ({ ...row, cents: sumOf(spentOn(row), centsOf) })),
  }
}
