import { newLocalId } from '../../../common/records/ids'
import { readRecordSetting } from '../../foundation/settingsStore'
import { IDB_NAMES, lsColon } from '../../foundation/slot'
import { withTimeLimit } from './requests'
import { inSmallDatabase } from './smallDatabase'

// A browser can write a database to disk at once, and writes its settings store a minute late or later. After a power cut
// the settings are older than the records: a payment that was booked lies in its form again, and the bill in progress
// lacks its last goods. What must not fall behind the records has a copy in a database.

/** A device that has just got its power back is at its slowest. */
const PATIENCE_MS = 5000
const NOT_COPIED = 'The setting was not copied'

/** Lies in the settings store itself, and so goes back in time with it. */
const MARK_KEY = lsColon('settings_copied')

interface Mark {
  /** A store that was emptied is another one, and gets nothing back. */
  store: string
  /** Of the changes that were copied. */
  count: number
}

interface SettingCopy extends Mark {
  key: string
  /** Null for a setting that was removed. */
  text: string | null
}

function readMark(): Mark {
  const { store, count } = readRecordSetting(MARK_KEY)
  return typeof store === 'string' ? { store, count: Number(count) } : { store: newLocalId(), count: 0 }
}

const writeMark = ({ store, count }: Mark) => localStorage.setItem(MARK_KEY, JSON.stringify({ store, count }))

/** After each change of such settings. Never fails: without their copies they are as safe as the others. */
export async function copySettings(...keys: string[]): Promise<void> {
  try {
    const { store, count } = readMark()
    const mark = { store, count: count + 1 }
    writeMark(mark)
    const changed = keys.map((key): SettingCopy => ({ key, text: localStorage.getItem(key), ...mark }))
    const putAll = (copies: IDBObjectStore) => {
      for (const copy of changed) copies.put(copy, copy.key)
      return copies.count()
    }
    await inSmallDatabase(IDB_NAMES.settings, 'readwrite', putAll, NOT_COPIED)
  } catch (error) {
    console.warn(NOT_COPIED, error)
  }
}

/**
 * At the start, before anybody reads them: repeats the changes that the settings store has lost. Never fails; false when
 * the copies could not be read.
 */
export async function restoreSettings(): Promise<boolean> {
  const read = (copies: IDBObjectStore): IDBRequest<SettingCopy[]> => copies.getAll()
  try {
    const reading = inSmallDatabase(IDB_NAMES.settings, 'readonly', read, NOT_COPIED)
    const copies = await withTimeLimit(reading, PATIENCE_MS, 'The copies did not come in time')
    const mark = readMark()
    const lost = copies.filter(({ store, count }) => store === mark.store && count > mark.count)
    for (const { key, text } of lost) {
      if (text === null) localStorage.removeItem(key)
      else localStorage.setItem(key, text)
    }
    // Written without need, it could take back what another window has just counted.
    if (lost.length > 0 || localStorage.getItem(MARK_KEY) === null)
      writeMark({ ...mark, count: Math.max(mark.count, ...lost.map(({ count }) => count)) })
    return true
  } catch (error) {
    console.warn('The settings stay as they were stored:', error)
    return false
  }
}
