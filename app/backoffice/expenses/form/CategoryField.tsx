/*
 * Offers the expense categories as chips and lets the user add one. The chosen category belongs to
 * the caller; this component keeps only the category it started with and the draft of a new one. A
 * draft that is accepted is chosen at once, and a refused one stays open with its fault.
 */
import { type ReactNode, useState } from 'react'
import { addCustomExpenseCategory, useExpenseCategories } from '../../../data/expenses/categories'
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'

interface CategoryFieldProps {
  value: string
  onChange: (category: string) => void
  fault?: ReactNode
}

export function CategoryField({ value, onChange, fault }: CategoryFieldProps) {
  // The expense may have a category that was added on another device.
  const [first] = useState(value)
  // The starting category keeps its chip after another is chosen, so the user can go back to it.
  // The Set drops it if the list has it too, and the filter drops an empty one.
  const categories = [...new Set([...useExpenseCategories(), first])].filter(Boolean)
  // Null while the input is closed. Typing sets a draft without a fault, which clears the last
  // message.
  const [draft, setDraft] = useState<{ name: string; fault?: string } | null>(null)

  // Both the Enter key and the Add button end here.
  function add(name: string) {
    if (!name.trim()) return setDraft({ name, fault: 'Please enter a category name' })
    // A falsy answer means that nothing was added, so the category must not be chosen.
    if (!addCustomExpenseCategory(name))
      return setDraft({ name, fault: 'Category already exists or is invalid' })
    // The name is chosen without its outer blanks: " Fuel " becomes "Fuel".
    onChange(name.trim())
    setDraft(null)
  }

  return (
    <>
      <fieldset className="flex min-w-0 flex-wrap items-center gap-2">
        <legend className="mb-1.5 text-sm text-muted">Category</legend>
        {categories.map(category => (
          <Chip key={category} on={category === value} onClick={() => onChange(category)}>
            <span className="max-w-64 truncate">{category}</span>
          </Chip>
        ))}
        <Button
          variant="ghost"
          title="Add custom category"
          aria-expanded={draft !== null}
          onClick={() => setDraft(draft ? null : { name: '' })}
        >
          + Add Category
        </Button>
      </fieldset>
      <Message isFault>{fault}</Message>
      {draft && (
        <div className="flex items-start gap-2">
          <TextField
            autoFocus
            hideLabel
            label="New category name"
            placeholder="New category name"
            className="min-w-0 flex-1"
            value={draft.name}
            fault={draft.fault}
            onChange={name => setDraft({ name })}
            onKeyDown={event => {
              if (event.key !== 'Enter') return
              // It would save the expense.
              event.preventDefault()
              add(draft.name)
            }}
          />
          <Button variant="quiet" onClick={() => add(draft.name)}>
            Add
          </Button>
        </div>
      )}
    </>
  )
}
