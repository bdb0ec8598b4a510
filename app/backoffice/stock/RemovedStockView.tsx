/*
 * Lists goods taken out of stock by hand, grouped by category or supplier, with a summary above.
 * The removals are read live, narrowed by the chosen chip and the search text, and then grouped;
 * the summary and the group heads work from that narrowed list. One group and one row can be
 * unfolded at a time. What the goods cost appears in a group head only for those with the right to
 * see it.
 */
import { useState } from 'react'
import { formatQuantity, formatWholeRupees } from '../../../common/money'
import type { SessionUser } from '../../auth/types'
import { keyOf } from '../../data/records/links'
import { STOCK_REMOVE_RETURN_NEED_RETURN } from '../../data/stock/removalCategories'
import { useLive } from '../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { Card } from '../../ui/controls/Card'
import { ChipGroup } from '../../ui/controls/Chip'
import { Choice } from '../../ui/controls/Choice'
import { Icon } from '../../ui/controls/Icon'
import { box, down, forward } from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'
import { useDebounced } from '../../ui/form/useDebounced'
import { List } from '../../ui/lists/List'
import { ListNotice } from '../../ui/lists/ListNotice'
import { usePage } from '../../ui/page/usePage'
import { useProductRights } from '../catalogue/useProductRights'
import { RemovalRow } from './removed/RemovalRow'
import { RemovedSummary } from './removed/RemovedSummary'
import { REMOVAL_KINDS, readRemovals } from './removed/readRemovals'
import {
  categoriesOf,
  findRemovals,
  type Grouping,
  groupRemovals,
  RETURN_STATES,
  type Removal,
  totalsOf,
} from './removed/removals'

/**
 * The const assertion keeps the values as literals instead of plain strings, so that the chosen
 * one fits the Grouping type of the state.
 */
const GROUPINGS = [
  { value: 'category', label: 'By category' },
  { value: 'supplier', label: 'By supplier' },
] as const

const EMPTY = {
  icon: box,
  title: 'No categorized removed stock',
  text: 'Use Remove on a product and pick Stock Balance or Damaged. Uncategorized older outs stay hidden.',
}

/** What was taken out of stock by hand, and what of it goes back to its supplier. */
export function RemovedStockView({ user }: { user: SessionUser }) {
  usePage({
    title: 'Removed Stock',
    subtitle: `${user.username || user.email || 'User'} • ${user.branch_name ?? 'this branch'}`,
  })
  // Until the first read has finished, data is undefined, which is not the same as an empty list;
  // forms carries what the notice needs to tell such cases apart.
  const { data, forms } = useLive(REMOVAL_KINDS, readRemovals)
  const [typed, setTyped] = useState('')
  // One text holds "all", a category's name or one of the return states. The chips therefore
  // exclude each other: choosing a category drops a return state chosen before.
  const [filter, setFilter] = useState('all')
  const [grouping, setGrouping] = useState<Grouping>('category')
  const [openGroup, setOpenGroup] = useState<string | null>(null)
  const [openRow, setOpenRow] = useState<string | null>(null)
  // The field itself follows each key at once through typed; only the filtering waits for 200 ms
  // of quiet.
  const search = useDebounced(typed.trim(), 200)
  // Stays undefined while there is no data, and the summary receives it that way. The grouping
  // gets an empty list instead, so no groups are drawn and the notice takes their place.
  const found = data && findRemovals(data, filter, search)
  const groups = groupRemovals(found ?? [], grouping)
  // Taken from all removals and not from the found ones; otherwise choosing one category would
  // make the chips of the others disappear.
  const categories = categoriesOf(data ?? [], user.business_id).map(name => ({ value: name, label: name }))

  // The row is remembered by the key of its movement and not by its position, so it stays open
  // when a search or new data moves it. Clicking the open row sets null and closes it.
  function renderRow(removal: Removal) {
    const key = keyOf(removal.movement)
    const isOpen = key === openRow
    return <RemovalRow removal={removal} isOpen={isOpen} onToggle={() => setOpenRow(isOpen ? null : key)} />
  }

  // A chosen chip names the summary even when there is a search text as well; "Search" is used
  // only under "all". The notice below serves loading, failure and an empty result, as there are
  // no groups in any of the three.
  return (
    <div className="grid grid-cols-1 gap-space">
      <EarlierRecordsNotice of="bills" />
      <RemovedSummary
        removals={found}
        filterName={filter === 'all' ? search && 'Search' : filter.replace('_', ' ')}
        onNeedReturn={() => setFilter(STOCK_REMOVE_RETURN_NEED_RETURN)}
      />
      <div className="flex flex-wrap items-center gap-2">
        <SearchField
          label="Search removed stock"
          placeholder="Search name, code, supplier, notes…"
          className="w-full sm:w-80"
          value={typed}
          onChange={setTyped}
        />
        <ChipGroup
          label="Show"
          options={[{ value: 'all', label: 'All' }, ...categories, ...RETURN_STATES]}
          value={filter}
          onChange={setFilter}
        />
        <Choice
          label="Grouping"
          hideLabel
          className="max-sm:w-full sm:ml-auto"
          options={GROUPINGS}
          value={grouping}
          onChange={next => {
            setGrouping(next)
            // The open group is remembered by name, and names mean something else under the other
            // grouping. Without the reset, a supplier called the same as the open category would
            // appear unfolded.
            setOpenGroup(null)
          }}
        />
      </div>
      {groups.length === 0 && (
        <Card>
          <ListNotice
            {...forms}
            loadingText="Loading removed stock…"
            faultTitle="Failed to load removed stock"
            empty={EMPTY}
          />
        </Card>
      )}
      {groups.map(({ name, removals }) => (
        <section key={name} aria-label={name} className="overflow-clip rounded-card bg-surface">
          <GroupHead
            {...{ name, removals }}
            isOpen={name === openGroup}
            onToggle={() => setOpenGroup(name === openGroup ? null : name)}
          />
          {name === openGroup && (
            <List items={removals} getKey={one => keyOf(one.movement)} renderItem={renderRow} empty={EMPTY} />
          )}
        </section>
      ))}
    </div>
  )
}

interface GroupHeadProps {
  name: string
  removals: readonly Removal[]
  isOpen: boolean
  onToggle: () => void
}

/**
 * The figures cover only the removals passed in, so they shrink with the chip and the search. The
 * number of records and the quantity differ: one record that took out 2 pieces reads "1 records ·
 * 2 qty".
 */
function GroupHead({ name, removals, isOpen, onToggle }: GroupHeadProps) {
  const { canViewCost } = useProductRights()
  const { records, quantity, needReturn, value } = totalsOf(removals)
  return (
    <button type="button" className="ui-row border-t-0" aria-expanded={isOpen} onClick={onToggle}>
      <Icon of={isOpen ? down : forward} size={16} className="text-muted" />
      <span className="min-w-0 flex-1">
        <span className="ui-row__title">{name}</span>
        <span className="ui-row__note">
          {records} records · {formatQuantity(quantity)} qty
          {needReturn > 0 && ` · ${formatQuantity(needReturn)} need return`}
        </span>
      </span>
      {canViewCost && <span className="ui-row__end font-semibold">{formatWholeRupees(value)}</span>}
    </button>
  )
}
