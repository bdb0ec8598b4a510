import { isServerId } from './ids'
import { KINDS, type Kind } from './kinds'

export const MOST_ASKED_RECORDS = 200

/** A record that a device wants as the server has it, by whichever id the device knows. */
export interface AskedRecord {
  kind: Kind
  id: number | null
  local_id: string | null
}

/** Other records move their stock or balance. */
const FIGURE_HOLDERS: readonly Kind[] = ['products', 'accounts', 'customers']

/** The products, accounts and customers whose figures count this record in. */
export function figureHoldersOf(kind: Kind, fields: Readonly<Record<string, unknown>>): AskedRecord[] {
  const lines = kind === 'sales' && Array.isArray(fields.items) ? fields.items : []
  const named = Object.entries(KINDS[kind].refersTo ?? {}).flatMap(([field, holder]) =>
    FIGURE_HOLDERS.includes(holder) && isServerId(fields[field])
      ? [{ kind: holder, id: Number(fields[field]), local_id: null }]
      : [],
  )
  return [...named, ...lines.flatMap(line => figureHoldersOf('sale_items', { ...line }))]
}
