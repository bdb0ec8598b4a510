/*
 * Edits the sender details, ink saving and color style in a dialog. The form starts from the given
 * settings and hands its values to onSave, while closing goes through onClose. The SAMPLE texts
 * serve as placeholders, so they are not values of the form.
 */
import { Choice } from '../../../../ui/controls/Choice'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { SAMPLE } from '../../RecipientFields'
import { type AddressPrintSettings, COLOR_STYLES } from './printSettings'

interface AddressPrintSettingsDialogProps {
  settings: AddressPrintSettings
  onSave: (settings: AddressPrintSettings) => void
  onClose: () => void
}

export function AddressPrintSettingsDialog({ settings, onSave, onClose }: AddressPrintSettingsDialogProps) {
  // The names given to form.field and form.toggle below are keys of these settings, so renaming a
  // setting means changing its control too. The useForm result also goes to FormDialog, which ties
  // the fields and the save button to the same form.
  const form = useForm({ initial: settings, save: onSave })
  return (
    <FormDialog title="Business and printer settings" form={form} saveLabel="Save Settings" onClose={onClose}>
      <TextField
        label="Business Name (Sender Details)"
        placeholder={SAMPLE.shopName}
        help="Printed on the 1/5th sender reference strip (rotated 180° for courier guidelines)"
        {...form.field('businessName')}
      />
      <div className="grid grid-cols-2 gap-3">
        <TextField type="tel" label="Sender Phone 1" placeholder={SAMPLE.phone} {...form.field('phone1')} />
        <TextField type="tel" label="Sender Phone 2" placeholder="0719876543" {...form.field('phone2')} />
      </div>
      <h3 className="font-semibold">Ink & Color Preferences</h3>
      <ToggleRow
        label="Eco Ink Saver (Outline mode, saves black cartridge/toner)"
        {...form.toggle('inkSaver')}
      />
      <Choice as="list" label="Color Style" options={COLOR_STYLES} {...form.field('colorMode')} />
    </FormDialog>
  )
}
