import type { CashRegisterFields } from '../../../common/records/fields/registers'
import { nowIsoUtc } from '../../../common/time/time'
import { serverIdOf } from '../../storage/database/records'
import { type OutboxEntry, UNSENT } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { queueRecordEdit } from '../../storage/outbox/unsyncedEdits'
import { getAllByIndex } from '../../storage/reads/queries'
import { entitiesOf } from '../records/createRecord'
import { isOpenRegister } from './openRegisters'
import type { RegisterSession, StoredRegister } from './session'

/** The open register as it is stored now; null when it was closed meanwhile. */
export async function readOpenRegister(
  tx: WriteTransaction,
  session: RegisterSession,
): Promise<StoredRegister | null> {
  const register = await readRegister(tx, session)
  return register && isOpenRegister(register) ? register : null
}

export async function readRegister(
  tx: WriteTransaction,
  { local_id, server_id, id }: RegisterSession,
): Promise<StoredRegister | undefined> {
  const serverId = serverIdOf({ server_id, id })
  const read = (index: string, value: string | number) =>
    tx.getAllByIndex<StoredRegister>('tables', index, ['cash_registers', value])
  // The server may have given the register its id since the caller read it.
  const [register] = [
    ...(local_id ? await read('table_local_id', local_id) : []),
    ...(serverId ? await read('table_server_id', serverId) : []),
  ]
  return register
}

/** Stores the changes of a register and queues them for the server. Gives the register as it is now. */
export async function changeRegister(
  tx: WriteTransaction,
  register: StoredRegister,
  changes: CashRegisterFields,
): Promise<StoredRegister> {
  const now = nowIsoUtc()
  const changed: StoredRegister = { ...register, ...changes, updated_at: now, _local_updated_at: now }
  const { register_number, cashier_id, opened_at, opening_balance } = register
  // Should its opening never have reached the server, the change says enough to make it there.
  const opening = serverIdOf(register) ? {} : { register_number, cashier_id, opened_at, opening_balance }
  const edit = {
    entities: entitiesOf('cash_registers'),
    action: 'update',
    data: { ...opening, ...changes },
    // Told with its opening, the count would reach the server ahead of the expenses that were paid from the drawer.
    is_apart: changes.status === 'closed',
  } as const
  await queueRecordEdit(tx, register, edit, now)
  tx.put('tables', changed)
  return changed
}

/** Its opening and its changes that the server has not taken yet. */
export async function readUnsentRegisterChanges(
  register: RegisterSession,
  source: Pick<WriteTransaction, 'getAllByIndex'> = { getAllByIndex },
): Promise<OutboxEntry[]> {
  const lists = await Promise.all(
    UNSENT.map(status => source.getAllByIndex<OutboxEntry>('outbox', 'status', status)),
  )
  const isOfRegister = ({ entity_id, local_id }: OutboxEntry) =>
    (local_id && local_id === register.local_id) || (entity_id && Number(entity_id) === serverIdOf(register))
  return lists
    .flat()
    .filter(entry => entitiesOf('cash_registers').includes(entry.entity) && isOfRegister(entry))
}
