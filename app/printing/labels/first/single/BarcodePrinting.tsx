/*
 * Runs the whole screen for printing waiting stickers straight to a USB printer: its link, the
 * filters, the selection, and the actions on what is selected. Rows and selection live in
 * `useStickerList`, the device in `useUsbLink`, and the filters and the current step here.
 * Calibrating, connecting, printing and cancelling go through `run`, and while a step is set the
 * fieldset disables the controls inside it. The print and calibrate runs get `screen`, through
 * which they report their steps and change the link.
 */
import { useState } from 'react'
import { formatRupees } from '../../../../../common/money'
import type { PendingStickerItem } from '../../../../data/stickers/pendingStickers'
import { cancelItemsLocal } from '../../../../data/stickers/stickerWrites'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { Spinner } from '../../../../ui/controls/Spinner'
import { Dot } from '../../../../ui/controls/State'
import { NumberField } from '../../../../ui/form/NumberField'
import { SearchField } from '../../../../ui/form/SearchField'
import { useTask } from '../../../../ui/form/useTask'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { Figures } from '../../../../ui/page/Figures'
import { usePage } from '../../../../ui/page/usePage'
import { webUsb } from '../../../dispatch/transports/webUsb'
import { BatchDialogs } from '../../jobs/history/BatchDialogs'
import { shownRows, WHOLE_LIST } from '../../jobs/screen/shownStickers'
import { tell } from '../../jobs/tell'
import { StickerRows } from '../StickerRows'
import { type StickerList, stickersOf, useStickerList } from '../useStickerList'
import { calibrateAndNamePrinter, printSelectedStickers } from './printerRuns'
import { connectBarcodePrinter } from './usbLabelPrinter'
import { useUsbLink } from './useUsbLink'

/** Prints the waiting stickers with the default first-generation template, on a USB printer. */
export function BarcodePrinting() {
  const { openPage } = usePage()
  const list = useStickerList()
  const { link, setLink, refresh } = useUsbLink()
  const task = useTask()
  // Serves as both the progress text and the lock: any text but an empty one disables the fieldset
  // and puts the spinner in place of the dot.
  const [step, setStep] = useState('')
  const [view, setView] = useState(WHOLE_LIST)
  // The history dialogs are mounted only while this is true, so they start afresh at each opening.
  const [hasHistory, setHistory] = useState(false)
  const { rows, selected } = list
  // Taken from all waiting rows and not from the shown ones, so that a search does not make chips
  // disappear. Rows without a category add no chip and are counted under All only.
  const categories = [...new Set(rows.map(row => row.category_name).filter(Boolean))]
  // A category can vanish when its last row is printed or cancelled. The view then falls back to
  // All instead of showing an empty list. `view` keeps the old name, so the filter holds again if
  // such a row returns.
  const category = categories.includes(view.category_name) ? view.category_name : ''
  const shown = shownRows(rows, { ...view, category_name: category })
  // Counts stickers, not rows: two selected rows with 3 and 4 stickers give 7. Printing and this
  // count go by `selected`, whatever the filters show, while Select All takes just the shown rows.
  const stickers = stickersOf(selected)
  const screen = { link, setLink, setStep }
  // The step is cleared whether the work succeeds or fails, or the fieldset would stay disabled.
  // The actions can therefore set steps and return early without tidying up.
  const run = (work: () => Promise<unknown>) => task.run(() => work().finally(() => setStep('')))

  async function connect() {
    setStep('Connecting...')
    // Null means that no printer was picked or that it could not be used, which the user has
    // already been told. The link then stays as it was.
    const connected = await connectBarcodePrinter()
    if (connected) setLink(connected)
  }

  async function print() {
    // The list starts over only after a run that went well. After a failed one the selection
    // stays, ready for another try.
    if (await printSelectedStickers(selected, screen)) await list.startOver()
  }

  async function cancelPickedStickers() {
    // Names the number of rows, not of stickers: one product with 20 stickers is one item.
    const title = `Cancel ${selected.length} items?`
    const text = 'They will be marked as cancelled without printing.'
    if (!(await confirmDialog({ title, text, confirm: 'Cancel stickers', cancel: 'Keep', danger: true })))
      return
    // Set only after the answer, so that the screen is not shown as busy while the question is
    // open.
    setStep('Cancelling items...')
    // Both outcomes are handled here, so a failed write ends in a message and not in a rejected
    // task.
    await cancelItemsLocal(selected.map(row => row.id)).then(
      () => tell(`${selected.length} items cancelled`, 'success', 1_500),
      () => tell('Failed to cancel items', 'error'),
    )
  }

  return (
    <fieldset disabled={step !== ''} className="grid min-w-0 grid-cols-1 gap-3">
      <section aria-label="Printer" className="ui-card flex flex-wrap items-center gap-2">
        <p
          role="status"
          className="mr-auto flex min-w-0 items-center gap-2 font-semibold [overflow-wrap:anywhere] max-sm:w-full"
        >
          {step ? <Spinner size={16} /> : <Dot tone={link.device ? 'good' : 'warn'} />}
          {step || link.status || (link.device ? 'Connected' : 'Disconnected')}
        </p>
        {link.device && (
          <Button variant="quiet" onClick={() => run(() => calibrateAndNamePrinter(screen))}>
            Calibrate
          </Button>
        )}
        <Button variant="quiet" onClick={() => refresh(true)}>
          Refresh
        </Button>
        <Button variant="quiet" disabled={!webUsb()} onClick={() => run(connect)}>
          {webUsb() ? 'Connect' : 'Not Supported'}
        </Button>
        <Button variant="quiet" onClick={() => setHistory(true)}>
          History
        </Button>
        <Button variant="quiet" title="Barcode Settings" onClick={() => openPage('barcodeSettings')}>
          Settings
        </Button>
      </section>
      <Figures
        label="Waiting"
        figures={Object.entries({
          Items: rows.length,
          Stickers: stickersOf(rows),
          Categories: categories.length,
        }).map(([label, count]) => ({ label, value: String(count) }))}
      >
        <Button
          size="lg"
          className="max-sm:w-full"
          disabled={!link.device || stickers === 0}
          onClick={() => run(print)}
        >
          Print{stickers > 0 && ` (${stickers})`}
        </Button>
      </Figures>
      <SearchField
        label="Search products"
        placeholder="Search products..."
        value={view.search}
        onChange={search => setView({ ...view, search })}
      />
      <div className="flex gap-2 overflow-x-auto p-0.5 whitespace-nowrap *:flex-none">
        {['', ...categories].map(name => (
          <Chip key={name} on={category === name} onClick={() => setView({ ...view, category_name: name })}>
            {name || 'All'} ({rows.filter(row => !name || row.category_name === name).length})
          </Chip>
        ))}
      </div>
      <div className="flex flex-wrap items-center gap-1">
        <p className="mr-auto text-sm text-muted tabular-nums max-sm:w-full">
          {selected.length} Selected · {stickers} Stickers
        </p>
        <Button variant="ghost" onClick={() => list.select(shown)}>
          Select All
        </Button>
        <Button variant="ghost" onClick={() => list.select([])}>
          Clear
        </Button>
        <Button variant="ghost" disabled={selected.length === 0} onClick={() => run(cancelPickedStickers)}>
          Cancel
        </Button>
      </div>
      <StickerRows
        list={list}
        shown={shown}
        emptyText={
          rows.length === 0
            ? 'No pending stickers. Set a sticker count on products to show them here.'
            : 'No products match your filters.'
        }
        drawWords={row => (
          <>
            <span className="ui-row__title">{row.product_name}</span>
            <span className="ui-row__note">
              {[formatRupees(row.selling_price), row.item_code && `#${row.item_code}`]
                .filter(Boolean)
                .join(' · ')}
            </span>
          </>
        )}
        drawCount={row => <Quantity row={row} list={list} />}
      />
      {hasHistory && (
        <BatchDialogs
          onClose={() => setHistory(false)}
          onRecall={() => {
            // The dialogs close at once, without waiting for the list to start over.
            setHistory(false)
            void list.startOver()
          }}
        />
      )}
    </fieldset>
  )
}

/**
 * Edits a row's count in place and stores each change as it is typed, unlike a field that waits to
 * be left. Typing over 12 with 7 can thus store 0 for a moment, when the field is emptied in
 * between.
 */
function Quantity({ row, list }: { row: PendingStickerItem; list: StickerList }) {
  /** An emptied field stores 0, and stays empty for the next digit. */
  const [isEmptied, setEmptied] = useState(false)
  async function editStickerCount(typed: number | null) {
    // Set before the write is awaited, so that the stored 0 does not jump into the field while
    // somebody is typing. Leaving the field clears the flag, and the stored count shows again.
    setEmptied(typed === null)
    // The notice appears only when `setCount` answers that it went well.
    if (await list.setCount(row, typed ?? 0)) tell('Count updated', 'success', 1_000)
  }
  return (
    <div className="flex flex-none items-center gap-2 text-xs text-muted">
      <span aria-hidden="true">QTY</span>
      <NumberField
        label={`QTY of ${row.product_name}`}
        hideLabel
        kind="whole"
        maxLength={4}
        className="w-20"
        value={isEmptied ? null : row.sticker_count}
        onChange={editStickerCount}
        onBlur={() => setEmptied(false)}
      />
    </div>
  )
}
