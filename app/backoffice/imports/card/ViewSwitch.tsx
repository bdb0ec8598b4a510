import { ChipGroup } from '../../../ui/controls/Chip'
import { SearchField } from '../../../ui/form/SearchField'

export type View = 'items' | 'history'

interface ViewSwitchProps {
  view: View
  totals: Record<View, number>
  search: string
  placeholder: string
  onView: (view: View) => void
  onSearch: (text: string) => void
}

/** Above a list of cards: what is still to import or what has been, and the search in it. */
export function ViewSwitch({ view, totals, search, placeholder, onView, onSearch }: ViewSwitchProps) {
  const options = [
    { value: 'items', label: `Items (${totals.items})` },
    { value: 'history', label: `History (${totals.history})` },
  ] as const
  return (
    <div className="flex flex-wrap items-center gap-3">
      <ChipGroup label="Load list view" options={options} value={view} onChange={onView} />
      <SearchField
        label="Search items"
        className="flex-1 basis-64"
        placeholder={placeholder}
        value={search}
        onChange={onSearch}
      />
    </div>
  )
}
