import { getApiDateTimeMs, nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { getAllOpenRegisters } from '../../data/registers/currentSession'
import { readOpenRegister, readUnsentRegisterChanges } from '../../data/registers/saveRegister'
import type { RegisterSession } from '../../data/registers/session'
import { callServer, getAPIConfig } from '../../foundation/api'
import { serverIdOf } from '../../storage/database/records'
import { writeTogether } from '../../storage/database/writeTogether'
import { applyServerRows } from '../apply/applyServerRows'
import { fetchTrueRecords, noteDoubtfulRecord } from '../push/trueRecords'

/** For so long a register that was just opened may be on its way to the server. */
const ON_ITS_WAY_MS = 600_000

const scopeKey = async () => JSON.stringify(await getCurrentUserContext())

/** Stores registers as the server has answered them. What the change stream has brought since the question stays. */
export function storeServerRegisters(registers: readonly RegisterSession[], askedAt: number): Promise<void> {
  const change = { entity: 'cash_registers', action: 'update', received_at: askedAt }
  return applyServerRows(
    registers.map(data => ({ ...change, entity_id: serverIdOf(data), data })),
    { road: 'server' },
  )
}

/**
 * Compares the open registers of this device with the server's, so that nobody sells into one that was closed
 * elsewhere. Gives the server's; none when it could not be asked.
 */
export async function confirmCashRegisterWithServer(): Promise<RegisterSession[]> {
  if (!navigator.onLine) return []
  const [scope, askedAt] = [await scopeKey(), performance.now()]
  const answer = await callServer<{ registers?: RegisterSession[] } | null>(
    getAPIConfig().endpoints.sync.cashRegisterPosConfirm,
  )
  const registers = answer.ok ? answer.data?.registers : undefined
  // An answer without a list does not say that none is open.
  if (!Array.isArray(registers) || (await scopeKey()) !== scope) return []

  const here = await getAllOpenRegisters()
  const isAmong = (register: RegisterSession, others: RegisterSession[]) =>
    others.some(other => other.register_number === register.register_number)
  const ghosts = here.filter(register => !isAmong(register, registers))
  await storeServerRegisters(
    registers.filter(register => !isAmong(register, here)),
    askedAt,
  )
  if (ghosts.length > 0) await settleGhosts(ghosts)
  return registers
}

/** Of one that the server knows it has the count too. One that it never heard of is only closed here. */
async function settleGhosts(ghosts: readonly RegisterSession[]): Promise<void> {
  await writeTogether(['tables', 'outbox', 'meta'], async tx => {
    for (const ghost of ghosts) {
      const stored = await readOpenRegister(tx, ghost)
      if (!stored || (await readUnsentRegisterChanges(stored, tx)).length > 0) continue
      if (serverIdOf(stored)) await noteDoubtfulRecord(tx, 'cash_registers', stored)
      else if (Date.now() - getApiDateTimeMs(stored.opened_at) >= ON_ITS_WAY_MS) {
        tx.put('tables', { ...stored, status: 'closed', closed_at: nowIsoUtc(), _ghost_pruned: true })
      }
    }
  })
  await fetchTrueRecords()
}
