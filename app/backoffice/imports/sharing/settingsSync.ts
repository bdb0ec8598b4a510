import {
  buildSharePatch,
  type FileImportSettings,
  mergeSharedSettings,
  type SharedState,
} from '../../../../common/imports/fileSettings'
import { normalizeCalculatorSettings, type RatePatch } from '../../../../common/imports/landedCosts'
import type { ColumnMapping } from '../../../../common/imports/mappingFields'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import type { SharedImportClient } from './sharedImportClient'

type Change = (record: FileImportSettings) => FileImportSettings

/** The change is stored, and the next sync shares it. The sync status has said so. */
class NotSharedYet extends Error {
  constructor(
    readonly stored: FileImportSettings,
    cause: unknown,
  ) {
    super(errorMessage(cause), { cause })
  }
}

/** For `.catch(…)` of whoever is content when his change is on the device. */
export function storedAnyway(error: unknown): FileImportSettings {
  if (error instanceof NotSharedYet) return error.stored
  throw error
}

interface SettingsPorts {
  client: Pick<SharedImportClient, 'has' | 'pull' | 'push'>
  /** The device's record of a file. */
  read(fileId: string): Promise<FileImportSettings | null | undefined>
  /** Reads, changes and writes it in one transaction. */
  update(fileId: string, change: Change): Promise<FileImportSettings>
  /** Where the signed-in user works. */
  destination: { business_id: number; branch_id: number }
  setStatus(text: string): void
}

const RATES = ['exchangeRate', 'calculator'] as const
const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)
const notShareable = (count: number) =>
  `${count} older local import ${count === 1 ? 'receipt' : 'receipts'} could not be shared automatically.`

/** Every change is stored on the device first, and stays marked until the server has it. */
export function createSettingsSync({ client, read, update, destination, setStatus }: SettingsPorts) {
  const clientOf = (fileId: string) => (client.has(fileId) ? client : null)
  const patchOf = (record: FileImportSettings, shared: SharedState) =>
    buildSharePatch(record, shared, destination.business_id, destination.branch_id)

  /** What was changed on the device since `before` was read is newer than the answer. */
  const takeIn = (fileId: string, before: FileImportSettings, shared: SharedState, wasPushed: boolean) =>
    update(fileId, now => {
      const isPushed = wasPushed && now.__changeCount === before.__changeCount
      // A record begins with an empty rate, which nobody has typed.
      const isTyped = (name: (typeof RATES)[number]) => !isSame(now[name] || '', before[name] || '')
      const typed = RATES.filter(isTyped).map(name => [name, now[name]])
      const merged = mergeSharedSettings(
        { ...now, __sharedDirty: Boolean(now.__sharedDirty) && !isPushed },
        shared,
      )
      return { ...merged, ...Object.fromEntries(typed) }
    })

  /** Gives the shared state, or nothing when the rates stay pending. */
  async function pushRateSettings(fileId: string, values: RatePatch): Promise<SharedState | undefined> {
    try {
      const shared = await client.push(fileId, values)
      await update(fileId, record => {
        const pending = { ...record.__pendingRateSettings }
        for (const name of RATES) if (isSame(pending[name], values[name])) delete pending[name]
        return { ...record, __pendingRateSettings: pending }
      })
      return shared
    } catch (error) {
      setStatus(`Rates saved on this device. Shared update pending: ${errorMessage(error)}`)
      return undefined
    }
  }

  async function syncFileSettings(fileId: string): Promise<FileImportSettings> {
    const record = (await read(fileId)) ?? {}
    const server = clientOf(fileId)
    if (!server || !navigator.onLine) return record
    let shared = await server.pull(fileId)
    const pending = (await read(fileId))?.__pendingRateSettings ?? {}
    if (Object.keys(pending).length > 0) shared = (await pushRateSettings(fileId, pending)) ?? shared
    if (!record.__sharedDirty) return takeIn(fileId, record, shared, false)

    const { patch, skipped } = patchOf(record, shared)
    if (skipped > 0)
      setStatus(`${notShareable(skipped)} The server file and saved products remain available.`)
    const pushed = await server
      .push(fileId, patch)
      .catch(error => setStatus(`Online update pending: ${errorMessage(error)}`))
    return takeIn(fileId, record, pushed ?? shared, Boolean(pushed))
  }

  /** Fails with `NotSharedYet` when only the sharing failed. */
  async function saveAndShareFileSettings(fileId: string, change: Change): Promise<FileImportSettings> {
    const server = clientOf(fileId)
    if (!server) return update(fileId, change)
    const stored = await update(fileId, record => ({
      ...change(record),
      __sharedDirty: true,
      __changeCount: (record.__changeCount ?? 0) + 1,
    }))
    try {
      const { patch, skipped } = patchOf(stored, await server.pull(fileId))
      const shared = await server.push(fileId, patch)
      setStatus(
        skipped > 0
          ? `${notShareable(skipped)} New imports are still saved online.`
          : 'Shared Excel updated. Other users in this business can see the balance and product codes.',
      )
      return await takeIn(fileId, stored, shared, true)
    } catch (error) {
      setStatus(`Saved on this device; online update pending: ${errorMessage(error)}`)
      throw new NotSharedYet(stored, error)
    }
  }

  async function saveRateSettings(fileId: string, makeValues: (record: FileImportSettings) => RatePatch) {
    const isShared = clientOf(fileId) !== null
    let values: RatePatch = {}
    await update(fileId, record => {
      values = makeValues(record)
      const pending = isShared && { __pendingRateSettings: { ...record.__pendingRateSettings, ...values } }
      return { ...record, ...values, ...pending }
    })
    if (isShared && navigator.onLine) await pushRateSettings(fileId, values)
  }

  const failAs = (what: string) => (cause: unknown) => {
    throw new Error(`${what}: ${errorMessage(cause)}`, { cause })
  }

  // The last three fail only when the device could not store the value, with the sentence to show.
  return {
    syncFileSettings,
    saveAndShareFileSettings,
    saveExchangeRate: (fileId: string, exchangeRate: string) =>
      saveRateSettings(fileId, () => ({ exchangeRate })).catch(
        failAs('Exchange rate could not be saved locally'),
      ),
    saveOriginalRate: (fileId: string, originalRate: string) =>
      saveRateSettings(fileId, ({ calculator }) => ({
        calculator: { ...normalizeCalculatorSettings(calculator), originalRate },
      })).catch(failAs('Calculator settings could not be saved locally')),
    saveColumnMapping: (fileId: string, columnMapping: ColumnMapping) =>
      saveAndShareFileSettings(fileId, record => ({ ...record, columnMapping }))
        .catch(storedAnyway)
        .catch(failAs('Column mapping could not be saved locally')),
  }
}
