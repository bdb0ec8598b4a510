import { readCents, toRupees } from '../../../common/money'
import type { CashRegisterFields } from '../../../common/records/fields/registers'
import { Refusal } from '../../../common/refusal'
import { countFieldsOf, named, sumFieldsOf } from '../../../common/register/closeFields'
import { foundBy } from '../../../common/register/registerCash'
import type { RegisterFigures } from '../../../common/register/registerSummary'
import { registerKeyOf } from '../../../common/register/registers'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { wasOpenedOnThisDevice } from '../../foundation/device'
import { serverIdOf } from '../../storage/database/records'
import { writeTogether } from '../../storage/database/writeTogether'
import { readShopRows } from '../records/shopRows'
import { flushPendingSales } from '../sales/pending/flush'
import { belongsToScope } from '../tillScope'
import { awaitServerRecords } from './arrival'
import { prepareCloseBooking } from './closePostings'
import { readPartPayments, withPartPayments } from './partPayments'
import { changeRegister, readOpenRegister } from './saveRegister'
import type { CashCount, RegisterSession } from './session'
import { type RegisterSessionSummary, readFigures, withoutCodes } from './summary'

export interface Closing {
  /** The register on the screen. */
  register: RegisterSession
  /** In rupees. */
  countedCash: number
  notes?: string
  count?: CashCount
}

export interface ClosedRegister {
  register: RegisterSession
  summary: RegisterSessionSummary
}

const running = new Map<string | null, Promise<ClosedRegister>>()

/** Closes a register with what was counted. Two presses close it once. Throws a `Refusal` with the sentence to show. */
export function closeRegister(closing: Closing): Promise<ClosedRegister> {
  return closeOnce(closing.register, closing.countedCash, closing)
}

/** Closes it as if exactly the expected cash had been counted. */
export function closeRegisterAtExpectedBalance(
  register: RegisterSession,
  notes: string,
): Promise<ClosedRegister> {
  return closeOnce(register, null, { notes })
}

type Remarks = Pick<Closing, 'notes' | 'count'>

function closeOnce(register: RegisterSession, countedCash: number | null, remarks: Remarks) {
  const key = registerKeyOf({ ...register })
  const started = running.get(key) ?? close(register, countedCash, remarks).finally(() => running.delete(key))
  running.set(key, started)
  return started
}

async function close(
  session: RegisterSession,
  countedCash: number | null,
  remarks: Remarks,
): Promise<ClosedRegister> {
  await refuseWithoutItsBills(session)
  const context = await getCurrentUserContext()
  const parts = await readPartPayments(session)
  // What was sold, what is closed and what is booked belong to one moment.
  const closed = await writeTogether<ClosedRegister>(
    ['tables', 'outbox'],
    async tx => {
      const open = await readOpenRegister(tx, session)
      // Somebody may have gone on to another branch while this waited, whose accounts would get its takings.
      if (!open || !belongsToScope(open, context)) {
        throw new Refusal('The selected register changed. Reopen the close screen before continuing.')
      }
      const stored = withPartPayments(open, parts)
      const figures = await readFigures(stored, tx)
      const counted = toRupees(readCents(countedCash ?? figures.expectedBalance))
      const closedAt = nowIsoUtc()
      const booking = await prepareCloseBooking(
        tx,
        { register: stored, figures, countedCash: counted, closedAt },
        context,
      )
      const changes = {
        ...closingFields(figures, counted, remarks),
        ...foundBy(stored, closedAt),
        ...countFields(stored, remarks),
        ...booking.fields,
        closed_by: context.user_id,
        closed_at: closedAt,
        counted_at: null,
        closed_uncounted: countedCash === null,
      }
      const register = await changeRegister(tx, { ...stored, _local_updated: true }, changes)
      await booking.book()
      return { register, summary: { session: register, ...figures } }
    },
    { durability: 'strict', failure: 'Register close aborted' },
  )
  return { ...closed, summary: await withoutCodes(closed.summary) }
}

/** The figures of a close stand for good, and the ledger goes by them. */
async function refuseWithoutItsBills(register: RegisterSession): Promise<void> {
  // What was paid here a moment ago may still have to become a sale.
  await flushPendingSales()
  const arrival = await awaitServerRecords()
  if (arrival === 'arriving') {
    throw new Refusal('Bills of this register are still on their way to this device. Please wait a moment.')
  }
  if (arrival === 'cutOff' && !wasOpenedOnThisDevice(register)) {
    throw new Refusal('The bills of this register are not on this device yet. Close it where it was opened.')
  }
  // They come right behind the accounts. Without them the takings would be booked nowhere.
  const methods = await readShopRows('pos_v3_payment_methods', await getCurrentUserContext())
  if (arrival === 'cutOff' && !methods.some(serverIdOf)) {
    throw new Refusal(
      'This device does not have the accounts of this branch yet. Keep it online for a moment, then close the register.',
    )
  }
}

function closingFields(
  figures: RegisterFigures,
  counted: number,
  { notes = '' }: Remarks,
): CashRegisterFields {
  return {
    ...sumFieldsOf(figures),
    status: 'closed',
    closing_notes: notes,
    ...countFieldsOf(counted, figures.expectedBalance, figures.openingBalance),
    exchange_count: figures.exchangeCount,
    exchange_value: figures.exchangeValue,
    edited_bills_count: figures.editedBillsCount,
  }
}

/** A register that was taken up again must not keep the notes and coins of its former close. */
function countFields({ recalled_at }: RegisterSession, { count = {} }: Remarks): CashRegisterFields {
  if (Object.keys(count).length === 0 && !recalled_at) return {}
  return named(
    count,
    'notes_breakdown',
    'cash_breakdown',
    'denomination_counts',
    'closing_notes_breakdown',
    'cash_denominations',
  )
}
