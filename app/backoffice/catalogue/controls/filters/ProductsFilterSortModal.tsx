/*
 * Lets the user edit filters, sorting and display settings as a draft and hands the whole draft
 * over at once. The applied filters come from the screen state and are copied into local state
 * together with the open tab. Each tab reads the draft and sends back only the fields that it
 * changes, which are merged into it. The same tabs and buttons go into a side dialog or a standing
 * card, depending on whether there is a way to close.
 */
import { useState } from 'react'
import { Button } from '../../../../ui/controls/Button'
import { Card } from '../../../../ui/controls/Card'
import { Chip } from '../../../../ui/controls/Chip'
import { Tabs } from '../../../../ui/controls/Tabs'
import { Dialog } from '../../../../ui/layers/Dialog'
import { countFilters, countSorts } from '../../model/filterChips'
import { applyFilters, resetFilters, useScreen } from '../../screenState'
import { FiltersTab } from './FiltersTab'
import { DisplayTab, SortTab } from './SortTabs'

const TABS = { filters: FiltersTab, sort: SortTab, display: DisplayTab }

const counted = (words: string, count: number) => (
  <span className="inline-flex items-center gap-2">
    {words} {count > 0 && <Chip>{count}</Chip>}
  </span>
)

/** Works on a copy of the filters until "Apply". Without `onClose` it is a card that stays, beside the list. */
export function ProductsFilterSortModal({ onClose }: { onClose?: () => void }) {
  const filters = useScreen(state => state.filters)
  // `of` remembers which filters object the draft was started from.
  const beginning = { of: filters, draft: filters, tab: 'filters' as keyof typeof TABS }
  const [work, setWork] = useState(beginning)
  // A new filters object in the screen state, from here or elsewhere, discards the draft and
  // returns to the first tab. Setting state while rendering makes React render again before
  // anything is shown, and since `of` then equals `filters` it does not loop.
  if (work.of !== filters) setWork(beginning)
  const { draft, tab } = work
  const count = countFilters(draft)
  const Tab = TABS[tab]
  // The action runs first, then the dialog closes. The card has no `onClose` and just stays.
  const closingAfter = (action: () => void) => () => {
    action()
    onClose?.()
  }

  // Counts the draft, so the number moves before anything is applied.
  const title = counted('Filters & Sort', count)
  const tabs = (
    <Tabs
      label="Filters & Sort"
      tabs={[
        { id: 'filters', label: counted('Filters', count) },
        { id: 'sort', label: counted('Sort', countSorts(draft)) },
        { id: 'display', label: 'Display' },
      ]}
      value={tab}
      onChange={tab => setWork({ ...work, tab })}
    >
      <div className="grid grid-cols-1 gap-4 pt-4">
        <Tab draft={draft} change={changes => setWork({ ...work, draft: { ...draft, ...changes } })} />
      </div>
    </Tabs>
  )
  const buttons = (
    <>
      <Button variant="ghost" onClick={closingAfter(resetFilters)}>
        Reset All
      </Button>
      <Button variant={onClose ? 'primary' : 'quiet'} onClick={closingAfter(() => applyFilters(draft))}>
        {count > 0 ? `Apply (${count})` : 'Apply'}
      </Button>
    </>
  )
  return onClose ? (
    <Dialog place="side" title={title} footer={buttons} onClose={onClose}>
      {tabs}
    </Dialog>
  ) : (
    <Card title={title}>
      {tabs}
      <div className="flex justify-end gap-2 pt-4">{buttons}</div>
    </Card>
  )
}
