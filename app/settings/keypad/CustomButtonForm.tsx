/*
 * Shows the dialog that adds a keypad button or edits an existing one. `useForm` starts from
 * `valuesOfButton`, supplies the props of the fields, and holds the check and the save that the
 * dialog works with. Whether `button` is given decides the wording, and it is handed on to
 * `saveCustomButton` together with the values.
 */
import { Refusal } from '../../../common/refusal'
import { type CustomButton, saveCustomButton, valuesOfButton } from '../../data/customButtons'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { showToast } from '../../foundation/events'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { FormDialog } from '../../ui/form/FormDialog'
import { FieldGrid } from '../../ui/form/FormSection'
import { NumberField } from '../../ui/form/NumberField'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'

const AUTO_TYPE_NOTE = (
  <>
    When enabled, clicking this button will automatically type the <b className="font-semibold">Value</b>{' '}
    field above and press Enter
  </>
)

/** Without a button, a new one. */
export function CustomButtonForm({ button, onClose }: { button?: CustomButton; onClose: () => void }) {
  const form = useForm({
    initial: valuesOfButton(button),
    // Texts are trimmed for the check only: a label of two spaces gives 'Enter a label', while
    // 'Off' gives `false`, which stands for no complaint. Value and description may stay empty.
    check: ({ label, icon }) => ({
      label: !label.trim() && 'Enter a label',
      icon: !icon.trim() && 'Enter what stands on the key',
    }),
    async save(values) {
      // The catch covers the write alone and throws again, so a failed save never reaches the
      // success toast. The refusal puts the action before the cause, as in 'Failed to add custom
      // button: ' followed by the message of the error.
      await saveCustomButton(values, button).catch(error => {
        const failure = button ? 'Failed to update custom button: ' : 'Failed to add custom button: '
        throw new Refusal(failure + errorMessage(error))
      })
      showToast(button ? 'Custom button updated successfully!' : 'Custom button added successfully!', {
        type: 'success',
      })
    },
  })
  return (
    <FormDialog
      title={button ? 'Edit Custom Button' : 'Add Custom Button'}
      saveLabel={button ? 'Update Button' : 'Add Button'}
      form={form}
      onClose={onClose}
    >
      <FieldGrid>
        <TextField label="Button Label *" placeholder="e.g., sf, discount, etc." {...form.field('label')} />
        <TextField
          label="Icon (Emoji or Text) *"
          placeholder="Emoji or text"
          inputClass="[&_input]:text-center [&_input]:text-lg"
          {...form.field('icon')}
        />
      </FieldGrid>
      <TextField
        label="Value (What to send when clicked)"
        placeholder="Leave empty to use label"
        data-first-code=""
        {...form.field('value')}
      />
      <FieldGrid>
        <TextField
          label="Description (Tooltip)"
          placeholder="Optional description"
          {...form.field('description')}
        />
        <NumberField label="Display Order" kind="whole" negative {...form.field('display_order')} />
      </FieldGrid>
      <ToggleRow label="Active" {...form.toggle('is_active')} />
      <ToggleRow
        label="Auto-type Value & Press Enter"
        help={form.values.is_shortcut && AUTO_TYPE_NOTE}
        {...form.toggle('is_shortcut')}
      />
    </FormDialog>
  )
}
