/*
 * Offers the reasons for a removal as chips and lets a new one be added in place. The outer
 * component stores the new name, chooses it and closes the extra field, while NewCategory keeps
 * the typed text and runs that step as a task, so that a failure appears at the field.
 */
import { useEffect, useState } from 'react'
import { authService } from '../../../auth/authService'
import { addStockRemoveCategory, listStockRemoveCategories } from '../../../data/stock/removalCategories'
import { Chip } from '../../../ui/controls/Chip'
import { IconButton } from '../../../ui/controls/IconButton'
import { plus } from '../../../ui/controls/icons'
import { TextField } from '../../../ui/form/TextField'
import { useTask } from '../../../ui/form/useTask'
import { openLayer } from '../../../ui/layers/layers'

export function RemoveCategoryField({
  value,
  onChange,
}: {
  value: string
  onChange: (name: string) => void
}) {
  const businessId = authService.user?.business_id
  const [isAdding, setAdding] = useState(false)
  // Read again on each call and not kept in state, so a category that was just stored is found at
  // once in add. The current value goes along as an extra name.
  const offered = () => listStockRemoveCategories({ businessId, extraNames: [value] })

  function add(typed: string) {
    const name = addStockRemoveCategory(typed, { businessId })
    // "damaged" is "Damaged", and no second group beside it.
    onChange(offered().find(known => known.toLowerCase() === name.toLowerCase()) ?? name)
    // Reached only if nothing above has thrown. A name that was refused leaves the field open with
    // its text.
    setAdding(false)
  }

  return (
    <fieldset className="ui-field">
      <legend className="ui-field__label mb-1.25">Remove category *</legend>
      <div className="flex flex-wrap items-center gap-2">
        {offered().map(name => (
          <Chip key={name} on={name === value} onClick={() => onChange(name)}>
            {name}
          </Chip>
        ))}
        {!isAdding && (
          <IconButton name="Add category" icon={plus} variant="quiet" onClick={() => setAdding(true)} />
        )}
      </div>
      {isAdding && <NewCategory add={add} setAdding={setAdding} />}
    </fieldset>
  )
}

function NewCategory({ add, setAdding }: { add: (name: string) => void; setAdding: (is: boolean) => void }) {
  const [name, setName] = useState('')
  const task = useTask()
  // Both Enter and the Save chip come through here, so either way a thrown error ends up in
  // task.fault.
  const save = () => void task.run(() => add(name), 'Could not add category')
  // Escape concerns this field, not the dialog around it.
  useEffect(() => openLayer({ onEscape: () => setAdding(false) }), [setAdding])
  return (
    <div className="mt-1 flex items-start gap-2">
      <TextField
        label="New remove category"
        hideLabel
        autoFocus
        placeholder="New category"
        className="flex-1"
        value={name}
        fault={task.fault}
        onChange={setName}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          // This field lies inside the stock form, where Enter would submit the form and book the
          // removal.
          event.preventDefault()
          save()
        }}
      />
      <Chip onClick={save}>Save</Chip>
    </div>
  )
}
