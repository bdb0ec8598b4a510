/*
 * Works out the label queue for the chosen products and designs and draws its first two pages cell
 * by cell. Page count and warnings are derived from the props, with no state of its own. A failed
 * build or a mismatch between designs ends up as a warning, and one warning is enough to block the
 * confirm button. onConfirm passes no queue on, so the one built here serves the preview.
 */
import { useMemo } from 'react'
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import type { LabelProduct } from '../../../../data/stickers/pendingStickers'
import { Button } from '../../../../ui/controls/Button'
import { Message } from '../../../../ui/form/Message'
import { Dialog } from '../../../../ui/layers/Dialog'
import { LabelCellPreview } from '../../designer/LabelCellPreview'
import { getTemplateCellLayout } from '../../engine/layout/cellGrid'
import { buildV2LabelQueue, type V2LabelQueueEntry } from '../../engine/queue'
import { messageOf } from '../showLabelToast'
import { findPlanWarnings } from './printPlan'

interface PrintPlanProps {
  products: readonly LabelProduct[]
  templates: readonly BarcodeTemplateV2[]
  businessName: string
  onConfirm: () => void
  onClose: () => void
}

/** How several designs will share the first pages, before a roll is spent on them. */
export function PrintPlanDialog({ products, templates, businessName, onConfirm, onClose }: PrintPlanProps) {
  // Building the queue may throw. Caught here, during render, the failure becomes a message in the
  // dialog beside an empty queue instead of taking the screen down.
  const { queue, fault } = useMemo(() => {
    try {
      return { queue: buildV2LabelQueue(products, templates) }
    } catch (error) {
      return { queue: [], fault: messageOf(error, 'Print failed') }
    }
  }, [products, templates])
  // The first design's cells stand for the whole plan, and findPlanWarnings reports designs whose
  // cells differ. Without a design, one column keeps the modulo in drawCell valid.
  const { slots, columns } = templates[0] ? getTemplateCellLayout(templates[0]) : { slots: [], columns: 1 }
  // At least 1, since dividing by zero slots would not give a usable page count. With 3 slots, 7
  // labels make 3 pages and page 2 starts at queue index 3.
  const perPage = Math.max(1, slots.length)
  const pages = Math.ceil(queue.length / perPage)
  // A fault stands alone: the queue is empty then, and the plan checks would add a misleading
  // message about missing labels.
  const warnings = fault ? [fault] : findPlanWarnings(templates, queue.length)

  // Slots count from 0 along the rows: with 3 columns, slot 4 lands in column 2 of row 2 and reads
  // "Cell 5".
  function drawCell(slot: number, entry: V2LabelQueueEntry | undefined) {
    // The last page may have fewer labels than slots, and those cells stay blank.
    if (!entry) return null
    const place = { gridColumn: (slot % columns) + 1, gridRow: Math.floor(slot / columns) + 1 }
    return (
      <figure
        key={slot}
        style={place}
        className="grid content-start justify-items-center gap-1 rounded-control bg-raised p-2"
      >
        <LabelCellPreview template={entry.template} item={entry.label} businessName={businessName} />
        <figcaption className="text-center text-xs [overflow-wrap:anywhere]">
          Cell {slot + 1}. {entry.template.template_name} · {entry.label.name || 'Item'}
        </figcaption>
      </figure>
    )
  }

  const footer = (
    <>
      <Button variant="quiet" onClick={onClose}>
        Back to selection
      </Button>
      <Button disabled={warnings.length > 0} onClick={onConfirm}>
        Confirm &amp; print {queue.length}
      </Button>
    </>
  )
  return (
    <Dialog
      title="Check print layout"
      closeName="Close print preview"
      size="lg"
      footer={footer}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-3">
        <p className="font-semibold">
          {templates.length} designs · {queue.length} labels · {pages} pages
        </p>
        {warnings.map(warning => (
          <Message key={warning} isFault>
            {warning}
          </Message>
        ))}
        <p className="text-sm text-muted">
          Labels print in this order for each item. These are the first pages using the selected products,
          cells and designs.
        </p>
        {[1, 2].slice(0, pages).map(page => (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide page is scrolled by the keyboard too
          <section key={page} aria-label={`Page ${page}`} tabIndex={0} className="overflow-x-auto">
            <h3 className="ui-field__label mb-1">Page {page}</h3>
            <div
              className="grid gap-2"
              style={{ gridTemplateColumns: `repeat(${columns}, minmax(128px, 1fr))` }}
            >
              {slots.map((slot, index) => drawCell(slot, queue[(page - 1) * perPage + index]))}
            </div>
          </section>
        ))}
      </div>
    </Dialog>
  )
}
