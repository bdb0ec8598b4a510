import { createContext, useContext } from 'react'
import { createStore, useStore } from 'zustand'
import { type ChequePrintEntry, createChequePrintEntry } from '../../../common/cheques/cheque'
import {
  type ChequeBankLayout,
  type ChequeBankRow,
  type ChequeFieldKey,
  normalizeChequeBankLayout,
} from '../../../common/cheques/layout'
import { type BatchChoice, NO_CHOICE } from './batch/batchView'
import type { ReadyCheque, RowId } from './batch/rows'
import { keptOnDevice, type MarkedCheques } from './kept'

/** What comes with a session. A guest has none of it, and loads none of its code. */
interface ChequeAccount {
  userId: number
  branchId: number | null
  isPlatformOwner: boolean
  loadBanks: () => Promise<ChequeBankRow[]>
  /**
   * Of these cheques of the ledger, those that still wait, as they are stored now; and whether this device knows what
   * the others have done, and they hear of it at once.
   */
  findReady: (keys: readonly string[]) => Promise<{ ready: ReadyCheque[]; isHeard: boolean }>
  markPrinted: (keys: readonly string[], batch: string) => Promise<void>
  /** They went to the printer, and did not come out of it. Gives those that no other device has marked since. */
  markUnprinted: (keys: readonly string[], batch: string) => Promise<string[]>
  /** Whether another device has marked one of them before, or changed its payment, as far as the server has answered. */
  isOvertaken: (cheques: MarkedCheques) => Promise<boolean>
}

export type EditorSection = 'name' | 'image' | 'offset' | 'fields' | 'size' | 'cross'

interface DeskState extends BatchChoice {
  /** Empty while they are loaded for the first time. */
  layouts: ChequeBankLayout[]
  loadFault: string
  activeId: string
  isPickingBank: boolean

  isEditingLayout: boolean
  section: EditorSection | null
  selectedField: ChequeFieldKey | null
  /** Pixels to the millimetre. */
  zoom: number

  form: ChequePrintEntry
  /** Beside the ledger's cheques the form is folded away until it is asked for. */
  isFormOpen: boolean
  /** Null while the ledger's cheques are not known. */
  ready: ReadyCheque[] | null
  /** Printed, but the ledger could not be told: they are not offered again. */
  unmarked: string[]
  editedRow: RowId | null
  printAmount: { row: RowId; value: number | null } | null
}

/** All that one opening of the cheque screen works with. */
export function createDesk(account: ChequeAccount | null) {
  const kept = keptOnDevice(account?.userId ?? null, account?.branchId ?? null)
  const store = createStore<DeskState>(() => ({
    layouts: [],
    loadFault: '',
    activeId: kept.activeBank.read(),
    isPickingBank: true,
    isEditingLayout: false,
    section: 'fields',
    selectedField: null,
    zoom: 3,
    form: createChequePrintEntry(),
    isFormOpen: false,
    ready: null,
    unmarked: [],
    editedRow: null,
    printAmount: null,
    ...NO_CHOICE,
  }))
  store.subscribe(({ activeId }, before) => {
    if (activeId && activeId !== before.activeId) kept.activeBank.write(activeId)
  })
  return { account, kept, store, get: store.getState, set: store.setState }
}

export type Desk = ReturnType<typeof createDesk>

const STILL_LOADING = normalizeChequeBankLayout({ id: '' })

export const activeLayoutOf = ({ layouts, activeId }: DeskState) =>
  layouts.find(({ id }) => id === activeId) ?? layouts[0] ?? STILL_LOADING

export const DeskContext = createContext<Desk | null>(null)

export function useDesk() {
  const desk = useContext(DeskContext)
  if (!desk) throw new Error('This belongs inside the cheque screen.')
  const state = useStore(desk.store)
  return { desk, ...state, layout: activeLayoutOf(state), isOwner: desk.account?.isPlatformOwner === true }
}
