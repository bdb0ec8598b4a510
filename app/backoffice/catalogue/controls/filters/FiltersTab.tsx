/*
 * Edits a draft of the product filters: grouping, quick filters, lists to choose from and ranges.
 * The controls read `draft` and report changes through `change`; the parent owns the draft and
 * what becomes of it. Categories, suppliers and bills are read live from local storage, while
 * brands are gathered from the loaded products. The only state of its own is which list is open.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { listLocalCategories } from '../../../../data/products/categories'
import { productIds } from '../../../../data/products/product'
import { formatSupplierBillNumberForDisplay } from '../../../../data/suppliers/billNumbers'
import { getLocalSupplierBills } from '../../../../data/suppliers/bills'
import { listLocalSuppliers } from '../../../../data/suppliers/suppliers'
import { useLive } from '../../../../storage/live/useLive'
import { Chip, ChipGroup } from '../../../../ui/controls/Chip'
import { IconButton } from '../../../../ui/controls/IconButton'
import { close } from '../../../../ui/controls/icons'
import { Message } from '../../../../ui/form/Message'
import { NumberField } from '../../../../ui/form/NumberField'
import { TextField } from '../../../../ui/form/TextField'
import { useCatalogue } from '../../catalogueState'
import { GROUP_NAMES } from '../../model/filterChips'
import { GROUPINGS, hasBound, NO_BILL_FILTER_ID, type ProductsViewFilters } from '../../model/filters'
import { useProductRights } from '../../useProductRights'
import { LowStockLimit } from '../LowStockLimit'
import { type Option, OptionSection } from './OptionSection'

export interface TabProps {
  draft: ProductsViewFilters
  /**
   * Takes just the fields that differ. A range is one field, so it must be passed whole: sending
   * only a new maximum would lose the minimum, which is why the callers below spread the old range
   * first.
   */
  change: (changes: Partial<ProductsViewFilters>) => void
}

/**
 * The labels are shared with the filter chips, so a grouping has the same name in both places.
 * Only 'none' gets its label here.
 */
const GROUPS = GROUPINGS.map(value => ({ value, label: value === 'none' ? 'No Group' : GROUP_NAMES[value] }))
/**
 * These exclude each other, as they are values of the one field `filterType`. A second tap on a
 * chosen one changes nothing; All Items undoes it. Low Stock is a field of its own and combines
 * with any of them.
 */
const TYPES = [
  { value: 'all', label: 'All Items' },
  { value: 'favorite', label: 'Favorites' },
  { value: 'purchased', label: 'Purchased' },
] as const
/**
 * `field` is both the key read from the draft and the key sent back, so an entry added here must
 * name a filter with `min` and `max`. `as const` keeps those names exact for the type check.
 */
const RANGES = [
  { field: 'itemCodeRange', label: 'Item Code', kind: 'whole' },
  { field: 'stockRange', label: 'Stock', kind: 'quantity' },
  { field: 'priceRange', label: 'Price', kind: 'money' },
  { field: 'costRange', label: 'Cost', kind: 'money' },
] as const

async function readOptions() {
  // Read side by side. If one read fails the whole call fails, so a single error stands for all
  // three lists.
  const [categories, suppliers, bills] = await Promise.all([
    listLocalCategories(),
    listLocalSuppliers(),
    getLocalSupplierBills(),
  ])
  // Takes the first id of a record, by the same helper for all three kinds. That id is what the
  // draft stores; the label is only for reading, and a record without a name is listed as
  // "Unnamed".
  const option = (record: Parameters<typeof productIds>[0], label: unknown): Option => ({
    id: productIds(record)[0] ?? '',
    label: String(label || 'Unnamed'),
  })
  // A bill is labelled by its number, failing that by its id, and failing both by the word "Bill".
  return {
    categories: categories.map(category => option(category, category.category_name)),
    suppliers: suppliers.map(supplier => option(supplier, supplier.supplier_name)),
    bills: bills.map(bill =>
      option(bill, formatSupplierBillNumberForDisplay(bill.bill_number || bill.bill_id || 'Bill')),
    ),
  }
}

export function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid grid-cols-1 gap-2">
      <h3 className="text-sm text-muted">{title}</h3>
      {children}
    </section>
  )
}

/**
 * Turning Low Stock off hides the limit but leaves it in the draft, so the same figure is back
 * when the chip is turned on again.
 */
export function FiltersTab({ draft, change }: TabProps) {
  return (
    <>
      <Part title="Group By">
        <ChipGroup
          label="Group By"
          options={GROUPS}
          value={draft.groupBy}
          onChange={groupBy => change({ groupBy })}
        />
      </Part>
      <Part title="Quick Filter">
        <div className="flex flex-wrap items-center gap-2">
          {TYPES.map(({ value, label }) => (
            <Chip key={value} on={draft.filterType === value} onClick={() => change({ filterType: value })}>
              {label}
            </Chip>
          ))}
          <Chip on={draft.sortLowStock} onClick={() => change({ sortLowStock: !draft.sortLowStock })}>
            Low Stock
          </Chip>
          {draft.sortLowStock && (
            <LowStockLimit
              value={draft.lowStockThreshold}
              onChange={lowStockThreshold => change({ lowStockThreshold })}
            />
          )}
        </div>
      </Part>
      <Selections draft={draft} change={change} />
      <Ranges draft={draft} change={change} />
    </>
  )
}

function Selections({ draft, change }: TabProps) {
  // Reads again when one of the three stores changes, so a supplier added meanwhile appears in the
  // list.
  const { data, error } = useLive(['categories', 'suppliers', 'supplier_bills'], readOptions)
  const products = useCatalogue(state => state.products)
  // Holds the field of the open list, not a flag for each, so opening one closes the other.
  const [open, setOpen] = useState<string | null>(null)
  const brands = useMemo(() => {
    // Trimming comes before the set, so "Blue" and "Blue " become one brand. Missing and blank
    // brands end up as one blank entry, which the filter below drops. Before the products are read
    // the set is simply empty.
    const names = new Set(products?.map(({ brand }) => String(brand ?? '').trim()))
    return [...names]
      .filter(Boolean)
      .sort()
      .map(id => ({ id, label: id }))
  }, [products])
  // Title, field of the draft and options. Options still undefined have not been read yet; Bills
  // has its "No Bill" entry from the start.
  const sections = [
    ['Categories', 'selectedCategories', data?.categories],
    ['Suppliers', 'selectedSuppliers', data?.suppliers],
    ['Brands', 'selectedBrands', brands],
    ['Bills', 'selectedBills', [{ id: NO_BILL_FILTER_ID, label: 'No Bill' }, ...(data?.bills ?? [])]],
  ] as const
  // After a failed read the missing options become an empty list, so a list that failed is not
  // taken for one still on its way.
  return (
    <div>
      <Message isFault>{error}</Message>
      {sections.map(([title, field, options]) => (
        <OptionSection
          key={field}
          title={title}
          options={options ?? (error ? [] : undefined)}
          chosen={draft[field]}
          onChange={chosen => change({ [field]: chosen })}
          isOpen={open === field}
          onToggle={() => setOpen(open === field ? null : field)}
        />
      ))}
    </div>
  )
}

function Ranges({ draft, change }: TabProps) {
  const { canViewCost } = useProductRights()
  const { createdRange } = draft
  // A plain function that is called, not a component. A component defined in here would be a new
  // type at each render, and its field would lose the focus while somebody edits it. An emptied
  // field sets its bound to undefined and keeps the other one.
  const time = (bound: 'from' | 'to', label: string) => (
    <TextField
      hideLabel
      label={label}
      title={label}
      type="datetime-local"
      className="min-w-48 flex-1"
      value={createdRange[bound] ?? ''}
      onChange={text => change({ createdRange: { ...createdRange, [bound]: text || undefined } })}
    />
  )
  // For the numbers an emptied field likewise becomes undefined, but 0 stays a real bound: a
  // minimum of 0 is not the same as none. With a minimum of 10, entering 50 as the maximum sends
  // both 10 and 50.
  return (
    <Part title="Ranges">
      <RangeRow
        label="Created"
        clearName="Clear created range"
        onClear={hasBound(createdRange) && (() => change({ createdRange: {} }))}
      >
        {time('from', 'From date & time')}
        {time('to', 'To date & time')}
      </RangeRow>
      {/* A range of costs would tell them to somebody who may not see them. */}
      {RANGES.filter(({ field }) => canViewCost || field !== 'costRange').map(({ field, label, kind }) => (
        <RangeRow
          key={field}
          label={label}
          onClear={hasBound(draft[field]) && (() => change({ [field]: {} }))}
        >
          {(['min', 'max'] as const).map(bound => (
            <NumberField
              key={bound}
              hideLabel
              label={`${label} ${bound}imum`}
              placeholder={bound === 'min' ? 'Min' : 'Max'}
              kind={kind}
              className="min-w-0 flex-1"
              value={draft[field][bound] ?? null}
              onChange={value => change({ [field]: { ...draft[field], [bound]: value ?? undefined } })}
            />
          ))}
        </RangeRow>
      ))}
    </Part>
  )
}

interface RangeRowProps {
  label: string
  clearName?: string
  /**
   * False while the range has no bound, as there is nothing to clear then.
   */
  onClear: (() => void) | false
  children: ReactNode
}

function RangeRow({ label, clearName = 'Clear range', onClear, children }: RangeRowProps) {
  // The last column keeps its width even without the clear button, so the fields do not jump when
  // the first bound is entered.
  return (
    <div className="grid grid-cols-[4.5rem_minmax(0,1fr)_2rem] items-center gap-1">
      <span className="text-sm">{label}</span>
      <div className="flex flex-wrap gap-2">{children}</div>
      {onClear && <IconButton name={clearName} icon={close} size="sm" onClick={onClear} />}
    </div>
  )
}
