import { createChequePrintEntry } from '../../../common/cheques/cheque'
import type { ChequeLayer } from '../../../common/cheques/layout'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'
import type { ChequeBatchRow } from './batch/rows'

export interface ChequeHistoryEntry {
  id: number
  bank: string
  payee: string
  amount: string
  date: string
  words: string
  ts: string
  source?: 'manual' | 'transaction'
  type?: 'batch'
  batchId?: string
  items?: ChequeBatchRow[]
}

export interface MarkedCheques {
  items: ChequeBatchRow[]
  batchId: string
}

/** A batch that was handed over, and of which nobody has said yet whether it was printed. */
export interface PrinterJob
  extends Omit<ChequeHistoryEntry, 'id' | 'ts' | keyof MarkedCheques>,
    MarkedCheques {
  /** The ledger has it as printed already. */
  isMarked: boolean
}

export const DATE_PRESETS = [
  { value: 'today', label: 'Today', days: 0 },
  { value: 'plus7', label: '+7 Days', days: 7 },
  { value: 'plus30', label: '+30 Days', days: 30 },
  { value: 'custom', label: 'Custom', days: null },
] as const

const keyFor = (name: string) => lsColon(`cheque_v2:${name}`)
const listOf = <Item>(stored: unknown): Item[] =>
  Array.isArray(stored) ? stored.filter(item => item && typeof item === 'object') : []

export const datePreset = deviceSetting(
  keyFor('date_preset'),
  stored => DATE_PRESETS.find(({ value }) => value === stored)?.value ?? 'custom',
)
export const printGuideCount = deviceSetting(keyFor('print_guide_count'), stored => Number(stored) || 0)
export const fromTransactions = deviceSetting(keyFor('from_transactions'), stored =>
  Number(stored) === 1 ? 1 : 0,
)
/** It belongs to the printer, and so to every slot. */
export const centerPage = deviceSetting('chq_center_content', stored => stored === true)

/**
 * A guest's things never mix with those of the staff, and each person's layouts are his own. What is at the printer
 * belongs to the ledger of a branch.
 */
export function keptOnDevice(userId: number | null, branchId: number | null) {
  const guest = userId === null ? ':guest' : ''
  return {
    activeBank: deviceSetting(keyFor(`active_bank${guest}`), stored => String(stored ?? '')),
    batch: deviceSetting(keyFor(`batch_rows${guest}`), (stored): ChequeBatchRow[] =>
      listOf<ChequeBatchRow>(stored).map(row => ({ ...createChequePrintEntry(), ...row })),
    ),
    history: deviceSetting(keyFor(`history${guest}`), listOf<ChequeHistoryEntry>),
    atPrinter: deviceSetting(keyFor(`at_printer:${branchId}`), listOf<PrinterJob>),
    /** Printed or written by hand, and the server has not said yet what other devices did with the same. */
    unheard: deviceSetting(keyFor(`marked:${branchId}`), listOf<MarkedCheques>),
    layouts: deviceSetting(
      keyFor(`local_settings:${userId ?? 'guest'}`),
      (stored): Record<string, ChequeLayer | undefined> => (typeof stored === 'object' ? { ...stored } : {}),
    ),
  }
}
