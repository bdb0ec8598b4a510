/*
 * Draws one collapsible part of a filter form, where several options can be ticked. The parent
 * owns both the chosen ids and the open state: each tick, Select All or Clear All hands a complete
 * new array to `onChange`, and nothing is changed in place. The header is drawn from the props
 * alone, while the body with its search field and rows is mounted only while the section is open.
 */
import { useMemo, useState } from 'react'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { Icon } from '../../../../ui/controls/Icon'
import { down, forward } from '../../../../ui/controls/icons'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { SearchField } from '../../../../ui/form/SearchField'
import { useGrowingWindow } from '../../../../ui/lists/useGrowingWindow'

export interface Option {
  id: string
  label: string
}

interface OptionsProps {
  title: string
  /** Undefined while they are being read. */
  options: readonly Option[] | undefined
  /**
   * Ids, not labels. A newly ticked id goes to the end, while Select All gives them in the order
   * of the options.
   */
  chosen: readonly string[]
  onChange: (chosen: string[]) => void
}

/** Categories, suppliers, brands or bills to choose from. Closed, it names the chosen ones. */
export function OptionSection(props: OptionsProps & { isOpen: boolean; onToggle: () => void }) {
  const { title, options = [], chosen, isOpen, onToggle } = props
  const ids = new Set(chosen)
  // Names follow the order of the options, not that of choosing. An id without an option is left
  // out here but still counted in the chip, so while the options are being read the header can
  // show 3 and no names.
  const labels = options.filter(({ id }) => ids.has(id)).map(({ label }) => label)
  return (
    <section className="border-t border-line last:border-b">
      <button
        type="button"
        className="flex min-h-11 w-full items-center gap-2 rounded-small text-left"
        aria-expanded={isOpen}
        onClick={onToggle}
      >
        <span className="font-semibold">{title}</span>
        {chosen.length > 0 && <Chip>{chosen.length}</Chip>}
        <span className="min-w-0 flex-1 truncate text-sm text-muted">{labels.join(' · ')}</span>
        <Icon of={isOpen ? down : forward} size={16} className="text-muted" />
      </button>
      {isOpen && <Options {...props} />}
    </section>
  )
}

function Options({ title, options, chosen, onChange }: OptionsProps) {
  // Lives only as long as the open body, so closing the section drops the search.
  const [text, setText] = useState('')
  // Select All works on this full list and not on `found`: a search that leaves 3 of 200 rows
  // still chooses 200.
  const all = options ?? []
  // An empty text is contained in every label, so without a search all options are found. The memo
  // keeps the same array until the options or the text change.
  const found = useMemo(
    () => options?.filter(({ label }) => label.toLowerCase().includes(text.toLowerCase())) ?? [],
    [options, text],
  )
  const { shown, hasMore, marker } = useGrowingWindow({
    items: found,
    initialCount: 60,
    step: 60,
    resetKey: text,
  })
  const things = title.toLowerCase()
  // Used only once the options are there. With the title "Brands", an empty list reads "No brands
  // available", and a search without a hit "No matches found".
  const nothing = text ? 'No matches found' : `No ${things} available`
  return (
    <div className="grid grid-cols-1 gap-2 pb-3">
      <SearchField
        label={`Search ${things}`}
        placeholder={`Search ${things}...`}
        value={text}
        onChange={setText}
      />
      <div className="flex gap-2">
        <Button variant="quiet" size="sm" onClick={() => onChange(all.map(({ id }) => id))}>
          Select All ({all.length})
        </Button>
        <Button variant="ghost" size="sm" disabled={chosen.length === 0} onClick={() => onChange([])}>
          Clear All
        </Button>
      </div>
      <div className="relative max-h-56 overflow-y-auto px-1 wrap-anywhere">
        {found.slice(0, shown).map(({ id, label }) => (
          <ToggleRow
            key={id}
            label={label}
            checked={chosen.includes(id)}
            onChange={isOn => onChange(isOn ? [...chosen, id] : chosen.filter(other => other !== id))}
          />
        ))}
        {hasMore && <div ref={marker} className="h-px" />}
        {found.length === 0 && <p className="py-2 text-sm text-muted">{options ? nothing : 'Loading...'}</p>}
      </div>
    </div>
  )
}
