import { createHash } from 'node:crypto'
import { z } from 'zod'
import type { Kind } from '../../../common/records/kinds'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { findByLocalIds } from '../../records/localIds'
import { findRecord } from '../../records/read'

const id = z.coerce.number().int().positive()
export const destinationForm = z.object({ business_id: id, branch_id: id })
export type Destination = z.infer<typeof destinationForm>

export async function requireDestination(queries: Queries, place: Destination): Promise<void> {
  const branch = await findRecord(queries, 'branches', place.business_id, place.branch_id)
  if (!branch || branch.deleted_at)
    throw new Refusal(404, 'This business has no such branch. Please select it again.')
}

/** The same row in the same branch gets the same local id, by which the server knows it for ever. */
function importedId({ branch_id }: Destination, identity: unknown[]): string {
  return `import-${branch_id}-${createHash('sha256').update(JSON.stringify(identity)).digest('hex').slice(0, 32)}`
}

/**
 * The rows that the branch lacks, each with the local id that it gets. What was deleted since may come again, under a
 * local id of the next round.
 */
export async function withoutImported<Row>(
  queries: Queries,
  kind: Kind,
  place: Destination,
  rows: Row[],
  identify: (row: Row, round: number) => unknown[],
): Promise<{ row: Row; localId: string }[]> {
  const fresh = []
  for (let round = 0, left = rows; left.length > 0; round++) {
    const keyed = left.map(row => ({ row, localId: importedId(place, identify(row, round)) }))
    const known = await findByLocalIds(
      queries,
      kind,
      place.business_id,
      keyed.map(({ localId }) => localId),
    )
    fresh.push(...keyed.filter(({ localId }) => !known.has(localId)))
    left = keyed.filter(({ localId }) => known.get(localId)?.deleted_at).map(({ row }) => row)
  }
  return fresh
}
