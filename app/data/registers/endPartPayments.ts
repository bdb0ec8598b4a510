import { readCents } from '../../../common/money'
import { isPartPayment, type PartPayment, partEntryOf } from '../../../common/register/partPayments'
import { endKeyOf, GIVEN_BACK, readCashEntries, TAKEN_ELSEWHERE } from '../../../common/register/registerCash'
import { recordReferencesRegister } from '../../../common/register/registers'
import type { SalePayment } from '../../../common/sale/records'
import { getApiDateTimeMs, nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { addMovement, moveMoney, readRegisters } from './cashMovements'
import { readRegister } from './saveRegister'
import type { RegisterSession } from './session'

/**
 * The bill of these payments is sold in a drawer now, or that drawer gives them back. Of money that another one has taken
 * it has nothing. `endedAt` is the time of the sale; without it the money was given back.
 */
export async function endPartPayments(
  tx: WriteTransaction,
  payments: readonly SalePayment[],
  drawer: RegisterSession | null | undefined,
  context: UserContext,
  endedAt?: string,
): Promise<void> {
  const [reason, created_at] = endedAt ? [TAKEN_ELSEWHERE, endedAt] : [GIVEN_BACK, nowIsoUtc()]
  for (const part of payments.filter(isPartPayment)) {
    const isTaker = (register: RegisterSession) => recordReferencesRegister({ ...part }, register)
    const ender = drawer && (await readRegister(tx, drawer))
    const taker = ender && isTaker(ender) ? ender : (await readRegisters(tx, context)).find(isTaker)
    const end = {
      ...{ ...partEntryOf(part), local_id: endKeyOf(part.local_id) },
      ...{ reason, created_at, created_by: context.user_id },
    }
    const isKnown = taker && (part.was_held || isListed(taker, part.local_id) || tookLong(part, created_at))
    if (ender && ender !== taker) {
      if (taker) await listPart(tx, taker, part)
      await moveMoney(tx, ender, [end.method, -readCents(end.amount)], end)
    } else if (taker && isKnown) {
      await listPart(tx, taker, part)
      const register = await readRegister(tx, taker)
      if (register) await addMovement(tx, register, 'ended_parts', end)
    }
  }
}

/** Most bills that are paid in parts are finished by then, and leave no trace in their drawer. */
export const SOON_MS = 20_000

/** Another till may have counted and closed the drawer between the two. */
const tookLong = ({ created_at }: PartPayment, endedAt: string) =>
  getApiDateTimeMs(endedAt) - getApiDateTimeMs(created_at) > SOON_MS

function listPart(tx: WriteTransaction, taker: RegisterSession, part: PartPayment): Promise<void> {
  const entry = partEntryOf(part)
  return moveMoney(tx, taker, [entry.method, readCents(entry.amount)], entry)
}

const isListed = ({ cash_ins, other_takings }: RegisterSession, key: string) =>
  [cash_ins, other_takings].flatMap(readCashEntries).some(({ local_id }) => local_id === key)

/** Whoever closes a drawer elsewhere, now or earlier, can't know what it has taken for a bill that stands only here. */
export async function tellDrawers(payments: readonly SalePayment[]): Promise<void> {
  const parts = payments.filter(isPartPayment)
  if (parts.length === 0) return
  const context = await getCurrentUserContext()
  await writeTogether(
    ['tables', 'outbox'],
    async tx => {
      const registers = await readRegisters(tx, context)
      for (const part of parts) {
        const taker = registers.find(register => recordReferencesRegister({ ...part }, register))
        if (taker && !isListed(taker, part.local_id)) await listPart(tx, taker, part)
      }
    },
    { durability: 'strict' },
  )
}

/** Gives them back to the customer out of a drawer. */
export async function givePartPaymentsBack(
  payments: readonly SalePayment[],
  drawer: RegisterSession | null,
): Promise<void> {
  if (!payments.some(isPartPayment)) return
  const context = await getCurrentUserContext()
  await writeTogether(['tables', 'outbox'], tx => endPartPayments(tx, payments, drawer, context), {
    durability: 'strict',
  })
}
