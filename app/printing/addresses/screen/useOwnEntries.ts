/*
 * Supplies the address list from two sources in one entry shape. Saved addresses come from the
 * device's copy first and are replaced by the fetched list, on mount and again when the browser
 * comes back online. Manual entries live in React state and in a device setting, and a change is
 * applied to both.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { readNumber } from '../../../../common/text/numbers'
import { deviceSetting } from '../../../foundation/deviceSetting'
import { listPrintAddresses } from '../book/addressBook'
import type { DeviceBook } from '../book/deviceBook'
import { fieldOf, listIn, type PrintAddress, readRecipient } from '../book/printAddress'
import { type AddressListEntry, showAddressStatus } from './entries'

const MANUAL_LABELS_KEPT = 40

/**
 * The error's own message wins. An empty message, or a thrown value that is no Error, gives the
 * fallback.
 */
export const reportFailure = (fallback: string) => (error: unknown) =>
  showAddressStatus((error instanceof Error && error.message) || fallback, false)

const toSavedEntry = ({ id, localId, ...recipient }: PrintAddress): AddressListEntry => ({
  ...recipient,
  id: localId ?? String(id),
  source: 'saved',
})

/** The device's copy stands there at once; the server's list follows. Undefined while there is neither. */
export function useSavedEntries(book: DeviceBook) {
  const [saved, setSaved] = useState<AddressListEntry[]>()
  const reload = useCallback(() => {
    async function load() {
      const copy = book.readAddresses()
      // An empty copy on the first load leaves undefined, so the screen can tell a list still
      // awaited from one without addresses.
      setSaved(before => (before || copy.length > 0 ? copy.map(toSavedEntry) : undefined))
      setSaved((await listPrintAddresses(book)).map(toSavedEntry))
    }
    load().catch(error => {
      // With nothing shown yet, a failure ends the wait with an empty list. A list already shown
      // stays.
      setSaved(before => before ?? [])
      reportFailure('Failed to load addresses')(error)
    })
  }, [book])
  useEffect(() => {
    reload()
    addEventListener('online', reload)
    return () => removeEventListener('online', reload)
  }, [reload])
  return { saved, reload }
}

const toManualEntry = (stored: unknown): AddressListEntry => ({
  ...readRecipient(stored),
  id: fieldOf(stored, 'id'),
  balance: readNumber(fieldOf(stored, 'balance')),
  source: 'manual',
})

/** Newest first. The screen keeps them all, the device the newest. */
export function useManualEntries(book: DeviceBook) {
  const stored = useMemo(
    () => deviceSetting(book.keyOf('manualLabels:v2'), list => listIn(list).map(toManualEntry)),
    [book],
  )
  const [manual, setManual] = useState(stored.read)
  // The edit runs on two lists that may differ, so it must depend on its argument alone. New
  // entries belong in front, because the stored list is cut after the first 40.
  function change(edit: (before: AddressListEntry[]) => AddressListEntry[]) {
    setManual(edit)
    // On what is stored now: another window may have added to it.
    stored.write(edit(stored.read()).slice(0, MANUAL_LABELS_KEPT))
  }
  return [manual, change] as const
}
