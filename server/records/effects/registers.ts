import { isDeepStrictEqual } from 'node:util'
import type { ShopRecord } from '../../../common/kinds'
import { Refusal } from '../../refusal'
import type { Effects, Fields } from './effects'
import { findAlike } from './find'

type CashOut = Fields & { local_id?: unknown }

/** Changes that devices make while a register is open, and that may arrive after it was closed. */
const RUNNING_FIELDS = ['cash_outs', 'expected_balance', 'opened_device_id', 'opened_device_name']
const COUNTED = ['closed_at', 'closing_cash', 'actual_balance']

export const cashRegisters: Effects = {
  find: async (records, { register_number }, place) =>
    (await findAlike(records, 'cash_registers', place, { register_number }))[0],
  findTwin: async (records, { register_number }, place) =>
    (await findAlike(records, 'cash_registers', place, { register_number }))[0],
  isWhole: data => Boolean(data.register_number && data.opened_at),

  change(_records, register, changes) {
    const cash_outs = mergeCashOuts(register.cash_outs, changes.cash_outs)
    const merged = changes.cash_outs === undefined ? {} : { cash_outs }
    if (!isClosed(register)) {
      const { closed_at } = changes
      return { ...changes, ...merged, ...(closed_at !== undefined && { closed_at: timeOrNone(closed_at) }) }
    }
    if (Object.keys(changes).every(name => RUNNING_FIELDS.includes(name))) return merged
    if (!isClosed(changes)) throw new Refusal(409, 'Use Cash Registry API to change a closed register')
    if (COUNTED.every(name => isDeepStrictEqual(changes[name], register[name]))) return merged
    // Two devices closed it. The first count stands, and the other one is kept for whoever looks into it.
    return { ...merged, other_closes: [...listOf(register.other_closes), changes] }
  },
}

const timeOrNone = (time: unknown) => (time === 'null' || time === '' ? null : time)
const isClosed = (register: ShopRecord | Fields) =>
  register.status === 'closed' || Boolean(timeOrNone(register.closed_at))
const listOf = (value: unknown): CashOut[] => (Array.isArray(value) ? value : [])

/** Each of two devices may lack what the other one paid out. */
function mergeCashOuts(stored: unknown, sent: unknown): CashOut[] {
  const keyOf = (out: CashOut) => String(out.local_id ?? `${out.created_at}|${out.amount}|${out.reason}`)
  return [...new Map([...listOf(stored), ...listOf(sent)].map(out => [keyOf(out), out])).values()]
}
