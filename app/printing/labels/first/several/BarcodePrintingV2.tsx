/*
 * The page where waiting stickers are ticked, counted, printed or cancelled. `useStickerList`
 * holds the rows and the selection, `useChosenTemplates` the designs and `useLabelPrinter` the
 * state of the printer. Printing and cancelling both work on the current selection, clear it once
 * they succeed and report through `tell`. While a print runs, the whole page is disabled.
 */
import { useState } from 'react'
import { counted } from '../../../../../common/text/counted'
import type { PendingStickerItem } from '../../../../data/stickers/pendingStickers'
import { cancelItemsLocal } from '../../../../data/stickers/stickerWrites'
import { Button } from '../../../../ui/controls/Button'
import { IconButton } from '../../../../ui/controls/IconButton'
import { clock, settings } from '../../../../ui/controls/icons'
import { useTask } from '../../../../ui/form/useTask'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { PageHeaderActions } from '../../../../ui/page/PageHeaderActions'
import { usePage } from '../../../../ui/page/usePage'
import { BatchDialogs } from '../../jobs/history/BatchDialogs'
import { isProductReadyForLabel } from '../../jobs/printableProducts'
import { stickersIn } from '../../jobs/printLabels'
import { printWaitingLabels } from '../../jobs/printRuns'
import { useLabelPrinter } from '../../jobs/screen/useLabelPrinter'
import { messageOf } from '../../jobs/showLabelToast'
import { tell } from '../../jobs/tell'
import { StickerRows } from '../StickerRows'
import { stickersOf, useStickerList } from '../useStickerList'
import { ProductCount, ProductWords } from './productRow'
import { SetupBar } from './SetupBar'
import { toDesign } from './toDesign'
import { useChosenTemplates } from './useChosenTemplates'

/**
 * Compares digits as numbers, so that `A2` comes before `A10`.
 */
const codes = new Intl.Collator(undefined, { numeric: true })

/** What was partly printed comes first, the newest on top; then the rest by item code. */
function inListOrder(a: PendingStickerItem, b: PendingStickerItem): number {
  // The times are compared as text, with `b` first for descending order.
  if (a.batch && b.batch) return b.updated_at.localeCompare(a.updated_at)
  // A row with a batch counts 0 and one without counts 1, so 0 - 1 = -1 puts the batch first. Two
  // rows without a batch give 0 and fall through to the item code.
  return Number(!a.batch) - Number(!b.batch) || codes.compare(a.item_code, b.item_code)
}

/** Prints the waiting stickers with one or more first-generation templates in one run. */
export function BarcodePrintingV2() {
  const { openPage } = usePage()
  const list = useStickerList()
  const templates = useChosenTemplates()
  const state = useLabelPrinter()
  const { isBusy, run } = useTask()
  const [hasHistory, setHistory] = useState(false)
  const { rows, selected } = list
  const { chosen } = templates
  // Only a USB printer is held back for not being ready; with another transport the print may be
  // tried.
  const isUnplugged = state.printer?.transport === 'usb' && !state.isReady
  // The first reason that applies wins, and `false` means none does. It disables the print button
  // and becomes its tooltip. Missing templates are not among the reasons, so `print` has to check
  // for them itself.
  const hindrance =
    (selected.length === 0 && 'Please select products to print') ||
    (!state.printer && 'Set barcode printer in Printer Settings first.') ||
    (isUnplugged && 'Barcode printer not connected. Plug in the USB printer or refresh after connecting.')

  // Called through `run`, so that `isBusy` covers the whole job.
  async function print() {
    if (chosen.length === 0)
      return tell('No templates selected. Please select at least one template.', 'error')
    // Rows can be selected and still add up to no stickers, which the button does not check.
    if (stickersOf(selected) === 0) return tell('Selected products have no sticker count', 'error')
    tell('Generating labels...')
    try {
      // The last argument tells whether the job goes to a remote printer.
      const batches = await printWaitingLabels(
        selected,
        chosen.map(toDesign),
        state.printer?.transport === 'remote',
      )
      // Reached only when printing did not throw. After a failure the selection stays, ready for
      // another try.
      list.select([])
      const names = chosen.map(template => template.template_name).join(', ')
      // The number is taken from the batches that came back, not from the counts on the page.
      tell(
        `Printed ${stickersIn(batches)} stickers using ${chosen.length} template(s): ${names}`,
        'success',
        5_000,
      )
    } catch (error) {
      tell(`Print failed: ${messageOf(error, 'Unknown error')}`, 'error', 4_000)
    }
  }

  async function cancel() {
    const title = `Cancel ${selected.length} selected item(s)?`
    const text = 'They will be removed from pending.'
    // Nothing has been changed yet, so any answer but yes simply leaves.
    if (!(await confirmDialog({ title, text, confirm: 'Cancel stickers', cancel: 'Keep', danger: true })))
      return
    try {
      await cancelItemsLocal(selected.map(row => row.id))
      // Cleared after the write, so that a failed cancel keeps the ticks.
      list.select([])
      // `selected` still is the list of the render in which the click happened, so its length is
      // right although the selection has just been cleared.
      tell(`Cancelled ${selected.length} item(s)`, 'success')
    } catch (error) {
      tell(`Failed to cancel: ${messageOf(error, 'Unknown error')}`, 'error')
    }
  }

  // A disabled fieldset disables the form controls inside it, so counts and ticks cannot change
  // during a print. The rows are copied before sorting because `sort` would reorder the list's own
  // array. "Select All" takes the rows that `isProductReadyForLabel` accepts, while a single row
  // can be ticked once its count is above 0.
  return (
    <fieldset disabled={isBusy} className="grid min-w-0 grid-cols-1 gap-3">
      <PageHeaderActions>
        <IconButton name="Batch History" icon={clock} onClick={() => setHistory(true)} />
        <IconButton name="Template Settings" icon={settings} onClick={() => openPage('barcodeSettings')} />
      </PageHeaderActions>
      <SetupBar {...{ templates, state, isUnplugged }} />
      {rows.length > 0 && (
        <div className="flex flex-wrap items-center gap-1 max-sm:*:px-2">
          <Button variant="ghost" onClick={() => list.select(rows.filter(isProductReadyForLabel))}>
            Select All
          </Button>
          <Button variant="ghost" onClick={() => list.select([])}>
            Deselect All
          </Button>
          {selected.length > 0 && (
            <Button variant="ghost" title="Cancel selected items (remove from pending)" onClick={cancel}>
              Cancel selected
            </Button>
          )}
          <p className="mr-2 ml-auto text-sm text-muted tabular-nums max-sm:w-full">
            {selected.length > 0 &&
              `${counted(selected.length, 'item')} selected · ${counted(stickersOf(selected), 'sticker')} total`}
          </p>
          <Button
            size="lg"
            className="max-sm:w-full"
            busy={isBusy}
            disabled={Boolean(hindrance)}
            title={hindrance || undefined}
            onClick={() => run(print)}
          >
            {isBusy ? 'Printing...' : `Print Selected (${selected.length})`}
          </Button>
        </div>
      )}
      <StickerRows
        list={list}
        shown={[...rows].sort(inListOrder)}
        emptyText="No products with pending barcode stickers found"
        canToggle={row => row.sticker_count > 0}
        drawWords={row => <ProductWords row={row} />}
        drawCount={row => <ProductCount row={row} onCount={count => list.setCount(row, count)} />}
      />
      <p className="text-sm text-muted tabular-nums">
        Total Pending Products: {rows.length}
        {selected.length > 0 && ` · Selected: ${selected.length}`}
      </p>
      {hasHistory && (
        <BatchDialogs
          onRecall={() => tell('Products recalled successfully', 'success')}
          onClose={() => setHistory(false)}
        />
      )}
    </fieldset>
  )
}
