/*
 * Offers the actions of an expanded row: remove, details, worksheet and import. Removing goes
 * through a Question, and onRemove runs only once that is confirmed. Whether the question is open
 * is kept here, while details and collapsing belong to the card and are reached through callbacks.
 * Escape closes these layers one at a time, from the inside out.
 */
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import type { LoadListRow } from '../../../../common/imports/loadList'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { trash } from '../../../ui/controls/icons'
import { ExcelWorksheetViewer, type SourceFile } from '../viewer/ExcelWorksheetViewer'
import { Question } from './Question'

export interface RowActions {
  /**
   * Wins over the wording chosen here. Without it a disabled import reads Imported, a row already
   * begun reads Add remaining stock, and any other reads Import.
   */
  actionLabel?: string
  importDisabled?: boolean
  onImport: () => void
  /** After the question was answered. */
  onRemove: () => void
}

interface RowPanelProps {
  row: LoadListRow
  file: SourceFile
  busy?: boolean
  /** Some of its units are imported. */
  isBegun: boolean
  actions?: RowActions
  /**
   * Also tells whether the details are open: a false value means closed, both for the Details
   * button and for Escape.
   */
  details: ReactNode
  onToggleDetails: () => void
  onCollapse: () => void
}

/** What can be done with the row of an expanded card. */
export function RowPanel(props: RowPanelProps) {
  const { row, file, busy, isBegun, actions, details, onToggleDetails, onCollapse } = props
  const [isAsking, setAsking] = useState(false)
  const removeButton = useRef<HTMLButtonElement>(null)

  // The button that was pressed vanishes with the question, so the focus goes back to the one that
  // opened it.
  function keepItem() {
    setAsking(false)
    removeButton.current?.focus()
  }

  // One press closes one layer: the question first, then the details, then the card. A card
  // without actions cannot be collapsed, so there the last step is left out. The event is stopped
  // even when nothing was left to close, so handlers further out do not act on it.
  function closeInnermost(event: KeyboardEvent) {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    if (isAsking) keepItem()
    else if (details) onToggleDetails()
    else if (actions) onCollapse()
  }

  // Import is locked while the question is open, so that a row cannot be imported and removed at
  // once.
  return (
    <section
      aria-label={`Row details for ${row.code}`}
      className="grid grid-cols-1 gap-4 border-t border-line pt-3"
      onKeyDown={closeInnermost}
    >
      <div className="flex flex-wrap gap-2">
        {actions && (
          <Button
            ref={removeButton}
            variant="ghost"
            aria-label="Remove from load list"
            disabled={busy}
            onClick={() => setAsking(true)}
          >
            <Icon of={trash} />
            Remove
          </Button>
        )}
        <Button variant="quiet" aria-expanded={Boolean(details)} disabled={busy} onClick={onToggleDetails}>
          Details
        </Button>
        <ExcelWorksheetViewer row={row} file={file} disabled={busy} />
        {actions && (
          <Button
            className="ml-auto max-sm:w-full"
            disabled={busy || isAsking || actions.importDisabled}
            onClick={actions.onImport}
          >
            {actions.actionLabel ??
              (actions.importDisabled ? 'Imported' : isBegun ? 'Add remaining stock' : 'Import')}
          </Button>
        )}
      </div>
      {actions && isAsking && (
        <Question
          title="Remove this item?"
          confirm="Remove item"
          busy={busy}
          onCancel={keepItem}
          onConfirm={actions.onRemove}
        >
          {row.product_name} · {row.code} will stay hidden from this load list, including after reopening it.
          Products and stock already saved will remain unchanged.
        </Question>
      )}
      {details}
    </section>
  )
}
