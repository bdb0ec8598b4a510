import type { CashEntry } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { mergeCashEntries, readCashEntries, reasonOfEdit } from '../../../common/register/registerCash'
import { extractRegisterNumber } from '../../../common/register/registers'
import type { RecordWriter } from '../write'
import { isClosed } from './closeFigures'
import { findAlike } from './find'
import { expectLateMovements } from './lateCash'
import { lateMarks } from './registers'

/**
 * Of two edits of one bill the last one stands. What another drawer took or gave back for the first one is no part of the
 * bill any more, and the drawer that sold it must not be found short of it.
 */
export async function forgetReplacedEdit(
  records: RecordWriter,
  sale: ShopRecord,
  personId: number,
): Promise<void> {
  const register_number = extractRegisterNumber(sale)
  const [drawer] = register_number
    ? await findAlike(records, 'cash_registers', sale, { register_number })
    : []
  if (!drawer) return
  const { edited_at } = Object(sale.original_bill_data)
  const late = isClosed(drawer) && lateMarks(records, drawer, personId)
  const reversed = (list: unknown) =>
    readCashEntries(list)
      .filter(entry => entry.reason === reasonOfEdit(sale.sale_number) && entry.created_at === edited_at)
      .map((entry): CashEntry => ({ ...entry, ...late, local_id: `${entry.local_id}-replaced` }))
  const { cash_ins, cash_outs } = drawer
  const [ins, outs] = [reversed(cash_outs), reversed(cash_ins)]
  if (ins.length + outs.length === 0) return
  const changed = await records.update('cash_registers', drawer, {
    cash_ins: mergeCashEntries(cash_ins, ins),
    cash_outs: mergeCashEntries(cash_outs, outs),
  })
  await expectLateMovements(records, drawer, changed)
}
