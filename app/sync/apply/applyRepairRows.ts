import { readIncoming } from './readIncoming'
import { storeIncoming } from './storeIncoming'

/**
 * Stores the server's rows for records that differed, and removes other copies of them. What still waits here to be
 * sent stays, and so does what the change stream has brought since the server was asked for them (`askedAt`, by
 * `performance.now()`): large repairs take seconds.
 */
export async function applyRepairRows(
  table: string,
  rows: readonly Record<string, unknown>[],
  askedAt?: number,
): Promise<void> {
  const incoming = rows
    .flatMap(data =>
      readIncoming(
        { entity: table, entity_id: Number(data.id), action: 'update', data, received_at: askedAt },
        'repair',
      ),
    )
    .filter(({ id }) => id !== null)
  await storeIncoming(incoming, { road: 'repair' })
}
