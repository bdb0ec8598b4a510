import { type BillListQuestion, listBills } from '../../../../common/reports/billLists'
import type { ReportItems } from '../../../../common/reports/items'
import { answer } from '../../../storage/database/requests'
import { type PeriodSource, readItems, readPeriod } from './readPeriod'
import { readPortions } from './readPortions'
import { getByIndexRange, readStore } from './readRows'
import { aggregateSalesReport } from './salesSummary'
import { endSupplierTrade, readBilledProducts, readSupplierLines, readSupplierTrade } from './supplierTrade'

/** Reads and adds up beside the page, so that the till stays fluid over a year of bills. It never writes. */

export interface Source extends PeriodSource {
  /** Grows with every reading of the figures. */
  reading: number
}

let held: { subject: string; reading: number; read: ReturnType<typeof readPeriod> } | null = null

/** Lists are drawn from the rows that made the figures. A question that comes late gets the newer ones. */
function periodOf({ reading, ...source }: Source) {
  const subject = JSON.stringify(source)
  if (held?.subject !== subject || held.reading < reading)
    held = { subject, reading, read: readPeriod(source) }
  return held.read
}

let lastItems: Promise<ReportItems | undefined> | undefined

/**
 * Sales can arrive faster than a year's lines are read, and reads side by side would fill the memory. So they take
 * turns, and one that a newer question has overtaken meanwhile is left out: nobody waits for it any more.
 */
function itemsOf(source: Source) {
  const read = async () => {
    if (lastItems !== own) return undefined
    return readItems(source, (await period).period)
  }
  const period = periodOf(source)
  const own: Promise<ReportItems | undefined> = Promise.allSettled([lastItems, period]).then(read)
  lastItems = own
  return own
}

type Nothing = Record<string, never>

const operations = {
  ping: (_: Nothing) => 'pong',
  count: async ({ storeName }: { storeName: string }) => answer((await readStore(storeName)).count()),
  getByIndexRange,
  readPortions,
  supplierTrade: readSupplierTrade,
  supplierLines: readSupplierLines,
  billedProducts: readBilledProducts,
  endSupplierTrade: (_: Nothing) => endSupplierTrade(),
  aggregateSalesReport,
  reportFigures: async (source: Source) => (await periodOf(source)).figures,
  reportItems: itemsOf,
  reportBills: async ({ source, question }: { source: Source; question: BillListQuestion }) =>
    listBills((await periodOf(source)).period, question),
  closeReport(_: Nothing) {
    held = null
    lastItems = undefined
  },
}

export type Operations = typeof operations
export type Reply = { id: number } & ({ ok: true; result: unknown } | { ok: false; error: string })

export interface Question {
  id: number
  op: keyof Operations
  args: unknown
}

export async function replyTo({ id, op, args }: Question): Promise<Reply> {
  try {
    if (!Object.hasOwn(operations, op)) throw new Error(`Unknown op: ${op}`)
    return { id, ok: true, result: await operations[op](args as never) } // `askWorker` pairs them
  } catch (error) {
    return { id, ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
