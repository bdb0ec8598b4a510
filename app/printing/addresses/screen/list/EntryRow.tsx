/*
 * Draws one address as a large toggle button with its smaller actions beside it, and below them
 * the box count and print history when they are needed. A click selects or deselects an entry that
 * has an address, and opens the edit step for one that has none. The row keeps no state of its
 * own: selection, open history and actions come from the shared context, and changes go back
 * through it.
 */
import { formatRupees } from '../../../../../common/money'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { check, plus } from '../../../../ui/controls/icons'
import { State } from '../../../../ui/controls/State'
import type { DeviceBook } from '../../book/deviceBook'
import { standingOf } from '../../sheets/cells'
import { type AddressListEntry, hasAddress, isContact, SOURCES } from '../entries'
import type { EntryActions } from '../forms/useEntryActions'
import { Stepper } from '../Stepper'
import type { SelectedEntry, Selection } from '../useSelection'
import { PrintHistory } from './PrintHistory'

/**
 * The same for all rows of a list. What differs from row to row is the entry and its selected
 * counterpart.
 */
export interface RowContext {
  book: DeviceBook
  selection: Selection
  actions: EntryActions
  /** Rises with every print, after which histories are read again. */
  printCount: number
}

interface EntryRowProps {
  entry: AddressListEntry
  /**
   * Undefined means not selected. Its presence drives the highlight, the check mark and the box
   * count, and its copies and startBox feed the controls below the row.
   */
  selected: SelectedEntry | undefined
  context: RowContext
}

export function EntryRow({
  entry,
  selected,
  context: { book, selection, actions, printCount },
}: EntryRowProps) {
  const { id, source, shopName, phone, balance } = entry
  // The selection holds a single historyId, so opening the history of one row closes that of
  // another.
  const [isReady, isHistoryOpen] = [hasAddress(entry), selection.historyId === id]
  // Empty parts are dropped before joining, so a street without a city gives just the street, with
  // no trailing comma.
  const place = [entry.street, entry.city].filter(Boolean).join(', ')
  // Spread ahead of the other props, so a button can still replace a value, as History does with
  // its variant while open. The const assertion keeps the literal types that Button expects.
  const small = { variant: 'ghost', size: 'sm' } as const

  // The selected test comes first, so an entry can still be deselected when it has no address. An
  // unselected entry without an address goes to edit, which keeps it out of the selection.
  function toggleEntrySelection() {
    if (selected) selection.remove(id)
    else if (isReady) selection.add(id)
    else actions.edit(entry)
  }

  // The small buttons sit beside the large one, not inside it, because HTML does not allow nested
  // buttons and a click on Delete would otherwise also toggle the row. PrintHistory is keyed by
  // printCount: a new print remounts it, and its first state, read once per mount, is then read
  // afresh. Choosing a start box on an entry without an address opens edit instead.
  return (
    <div className={classes('border-t border-line/55', selected && 'bg-accent-light')}>
      <div className="flex flex-wrap items-center">
        <button
          type="button"
          aria-pressed={Boolean(selected)}
          className="flex min-w-0 flex-1 basis-72 cursor-pointer items-center gap-3 px-4 py-3 text-left -outline-offset-2"
          onClick={toggleEntrySelection}
        >
          <span
            className={classes(
              'grid size-6 shrink-0 place-items-center rounded-small border',
              selected ? 'border-accent bg-accent text-on-accent' : 'border-muted text-muted',
            )}
          >
            {(selected || !isReady) && <Icon of={selected ? check : plus} size={16} />}
          </span>
          <span className="grid min-w-0 gap-0.5 text-sm text-muted [overflow-wrap:anywhere]">
            <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
              <b className="text-base font-semibold text-ink">{shopName}</b>
              <State>{SOURCES[source].badge}</State>
              {!isReady && <State tone="warn">No address</State>}
              {typeof balance === 'number' && <Balance rupees={balance} />}
            </span>
            <span>
              {isReady ? place || <i>No address specified</i> : 'Click to enter address & save to database →'}
            </span>
            <span>{phone || 'No phone'}</span>
          </span>
        </button>
        <div className="ml-auto flex flex-wrap items-center justify-end px-2 py-1">
          {!isReady && (
            <Button
              size="sm"
              variant="quiet"
              title="Add street & city to contact record"
              onClick={() => actions.edit(entry)}
            >
              + Add Address
            </Button>
          )}
          <Button
            {...small}
            variant={isHistoryOpen ? 'accent-soft' : 'ghost'}
            aria-label={`Print history for ${shopName}`}
            aria-expanded={isHistoryOpen}
            onClick={() => selection.setHistoryId(isHistoryOpen ? null : id)}
          >
            History
          </Button>
          {source !== 'saved' && (
            <Button
              {...small}
              aria-label={`Save ${shopName} to the address book`}
              onClick={() => actions.save(entry)}
            >
              Save
            </Button>
          )}
          {source !== 'manual' && (
            <Button {...small} aria-label={`Edit ${shopName}`} onClick={() => actions.edit(entry)}>
              Edit
            </Button>
          )}
          {!isContact(source) && (
            <Button {...small} aria-label={`Delete ${shopName}`} onClick={() => actions.remove(entry)}>
              Delete
            </Button>
          )}
        </div>
      </div>
      {(selected || isHistoryOpen) && (
        <div className="grid grid-cols-1 gap-3 px-4 pb-3 text-sm sm:pl-13">
          {selected && (
            <Stepper
              label="Box count"
              value={selected.copies}
              onChange={count => selection.setEntryCopies(id, count)}
            />
          )}
          <PrintHistory
            key={printCount}
            {...{ book, entry, selected }}
            isOpen={isHistoryOpen}
            onClose={() => selection.setHistoryId(null)}
            onStart={box => (isReady ? selection.setStartBox(id, box) : actions.edit(entry))}
          />
        </div>
      )}
    </div>
  )
}

/**
 * Looked up with the result of standingOf, so a standing added there needs a word and a tone here
 * as well.
 */
const STANDINGS = {
  due: { word: 'Due', tone: 'bad' },
  credit: { word: 'Credit', tone: 'good' },
  zero: { word: 'Bal', tone: undefined },
} as const

/**
 * The word carries the sign, so the amount is written without it: -500 shows as 500 rupees after
 * its word. The row draws this for any number, so a zero balance is shown while a missing one is
 * not.
 */
function Balance({ rupees }: { rupees: number }) {
  const { word, tone } = STANDINGS[standingOf(rupees)]
  return (
    <State tone={tone}>
      {word}: {formatRupees(Math.abs(rupees))}
    </State>
  )
}
