/*
 * Joins the stored sender and options with the selected addresses into one sheet, for the preview
 * and for printing. Settings and options are kept on the device under keys of the given book, and
 * addressSheet turns them and the items into cells, layout and styles. Both ways to print run
 * through the same task, which reports a failure and passes it on. Printing entries waits for the
 * print step before it clears the selection, logs the prints and raises the count.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { sumOf } from '../../../../../common/money'
import { deviceSetting } from '../../../../foundation/deviceSetting'
import { useTask } from '../../../../ui/form/useTask'
import { logAddressPrints } from '../../book/addressBook'
import type { DeviceBook } from '../../book/deviceBook'
import { SAMPLE } from '../../RecipientFields'
import { type AddressLabelItem, addressCells, fragileCells } from '../../sheets/cells'
import { getAddressLabelLayout } from '../../sheets/layouts'
import { printSheet } from '../../sheets/printSheet'
import { labelStylesIn, type Sheet } from '../../sheets/sheet'
import { showAddressStatus } from '../entries'
import { reportFailure } from '../useOwnEntries'
import type { SelectedEntry, Selection } from '../useSelection'
import {
  type AddressPrintOptions,
  type AddressPrintSettings,
  cleanOptions,
  cleanSettings,
  type FoundSender,
  withSender,
} from './printSettings'

/**
 * Fill the sheet while nothing is selected, one owing and one in credit, so that both kinds of
 * balance can be seen.
 */
const DEMO_ADDRESS_ITEMS: AddressLabelItem[] = [
  { ...SAMPLE, balance: 4500, copies: 2, startBox: 1 },
  {
    shopName: 'OCEAN TEXTILES',
    street: '48 HARBOUR STREET',
    city: 'GALLE',
    phone: '0719876543',
    balance: -1200,
    copies: 1,
    startBox: 1,
  },
]

/**
 * Options are spread over settings, so where both hold a field, such as colorMode, the options
 * decide. A bill number that is switched off stays stored and is only left out here.
 */
function addressSheet(
  items: readonly AddressLabelItem[],
  options: AddressPrintOptions,
  settings: AddressPrintSettings,
): Sheet {
  const billId = options.addBillId ? options.billId.trim() : ''
  return {
    title: options.printFragile ? 'Print Address + Fragile' : 'Print Addresses',
    cells: addressCells(items, { ...settings, ...options, billId, note: options.note.trim() }),
    layout: getAddressLabelLayout(options.layoutId),
    styles: labelStylesIn(options.colorMode),
  }
}

export type Printing = ReturnType<typeof usePrinting>

/** Sender and options as this device keeps them, the sheet that they make, and the two ways to print. */
export function usePrinting(book: DeviceBook, selection: Selection, sender: FoundSender | undefined) {
  // Made once, for the book of the first render. Another book needs a fresh mount.
  const [stored] = useState(() => ({
    settings: deviceSetting(book.keyOf('appSettings:v1'), cleanSettings),
    options: deviceSetting(book.keyOf('printOptions:v4'), cleanOptions),
  }))
  const [settings, options] = [stored.settings.use(), stored.options.use()]
  // Builds on the options of the current render, so changes that belong together go into one call.
  const setOptions = (change: Partial<AddressPrintOptions>) => stored.options.write({ ...options, ...change })

  // A phone that was emptied stays so until the screen is opened again.
  const isSenderTyped = useRef(false)
  // Reads the stored settings afresh instead of depending on the rendered ones, otherwise each
  // write would start the effect again.
  useEffect(() => {
    if (sender && !isSenderTyped.current) stored.settings.write(withSender(stored.settings.read(), sender))
  }, [sender, stored])

  const { selected, labelTotal } = selection
  const sheet = useMemo(
    () => addressSheet(selected.length > 0 ? selected : DEMO_ADDRESS_ITEMS, options, settings),
    [selected, options, settings],
  )
  const [printCount, setPrintCount] = useState(0)
  const task = useTask()
  // The error is thrown on after it is shown, so that the task sees a failed run and not a
  // finished one.
  const run = (print: () => Promise<void>) =>
    task.run(() =>
      print().catch(error => {
        reportFailure('Printing failed. Please try again.')(error)
        throw error
      }),
    )

  async function printEntries(items: readonly SelectedEntry[], clear: boolean) {
    if (items.length === 0) return showAddressStatus('Please select at least one address to print.', false)
    // A failure here ends the function: the selection stays, nothing is logged and printCount does
    // not move.
    await printSheet(addressSheet(items, options, settings))
    showAddressStatus(
      `Print job sent (${sumOf(items, item => item.copies)} labels, A4 ${sheet.layout.label})`,
    )
    if (clear) selection.clear()
    // Only what went to the printer counts, and the printer never waits for the server.
    logAddressPrints(book, items).catch(reportFailure('The print could not be noted.'))
    setPrintCount(count => count + 1)
  }

  async function printFragileStickers() {
    // One sticker for each selected label, or one full page when nothing is selected: 8 on the
    // layout of 8 cells.
    const count = labelTotal || sheet.layout.cells
    await printSheet({ ...sheet, title: 'Fragile Labels', cells: fragileCells(count) })
    showAddressStatus(`Fragile stickers sent (${count} labels on A4)`)
  }

  return {
    settings,
    options,
    setOptions,
    sheet,
    printCount,
    isBusy: task.isBusy,
    printEntries: (items: readonly SelectedEntry[], { clear = true } = {}) =>
      run(() => printEntries(items, clear)),
    printFragileStickers: () => run(printFragileStickers),
    saveSettings(typed: AddressPrintSettings) {
      const name = typed.businessName.trim() || typed.storeName.trim() || 'BUSINESS'
      isSenderTyped.current = true
      // A name equal to the one in the records is not kept as typed, so withSender can take up a
      // later change in the records.
      const typedName = name === sender?.businessName ? '' : name
      stored.settings.write({ ...typed, businessName: name, storeName: name, typedName })
      // The sheet takes its colours from the options, so the saved choice has to be copied there
      // too.
      setOptions({ inkSaver: typed.inkSaver, colorMode: typed.colorMode })
      showAddressStatus('Settings saved successfully!')
    },
  }
}
