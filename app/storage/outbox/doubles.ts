import { type Kind, kindNamed } from '../../../common/records/kinds'
import type { OutboxEntry } from '../database/schema'
import type { WriteTransaction } from '../database/writeTogether'

type Data = Readonly<Record<string, unknown>>

interface Guard {
  /** Two creates that agree in all of these are one. */
  fields: readonly string[]
  /** Without this field nothing tells a double from a second record. */
  needs?: string
}

const bothIds = (...names: string[]) => names.flatMap(name => [`${name}_id`, `${name}_local_id`])

const GUARDS: Partial<Record<Kind, Guard>> = {
  supplier_bills: {
    fields: [...bothIds('supplier'), 'bill_number', 'bill_date', 'bill_amount'],
    needs: 'bill_number',
  },
  print_jobs: { fields: ['batch_number', 'status', 'total_stickers', 'printed_at'] },
}

/** The local id of the same new record, where it was saved twice and the first still waits to be sent. */
export async function findWaitingDouble(
  tx: WriteTransaction,
  entity: string,
  data: Data,
): Promise<string | null> {
  const kind = kindNamed(entity)
  const guard = kind && GUARDS[kind]
  if (!guard || (guard.needs && !data[guard.needs])) return null
  const keyOf = (record: Data) =>
    JSON.stringify(
      ['business_id', 'branch_id', ...guard.fields].map(field => String(record[field] ?? '').trim()),
    )
  const key = keyOf(data)
  const entries = await tx.getAllByIndex<OutboxEntry>('outbox', 'entity', entity)
  const double = entries.find(
    entry =>
      entry.action === 'create' &&
      (entry.status === 'pending' || entry.status === 'syncing') &&
      keyOf(entry.data) === key,
  )
  return double?.local_id ?? null
}
