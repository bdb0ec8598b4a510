/*
 * Shows the address book kept in this browser, lets the user search, edit, select and delete, and
 * prints the selected addresses as labels. The page holds the state and hands it to AddressPanel
 * and AddressRow; localBook reads and writes the storage, simpleSheet builds the labels and
 * printSheet prints them. Selection, copies and the open history are remembered by position, and
 * positions shift when an address is deleted. So a change to the book is followed by reload, which
 * reads it again, carries selection and copies over to the new list and closes the history.
 */
import { useState } from 'react'
import { sumOf } from '../../../../common/money'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { pin } from '../../../ui/controls/icons'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { SearchField } from '../../../ui/form/SearchField'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Notice } from '../../../ui/lists/ListNotice'
import { OWNER_NAME } from '../defaults'
import { matchesSearch } from '../screen/entries'
import { MOST_BOXES, wholeUpTo } from '../screen/useSelection'
import { printSheet } from '../sheets/printSheet'
import { AddressPanel, type OpenForm } from './AddressPanel'
import { AddressRow } from './AddressRow'
import {
  localDeleteAddress,
  localGetAddresses,
  localLogPrint,
  noteLastBoxes,
  type PlacedAddress,
  requireAsDrawn,
} from './localBook'
import { type SimpleOptions, simpleSheet } from './simpleSheet'
import { showFailure, showStatus } from './status'

export const TITLE = `${OWNER_NAME} ZIVI RUVUZED IVEDUDI`.trim()

const OPTIONS: [name: keyof SimpleOptions, label: string][] = [
  ['footerPhones', 'SHOW FOOTER PHONE NUMBERS'],
  ['boxNumbers', 'SHOW BOX NUMBERS'],
  ['summary', 'PRINT DELIVERY SUMMARY'],
]

/** What this window has just done to the book. */
interface Change {
  editedAt?: number
  deletedAt?: number
}

/** An address book and its labels, without an account and without a server. */
export function StandaloneAddressPage() {
  const [addresses, setAddresses] = useState(localGetAddresses)
  /** Positions, in the order of choosing. */
  const [selection, setSelection] = useState<number[]>([])
  // Counts stay here when an address is deselected and come back when it is chosen again; an
  // address without an entry has 1.
  const [copies, setCopies] = useState(new Map<number, number>())
  const [historyAt, setHistoryAt] = useState<number | null>(null)
  const [form, setForm] = useState<OpenForm>(null)
  const [search, setSearch] = useState('')
  const [options, setOptions] = useState<SimpleOptions>({
    footerPhones: true,
    boxNumbers: true,
    summary: true,
  })
  const printing = useTask()
  // The search only narrows what is drawn. Selected addresses that it hides stay selected and are
  // printed.
  const shown = addresses.filter(address => matchesSearch(address, search))

  /** What is remembered by position follows its address, whoever has moved it. An edited one has other texts by now. */
  function reload({ editedAt, deletedAt = Number.POSITIVE_INFINITY }: Change = {}) {
    const list = localGetAddresses()
    const textsOf = (address?: PlacedAddress) => JSON.stringify({ ...address, position: 0 })
    function placeOf(position: number): number {
      if (position === deletedAt) return -1
      // Addresses behind a deleted one move up by one: with deletedAt 1, position 3 is looked for
      // at 2. Without a deletion the default of infinity is never exceeded and nothing is
      // subtracted.
      const likely = position - Number(position > deletedAt)
      const isHis = (address?: PlacedAddress) => textsOf(address) === textsOf(addresses[position])
      // The likely place is tried before the whole list, so that two addresses with equal texts
      // keep their own places. An edited address no longer has its old texts and is taken at its
      // position. One that is nowhere to be found becomes -1.
      return position === editedAt || isHis(list[likely]) ? likely : list.findIndex(isHis)
    }
    setAddresses(list)
    // Two positions may end on the same address, which Set reduces to one; -1 is dropped.
    setSelection([...new Set(selection.map(placeOf))].filter(position => position >= 0))
    // Lost addresses leave their count under -1, a position no address has.
    setCopies(new Map([...copies].map(([position, count]) => [placeOf(position), count])))
    setHistoryAt(null)
    setSearch('')
  }

  // Errors from the book, such as an address that has moved since it was drawn, are shown, and the
  // list is then read again.
  function withAddress(work: () => void) {
    try {
      work()
    } catch (error) {
      showFailure(error)
      reload()
    }
  }

  async function deleteAddress(address: PlacedAddress) {
    const title = `ARE YOU SURE YOU WANT TO DELETE "${address.shopName}"?`
    if (!(await confirmDialog({ title, confirm: 'DELETE', danger: true }))) return
    withAddress(() => {
      localDeleteAddress(address)
      showStatus('Address deleted successfully!')
      // The form's address may carry a position that has just shifted, and saving it would be
      // refused. A form for a new address has no position and stays open.
      if (form?.edited) setForm(null)
      reload({ deletedAt: address.position })
    })
  }

  async function printSelectedAddresses() {
    // Labels come in the order of choosing, not of the book; a position without an address is
    // skipped.
    const parcels = selection
      .flatMap(position => addresses[position] ?? [])
      .map(address => ({ ...address, copies: copies.get(address.position) ?? 1 }))
    if (parcels.length === 0) return showStatus('PLEASE SELECT AT LEAST ONE ADDRESS TO PRINT.', false)
    try {
      // Logged before printing: if the storage is full this throws and nothing is printed.
      localLogPrint(parcels)
      await printSheet(simpleSheet(parcels, options))
    } catch (error) {
      return showFailure(error, 'ERROR PREPARING PRINT: ')
    }
    noteLastBoxes(parcels)
    reload()
    // Has to come after reload, which sets the selection to the moved positions; the last value
    // set wins.
    setSelection([])
    showStatus(`PRINT JOB SENT WITH ${sumOf(parcels, parcel => parcel.copies)} ADDRESSES`)
  }

  function selectAll() {
    // Replaces the selection, so addresses hidden by the search are deselected.
    setSelection(shown.map(({ position }) => position))
    showStatus(`${shown.length} ADDRESSES SELECTED`)
  }

  function clear() {
    if (selection.length > 0) showStatus('SELECTION CLEARED')
    setSelection([])
  }

  function press({ position }: PlacedAddress) {
    setSelection(
      selection.includes(position) ? selection.filter(other => other !== position) : [...selection, position],
    )
    // At most one row shows its history, and it toggles apart from the selection: after SELECT
    // ALL, pressing a row whose history is closed deselects it and opens the history.
    setHistoryAt(historyAt === position ? null : position)
  }

  const found = shown.length > 0 ? `FOUND ${shown.length} MATCHES FOR` : 'NO MATCHES FOUND FOR'
  return (
    <main className="mx-auto grid max-w-200 grid-cols-1 gap-space p-4">
      <h1 className="flex items-center gap-2 py-2 text-xl font-semibold">
        <Icon of={pin} size={26} className="text-accent" /> {TITLE}
      </h1>
      <AddressPanel addresses={addresses} form={form} onForm={setForm} onReload={reload} />
      <Card title="SAVED ADDRESSES">
        <div className="grid grid-cols-1 gap-3">
          <fieldset className="flex flex-wrap gap-x-5 rounded-control border border-line px-3 pb-1">
            <legend className="ui-field__label px-1">PRINT OPTIONS</legend>
            {OPTIONS.map(([name, label]) => (
              <ToggleRow
                key={name}
                label={label}
                checked={options[name]}
                onChange={isOn => setOptions({ ...options, [name]: isOn })}
              />
            ))}
          </fieldset>
          <div className="grid gap-2 sm:flex">
            <Button busy={printing.isBusy} onClick={() => printing.run(printSelectedAddresses)}>
              {printing.isBusy ? 'PREPARING PRINT JOB...' : 'PRINT'}
            </Button>
            <Button variant="quiet" onClick={selectAll}>
              SELECT ALL
            </Button>
            <Button variant="quiet" onClick={clear}>
              CLEAR
            </Button>
          </div>
          <SearchField
            label="Search addresses"
            placeholder="SEARCH ADDRESSES..."
            clearName="Clear search"
            value={search}
            onChange={setSearch}
            onKeyDown={event => event.key === 'Escape' && setSearch('')}
          />
          <p role="status" className="text-sm text-muted uppercase empty:hidden">
            {search.trim() && `${found} "${search}"`}
          </p>
          {shown.length === 0 && <Notice icon={pin} title="NO ADDRESSES FOUND." />}
          <ul className="grid max-h-112.5 grid-cols-1 gap-2 overflow-y-auto">
            {shown.map(address => (
              <AddressRow
                key={address.position}
                address={address}
                copies={
                  selection.includes(address.position) ? (copies.get(address.position) ?? 1) : undefined
                }
                showsHistory={historyAt === address.position}
                onPress={() => press(address)}
                onCopies={count =>
                  setCopies(new Map(copies).set(address.position, wholeUpTo(MOST_BOXES, count)))
                }
                onEdit={() =>
                  withAddress(() => {
                    // Throws if the address has moved, so that no form opens for a stale position.
                    requireAsDrawn(address)
                    setForm({ edited: address })
                  })
                }
                onDelete={() => deleteAddress(address)}
              />
            ))}
          </ul>
        </div>
      </Card>
    </main>
  )
}
