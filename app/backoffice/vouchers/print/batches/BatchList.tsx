/*
 * Lets staff choose which voucher batches go to print. The parent owns the chosen ids: they come
 * in as `selected`, and a tick, an untick, the select-all button or Clear sends the whole new list
 * out through `onSelect`. Only the filter is held here. The batches pass through it into `shown`,
 * which feeds both the list and the select-all button, so an id that the filter hides stays
 * selected. The filter, the lock and the badge share `isFullyPrinted`, which keeps them in
 * agreement about what counts as printed.
 */
import { useState } from 'react'
import { formatVoucherMoney, type VoucherBatch } from '../../../../../common/vouchers/voucher'
import type { Reading } from '../../../../foundation/reading/useReading'
import { Button } from '../../../../ui/controls/Button'
import { Card } from '../../../../ui/controls/Card'
import { ChipGroup } from '../../../../ui/controls/Chip'
import { Icon } from '../../../../ui/controls/Icon'
import { gift, lock } from '../../../../ui/controls/icons'
import { State } from '../../../../ui/controls/State'
import { List } from '../../../../ui/lists/List'
import { batchName, isFullyPrinted } from './batchRules'

/**
 * The first two filters do not cover everything: a batch with a quantity and a printed count of 0
 * fails both, as 0 < 0 is false and `isFullyPrinted` asks for a quantity above 0. It is listed
 * under `all` alone.
 */
const FILTERS = {
  unprinted: (batch: VoucherBatch) => batch.printed_count < batch.quantity,
  printed: isFullyPrinted,
  all: () => true,
}
const FILTER_NAMES = [
  { value: 'unprinted', label: 'Not printed' },
  { value: 'printed', label: 'Printed' },
  { value: 'all', label: 'All' },
] as const

interface BatchListProps {
  batches: readonly VoucherBatch[]
  forms: Reading<unknown>['forms']
  selected: readonly number[]
  onSelect: (ids: number[]) => void
  canReprint: boolean
  onOpenLayout: () => void
}

export function BatchList({ batches, forms, selected, onSelect, canReprint, onOpenLayout }: BatchListProps) {
  const [filter, setFilter] = useState<keyof typeof FILTERS>('unprinted')
  const shown = batches.filter(FILTERS[filter])
  // Without the reprint permission, 10 of 10 printed is locked, while 9 of 10 can still be ticked
  // for the one that is left. The checkbox and the select-all button both ask here, since `add`
  // itself takes whatever it is given.
  const isLocked = (batch: VoucherBatch) => isFullyPrinted(batch) && !canReprint
  // Joins the new ids to the present ones, and the Set drops repeats while keeping the order of
  // choice: with [3, 5] selected, adding 5 and 8 gives [3, 5, 8].
  const add = (more: readonly VoucherBatch[]) =>
    onSelect([...new Set([...selected, ...more.map(({ id }) => id)])])

  return (
    <Card
      title="Select batches"
      headerExtra={
        <Button variant="quiet" size="sm" onClick={onOpenLayout}>
          Print layout settings
        </Button>
      }
    >
      <div className="grid grid-cols-1 gap-3">
        <p className="text-sm text-muted">
          {canReprint
            ? 'Tick one or more batches. A batch that is already printed prints again in full. A partly printed one prints what is left. Cancelled vouchers are never printed.'
            : 'Tick one or more batches. A printed voucher cannot be printed again without the reprint permission. Cancelled vouchers are never printed.'}
        </p>
        <ChipGroup label="Batches shown" options={FILTER_NAMES} value={filter} onChange={setFilter} />
        <div className="flex gap-2">
          <Button
            variant="ghost"
            size="sm"
            disabled={shown.length === 0}
            onClick={() => add(shown.filter(batch => !isLocked(batch)))}
          >
            Select all shown
          </Button>
          <Button variant="ghost" size="sm" disabled={selected.length === 0} onClick={() => onSelect([])}>
            Clear
          </Button>
        </div>
        <List
          {...forms}
          items={shown}
          getKey={batch => batch.id}
          faultTitle="Could not load batches to print"
          empty={{ icon: gift, title: 'Nothing in this list.' }}
          renderItem={batch => (
            <label className="ui-row">
              <input
                type="checkbox"
                className="ui-check"
                aria-label={`Select ${batchName(batch)}`}
                checked={selected.includes(batch.id)}
                disabled={isLocked(batch)}
                onChange={event =>
                  event.target.checked ? add([batch]) : onSelect(selected.filter(id => id !== batch.id))
                }
              />
              <span className="min-w-0 flex-1">
                <span className="ui-row__title">{batchName(batch)}</span>
                <span className="ui-row__note">
                  {batch.quantity} × {formatVoucherMoney(batch.face_value)} ·{' '}
                  {batch.quantity === 1 ? 'single' : 'batch'}
                </span>
              </span>
              {isLocked(batch) && <Icon of={lock} size={16} className="text-muted" />}
              <PrintedState batch={batch} />
            </label>
          )}
        />
      </div>
    </Card>
  )
}

/**
 * The order of the checks matters. A full batch leaves first and an untouched one second, so the
 * last line gets the partly printed ones, such as "3 of 10 printed". With a quantity and a count
 * of 0 the first check fails and the badge reads "Not printed".
 */
function PrintedState({ batch }: { batch: VoucherBatch }) {
  if (isFullyPrinted(batch)) return <State tone="good">Printed</State>
  if (batch.printed_count === 0) return <State>Not printed</State>
  return <State tone="warn">{`${batch.printed_count} of ${batch.quantity} printed`}</State>
}
