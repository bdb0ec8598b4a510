/*
 * Shows how many products are selected and offers to select the visible ones, clear the selection
 * or edit it. The selection is a set of keys in `screenState`, and the buttons replace it as a
 * whole.
 */
import { keyOf } from '../../../data/records/links'
import { Button } from '../../../ui/controls/Button'
import { catalogueState } from '../catalogueState'
import { screenState, useScreen } from '../screenState'
import { useProductRights } from '../useProductRights'
import { openDialog } from './actionState'

/**
 * The set is always a new one, and a key given twice counts once.
 */
const select = (keys: string[]) => screenState.setState({ selected: new Set(keys) })

/** Stays at the foot of the list while products are selected. */
export function BulkBar() {
  // Keys left over outside selection mode count as 0, which hides the bar.
  const count = useScreen(state => (state.selectionMode ? state.selected.size : 0))
  const { canEditProducts } = useProductRights()
  if (count === 0) return null

  // Reads the groups when pressed, not when drawn. Selected products outside them drop out of the
  // selection.
  const selectVisible = () => select([...catalogueState.getState().visibleGroups.values()].flat().map(keyOf))
  return (
    <section
      aria-label="Selection"
      className="sticky bottom-[calc(var(--footer,0px)+12px)] z-20 mx-auto mt-space flex w-fit max-w-full items-center gap-2 rounded-card border border-line bg-raised py-2 pr-2 pl-4 shadow-lg"
    >
      <strong role="status" className="mr-1 whitespace-nowrap tabular-nums">
        {count.toLocaleString()} selected
      </strong>
      <Button variant="ghost" onClick={selectVisible}>
        All visible
      </Button>
      <Button variant="ghost" onClick={() => select([])}>
        Clear
      </Button>
      {canEditProducts && <Button onClick={() => openDialog({ kind: 'bulkEdit' })}>Edit</Button>}
    </section>
  )
}
