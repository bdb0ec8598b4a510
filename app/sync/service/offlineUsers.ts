import { callServer } from '../../foundation/api'
import { getAllKeysByIndex } from '../../storage/reads/queries'
import { applyServerRows } from '../apply/applyServerRows'
import { watchScope } from './watchScope'

/**
 * Fetches the people of the business, so that screens can say offline who made a record. With `force` also when some
 * are stored already. Never fails: without them a screen shows no name.
 */
export async function hydrateOfflineUsersFromServer({ force = false } = {}): Promise<void> {
  try {
    const isCurrent = watchScope()
    if (!navigator.onLine) return
    if (!force && (await getAllKeysByIndex('tables', 'table', 'users')).length > 0) return
    const { ok, data } = await callServer<{ users: { id: number }[] }>('/api/v1/sync/offline_users', {
      timeoutInMs: 20_000,
    })
    if (!ok || data.users.length === 0) return
    const rows = data.users.map(user => ({
      entity: 'users',
      entity_id: user.id,
      action: 'update',
      data: { ...user },
    }))
    await applyServerRows(rows, { road: 'server', isCurrent })
  } catch (error) {
    console.warn('[Sync] hydrateOfflineUsersFromServer:', error)
  }
}
