import type { PrintLogItem } from '../../../../common/addresses/addressWire'
import { readJsonSetting, readRecordSetting } from '../../../foundation/settingsStore'
import { lsColon } from '../../../foundation/slot'
import {
  listIn,
  MOST_PRINTS_KEPT,
  normalizePrintAddress,
  type PrintAddress,
  STANDALONE_ADDRESSES,
  STANDALONE_HISTORY,
} from './printAddress'

const BUSINESSES = lsColon('addressPrinter:businesses:v1')

/** What the server has not heard of yet. New addresses need no entry: their local ids tell. */
interface Waiting {
  changed: string[]
  deleted: string[]
  prints: PrintLogItem[]
}

const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))

function noteBusiness(businessId: number | null) {
  const known = readRecordSetting(BUSINESSES)
  if (businessId === null || known.last === businessId) return known
  const noted = { first: known.first ?? businessId, last: businessId }
  try {
    store(BUSINESSES, noted)
  } catch (error) {
    console.warn('[addressPrinting] The business could not be noted:', error)
  }
  return noted
}

export type DeviceBook = ReturnType<typeof openDeviceBook>

/**
 * What this device keeps for one business; signed out (null), for the one that used it last. The first business takes
 * over what was there before it, also the list of the standalone page. Writes throw when the storage is full.
 */
export function openDeviceBook(businessId: number | null) {
  const { first, last } = noteBusiness(businessId)
  const isFirst = first === last
  const keyOf = (name: string) => lsColon(`addressPrinter:${name}${isFirst ? '' : `:${last}`}`)
  const inherited = (key: string) => (isFirst ? listIn(readJsonSetting(key)) : [])
  const [addresses, history, migrated, waiting] = [
    keyOf('addresses:v2'),
    keyOf('printHistory:v2'),
    keyOf('dbMigrated:v1'),
    keyOf('waiting:v1'),
  ]

  function writeAddresses(list: readonly PrintAddress[]): void {
    store(addresses, list)
    // Else the old list would come back as soon as the last address is deleted.
    store(migrated, true)
  }

  const readWaiting = (): Waiting => ({ changed: [], deleted: [], prints: [], ...readRecordSetting(waiting) })

  return {
    businessId,
    keyOf,
    writeAddresses,
    readWaiting,
    readAddresses(): PrintAddress[] {
      const own = listIn(readJsonSetting(addresses))
      if (own.length > 0 || readJsonSetting(migrated) === true) return own.map(normalizePrintAddress)
      const old = inherited(STANDALONE_ADDRESSES).map(normalizePrintAddress)
      if (old.length > 0) writeAddresses(old)
      return old
    },
    readHistory(): unknown[] {
      const own = readJsonSetting(history)
      return Array.isArray(own) ? own : inherited(STANDALONE_HISTORY)
    },
    writeHistory: (entries: readonly unknown[]) => store(history, entries.slice(0, MOST_PRINTS_KEPT)),
    changeWaiting(change: (before: Waiting) => Partial<Waiting>): void {
      const before = readWaiting()
      store(waiting, { ...before, ...change(before) })
    },
  }
}
