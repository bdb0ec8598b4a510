import { readWriteScope } from '../database/scope'
import { writeTogether } from '../database/writeTogether'
import { type OutboxChange, queueChange } from './queueChange'

/** Queues a change of the signed-in shop that has no record. Gives its number in the queue. */
export async function addOutboxChange(change: OutboxChange): Promise<number> {
  const { user_id, ...shop } = await readWriteScope()
  return writeTogether(['outbox'], async tx => {
    queueChange(tx, { ...shop, created_by: user_id }, { relay: false, ...change }, new Date().toISOString())
    return Number((await tx.getAll('outbox')).at(-1)?.id)
  })
}
