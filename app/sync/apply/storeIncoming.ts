import { repairIncompleteProducts } from '../../data/products/productRepairs'
import { yieldToMain } from '../../storage/database/pacing'
import { recordKey } from '../../storage/database/records'
import { writeTogether } from '../../storage/database/writeTogether'
import type { IncomingRow, Road } from './readIncoming'
import { PORTION_STORES, storePortion } from './storePortion'

/** A cashier who pays a bill meanwhile waits for one portion at most. */
const ROWS_PER_PORTION = 150

export interface ApplyOptions {
  road: Road
  /** Asked before each write; false ends the work with an error. */
  isCurrent?: () => boolean
  /** The snapshot that brings the rows. */
  epoch?: number
}

/** Stores the rows portion by portion. A failure is thrown; the portions before it stay stored. */
export async function storeIncoming(rows: readonly IncomingRow[], options: ApplyOptions): Promise<void> {
  for (const portion of portionsOf(rows.filter(row => !isOvertaken(row)))) {
    if (options.isCurrent && !options.isCurrent()) throw new Error('Sync scope changed')
    const stored = await writeTogether(PORTION_STORES, tx => storePortion(tx, portion, options))
    if (options.road !== 'relay') {
      rememberWord(portion)
      repairIncompleteProducts(stored.filter(({ table }) => table === 'products'))
    }
    await yieldToMain()
  }
}

/** Registers come before what is booked to them, products after the sales that their stock counts. */
const RANKS: Partial<Record<string, number>> = { user_permissions: 1, cash_registers: 2, products: 4 }

/** No record twice in one portion: the second change builds on what the first has left. */
function* portionsOf(rows: readonly IncomingRow[]): Generator<IncomingRow[]> {
  const rankOf = ({ table }: IncomingRow) => RANKS[table] ?? 3
  let portion: IncomingRow[] = []
  let seen = new Set<string>()
  for (const row of [...rows].sort((a, b) => rankOf(a) - rankOf(b))) {
    const names = [row.id, row.localId].flatMap(id => (id ? [`${row.table}:${id}`] : []))
    if (portion.length === ROWS_PER_PORTION || names.some(name => seen.has(name))) {
      yield portion
      portion = []
      seen = new Set()
    }
    portion.push(row)
    for (const name of names) seen.add(name)
  }
  if (portion.length > 0) yield portion
}

/** More than one portion of a repair brings, or it would push out what came during it. */
const MOST_REMEMBERED = 20_000
/** When the server last spoke of a record. A relay that waited longer than that tells old news. */
const lastWord = new Map<string, number>()

export function rememberWord(rows: readonly IncomingRow[]): void {
  for (const row of rows) {
    const key = recordKey(row.table, row.id)
    lastWord.delete(key)
    lastWord.set(key, performance.now())
  }
  for (const key of lastWord.keys()) {
    if (lastWord.size <= MOST_REMEMBERED) break
    lastWord.delete(key)
  }
}

export function isOvertaken({
  table,
  id,
  receivedAt,
}: Pick<IncomingRow, 'table' | 'id' | 'receivedAt'>): boolean {
  if (receivedAt === undefined || id === null) return false
  return (lastWord.get(recordKey(table, id)) ?? 0) > receivedAt
}
