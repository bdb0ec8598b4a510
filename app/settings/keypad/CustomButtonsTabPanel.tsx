/*
 * Lists the custom keypad buttons and lets the user add, edit, switch on or off, and delete them.
 * The list comes from a live read of the local table, and the handlers here do not touch it
 * themselves: they write through the data functions and rely on that read to bring the new state.
 * Adding and editing share one dialog, which the `form` state opens and closes. Failures of the
 * row actions end in an error toast made by `tell`.
 */
import { useState } from 'react'
import {
  type CustomButton,
  deleteCustomButton,
  getAllLocalCustomButtons,
  setCustomButtonActive,
  valuesOfButton,
} from '../../data/customButtons'
import { keyOf } from '../../data/records/links'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { showToast } from '../../foundation/events'
import { useLive } from '../../storage/live/useLive'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { check, close, edit, plus, star, trash } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { List } from '../../ui/lists/List'
import { CustomButtonForm } from './CustomButtonForm'

const EMPTY = {
  icon: star,
  title: 'No custom buttons configured',
  text: 'Click "Add Custom Button" to create buttons for the numeric keyboard',
}

/**
 * Called with the opening text, it returns the handler for a `catch`. The rejection ends there, so
 * a failed row action is shown once and does not go on as an unhandled rejection.
 */
const tell = (failure: string) => (error: unknown) =>
  showToast(failure + errorMessage(error), { type: 'error' })

/**
 * Declining the question ends it quietly, without a toast. A failed delete rejects before the
 * success toast, and the row that called reports it.
 */
async function remove(button: CustomButton) {
  const text = 'Are you sure you want to delete this custom button?'
  if (!(await confirmDialog({ title: button.label ?? '', text, confirm: 'Delete', danger: true }))) return
  await deleteCustomButton(button)
  showToast('Custom button deleted successfully!', { type: 'success' })
}

/** The keys that the signed-in person has added to his keypad. */
export function CustomButtonsTabPanel() {
  // Until the first read is done `data` is an empty array; `forms` goes to the list along with it,
  // so that loading can be told from having no buttons.
  const { data = [], forms } = useLive(['pos_v3_custom_buttons'], getAllLocalCustomButtons)
  // Null means closed, `{}` a new button and `{ button }` an edit. The empty object is truthy, so
  // it opens the dialog with `button` undefined.
  const [form, setForm] = useState<{ button?: CustomButton } | null>(null)
  return (
    <section className="grid grid-cols-1 gap-3">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <h3 className="font-semibold">Custom Buttons</h3>
        <Button onClick={() => setForm({})}>
          <Icon of={plus} size={16} />
          Add Custom Button
        </Button>
      </header>
      <List
        {...forms}
        items={data}
        getKey={keyOf}
        loadingText="Loading custom buttons..."
        empty={EMPTY}
        renderItem={button => <ButtonRow button={button} onEdit={() => setForm({ button })} />}
      />
      {form && <CustomButtonForm button={form.button} onClose={() => setForm(null)} />}
    </section>
  )
}

/**
 * The first icon button pairs the present state with the next action: an active row shows a check
 * named 'Deactivate', and a click sends the opposite of `is_active`.
 */
function ButtonRow({ button, onEdit }: { button: CustomButton; onEdit: () => void }) {
  const { label, icon, value, description, display_order, is_active } = valuesOfButton(button)
  // Empty facts are dropped before joining: value '10%', no description and order 2 read 'Value:
  // 10% · Order: 2'.
  const facts = [`Value: ${value}`, description, `Order: ${display_order}`]
  return (
    <fieldset aria-label={label} className={classes('ui-row min-w-0', !is_active && 'text-muted')}>
      <span className="w-14 shrink-0 truncate rounded-control bg-raised px-1 text-center text-lg leading-11">
        {icon || label}
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-x-2">
          <span className="truncate font-medium">{label}</span>
          {!is_active && <State tone="warn">Inactive</State>}
        </span>
        <span className="block text-muted text-sm [overflow-wrap:anywhere]">
          {facts.filter(Boolean).join(' · ')}
        </span>
      </span>
      <span className="flex">
        <IconButton
          name={is_active ? 'Deactivate' : 'Activate'}
          icon={is_active ? check : close}
          className={is_active ? 'text-good' : 'text-bad'}
          onClick={() =>
            setCustomButtonActive(button, !is_active).catch(tell('Failed to toggle custom button: '))
          }
        />
        <IconButton
          name="Delete"
          icon={trash}
          onClick={() => remove(button).catch(tell('Failed to delete custom button: '))}
        />
        <IconButton name="Edit" icon={edit} onClick={onEdit} />
      </span>
    </fieldset>
  )
}
