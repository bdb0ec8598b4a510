/*
 * Supplies the actions for editing, deleting, saving and adding address entries, and remembers
 * which form or contact is open. Manual entries are changed through changeManual, while deletes of
 * other entries and all saves go to the address book and are followed by reload. The selection is
 * kept in step, so a deleted entry leaves it and a new manual label joins it with its copies.
 */
import { useState } from 'react'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { leavePage } from '../../../../ui/layers/unsavedWork'
import { deletePrintAddress, savePrintAddress } from '../../book/addressBook'
import type { DeviceBook } from '../../book/deviceBook'
import { capitals } from '../../book/printAddress'
import { type AddressListEntry, isContact, showAddressStatus } from '../entries'
import { reportFailure } from '../useOwnEntries'
import { MOST_BOXES, type SelectedEntry, type Selection } from '../useSelection'

interface Lists {
  book: DeviceBook
  saved: readonly AddressListEntry[]
  reload: () => void
  changeManual: (edit: (before: AddressListEntry[]) => AddressListEntry[]) => void
  selection: Selection
  /**
   * A returned text blocks the edit of a contact and is shown as the reason.
   */
  whyNoEdit?: (contact: AddressListEntry) => string | undefined
}

/** The address form is open: for this address, or for a new one. */
export type OpenForm = { edited?: AddressListEntry } | null
export type EntryActions = ReturnType<typeof useEntryActions>

export function useEntryActions({ book, saved, reload, changeManual, selection, whyNoEdit }: Lists) {
  const [form, setForm] = useState<OpenForm>(null)
  const [contact, setContact] = useState<AddressListEntry | null>(null)

  // Deselecting comes last, so when the address book call throws, the entry stays selected and no
  // reload happens.
  async function remove({ id, source, shopName }: AddressListEntry) {
    if (!(await confirmDialog({ title: `Delete "${shopName}"?`, confirm: 'Delete', danger: true }))) return
    if (source === 'manual') changeManual(before => before.filter(entry => entry.id !== id))
    else {
      showAddressStatus(await deletePrintAddress(book, id))
      reload()
    }
    selection.remove(id)
  }

  async function save(entry: AddressListEntry) {
    // Name and street alone decide, compared through capitals. The same shop in the same street
    // with another phone number is therefore refused as already saved.
    const isSame = (one: AddressListEntry) =>
      capitals(one.shopName) === capitals(entry.shopName) && capitals(one.street) === capitals(entry.street)
    if (saved.some(isSame)) return showAddressStatus('Already in saved addresses', false)
    await savePrintAddress(book, entry)
    showAddressStatus(`Saved "${entry.shopName}" to address book`)
    reload()
  }

  return {
    form,
    setForm,
    contact,
    closeContact: () => setContact(null),
    edit(entry: AddressListEntry) {
      const fault = isContact(entry.source) && whyNoEdit?.(entry)
      if (fault) showAddressStatus(fault, false)
      else if (isContact(entry.source)) setContact(entry)
      else leavePage(() => setForm({ edited: entry }))
    },
    // Inside this arrow, remove means the function above, not this property. Failures are caught
    // here, so a row can call it without awaiting.
    remove: (entry: AddressListEntry) => remove(entry).catch(reportFailure('Delete failed')),
    save: (entry: AddressListEntry) => save(entry).catch(reportFailure('Save failed')),
    // Copies and startBox belong to the selection, not to the listed entry, so they are split off
    // first. The id has to be selected before its copies can be set.
    addManual({ copies, startBox: _, ...entry }: SelectedEntry) {
      changeManual(before => [entry, ...before])
      selection.add(entry.id)
      selection.setEntryCopies(entry.id, copies, MOST_BOXES)
      showAddressStatus('Added to selection')
    },
  }
}
