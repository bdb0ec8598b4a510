import { readCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext } from '../../auth/scope'
import { getRegisterHistory } from '../../data/registers/currentSession'
import { isOpenRegister } from '../../data/registers/openRegisters'
import { noteRecalled } from '../../data/registers/registerChange'
import { readUnsentRegisterChanges } from '../../data/registers/saveRegister'
import { forgetTillCashier, type RegisterSession, readTillCashier } from '../../data/registers/session'
import { getSessionSummary } from '../../data/registers/summary'
import { setSelectedCashierFromSession } from '../../data/selectedCashier'
import { belongsToScope } from '../../data/tillScope'
import { callServer } from '../../foundation/api'
import { getPosDeviceInfo } from '../../foundation/device'
import { serverIdOf } from '../../storage/database/records'
import { pushOutbox } from '../push/pushOutbox'
import { awaitArrival } from './arrival'
import { storeServerRegisters } from './confirmRegisters'

const CALLS = {
  recall: { method: 'POST', path: '/recall' },
  edit: { method: 'PATCH', path: '' },
  adjust: { method: 'PATCH', path: '/recalled-cash' },
} as const

/** Takes a closed register up again, corrects its count, or corrects the count with which it was taken up. */
export type CountMode = keyof typeof CALLS

interface CountChange {
  mode: CountMode
  /** In rupees. */
  cashCount: number
  note: string
}

export const INVALID_COUNT = 'Enter a valid cash count with at most two decimal places'

/** The past is changed by the server alone, which keeps what stood before. Throws a `Refusal` with the sentence to show. */
export async function saveHistoricalRegisterCount(
  register: RegisterSession,
  change: CountChange,
): Promise<void> {
  const { mode, cashCount, note } = change
  await refuseImpossible(register, change)
  const sent = await findSent(register)
  const id = serverIdOf(sent)
  const drawer = mode === 'recall' && { ...deviceFor(sent), expected_balance: await expectedNow(sent) }
  const askedAt = performance.now()
  const answer = await callServer<{ register?: RegisterSession } | null>(
    `/api/v1/cash-registry/${id}${CALLS[mode].path}`,
    {
      method: CALLS[mode].method,
      body: { cash_count: cashCount, note: note.trim(), ...drawer },
      fallback: 'Register update failed',
    },
  )
  if (answer.failure === 'session' || answer.status === 401) throw new Refusal('Please sign in again')
  if (answer.failure === 'refused') throw new Refusal(answer.message)
  if (!answer.ok) throw new Refusal('Could not reach the server. Try again when online.')
  const changed = answer.data?.register
  if (!changed || serverIdOf(changed) !== id) throw new Refusal('Server did not return the updated register')
  await storeServerRegisters([changed], askedAt)
  if (mode !== 'recall') return
  // The till would go on in the drawer of whoever signed in with a PIN.
  if (!changed.employee_id) forgetTillCashier()
  noteRecalled(changed.register_number ?? null)
  setSelectedCashierFromSession(changed)
}

/** Somebody else may recall it for the cashier: it belongs to the till at which he goes on. */
const deviceFor = ({ employee_id }: RegisterSession) =>
  employee_id ? { opened_device_id: null, opened_device_name: null } : getPosDeviceInfo()

async function refuseImpossible(register: RegisterSession, { mode, cashCount }: CountChange): Promise<void> {
  if (!navigator.onLine) throw new Refusal('Reconnect to the internet before changing a closed register')
  if (cashCount < 0 || toRupees(readCents(cashCount)) !== cashCount) throw new Refusal(INVALID_COUNT)
  if (!belongsToScope(register, await getCurrentUserContext())) {
    throw new Refusal('This register belongs to another business or branch')
  }
  if (mode === 'adjust' && !(isOpenRegister(register) && register.recalled_at)) {
    throw new Refusal('Only an open recalled register can have its counted cash edited')
  }
  const [seller, holder] = [readTillCashier()?.employee_id, register.employee_id]
  if (mode === 'recall' && seller && holder && Number(seller) !== Number(holder)) {
    throw new Refusal('Switch to this register’s cashier before recalling it into POS')
  }
}

/** Bills and expenses may have been corrected since the close, and some may have arrived after it. */
async function expectedNow(register: RegisterSession): Promise<number | undefined> {
  const isComplete = (await awaitArrival()) === 'complete'
  return isComplete ? (await getSessionSummary(register))?.expectedBalance : undefined
}

/** The server must have the close before it can change it. */
async function findSent(given: RegisterSession): Promise<RegisterSession> {
  await pushOutbox()
  const registers = await getRegisterHistory(Number.POSITIVE_INFINITY)
  const register = registers.find(({ register_number }) => register_number === given.register_number) ?? given
  if (!serverIdOf(register))
    throw new Refusal('This register has not synced yet. Sync it before recall or editing.')
  if ((await readUnsentRegisterChanges(register)).length > 0) {
    throw new Refusal('This register still has unsynced changes. Finish sync before changing its history.')
  }
  return register
}
