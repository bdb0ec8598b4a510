import { createHash } from 'node:crypto'
import { z } from 'zod'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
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
export function importedId({ branch_id }: Destination, identity: unknown[]): string {
  return `import-${branch_id}-${createHash('sha256').update(JSON.stringify(identity)).digest('hex').slice(0, 32)}`
}
