/*
 * A side dialog with one tab for the form's fields and one for the fields AI should extract. Both
 * tabs write to the form store as soon as a control changes. "Save" writes the open tab's settings
 * to the device and "Reset" loads them from there again, each leaving the other tab alone. The
 * parent holds the chosen tab and closes the dialog.
 */
import {
  getAIFieldSettings,
  getFieldSettings,
  saveAIFieldSettings,
  saveFieldSettings,
} from '../../../data/products/form/formSettings'
import { Button } from '../../../ui/controls/Button'
import { Tabs } from '../../../ui/controls/Tabs'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { Dialog } from '../../../ui/layers/Dialog'
import { useProductForm, useProductFormStore } from '../state/store'
import { FieldsTab } from './FieldsTab'
import { AI_FIELD_TOGGLES } from './labels'

const TABS = [
  { id: 'fields', label: 'Field Settings' },
  { id: 'ai', label: 'AI Settings' },
] as const

/**
 * Derived from `TABS`, so a new tab there widens this type by itself.
 */
export type SettingsTab = (typeof TABS)[number]['id']

interface Props {
  tab: SettingsTab
  setTab: (tab: SettingsTab) => void
  onClose: () => void
}

/** A change holds for the open form at once. Only "Save" keeps that of the open tab for the forms to come. */
export function ProductFieldSettingsModal({ tab, setTab, onClose }: Props) {
  const form = useProductFormStore()
  const task = useTask()

  // Replaces the open tab's settings in the form with what the data layer returns for them. The
  // dialog stays open.
  function reset() {
    form.setState(
      tab === 'ai' ? { aiFieldSettings: getAIFieldSettings() } : { fieldSettings: getFieldSettings() },
    )
  }

  async function save() {
    // Read at the click and not at render, so the latest changes are in it.
    const { fieldSettings, aiFieldSettings } = form.getState()
    const store = () =>
      tab === 'ai' ? saveAIFieldSettings(aiFieldSettings) : saveFieldSettings(fieldSettings)
    // Closes only once the task has succeeded. After a failure the dialog stays with the fault
    // shown, and the changes still hold in the form.
    if (await task.run(store, 'The settings could not be stored on this device.')) onClose()
  }

  return (
    <Dialog
      title="Field Settings"
      place="side"
      focusesClose
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={reset}>
            Reset
          </Button>
          <Button onClick={save}>Save</Button>
        </>
      }
    >
      <p className="-mt-2.5 text-sm text-muted">Toggle visibility of form fields</p>
      <Message isFault>{task.fault}</Message>
      <Tabs label="Kinds of settings" tabs={TABS} value={tab} onChange={setTab}>
        {tab === 'ai' ? <AiTab /> : <FieldsTab />}
      </Tabs>
    </Dialog>
  )
}

function AiTab() {
  const form = useProductFormStore()
  // The switches below spread this object into each change, because the new object takes the place
  // of the whole old one: without the spread, turning one field off would lose the rest.
  const { aiFieldSettings } = useProductForm('aiFieldSettings')
  return (
    <div className="grid gap-x-3.5 pt-3.5 sm:grid-cols-2">
      <p className="col-span-full mb-2 text-sm text-muted">
        Select which fields AI should extract. Unchecked fields will not be sent to AI (saves tokens).
      </p>
      {AI_FIELD_TOGGLES.map(([name, label]) => (
        <ToggleRow
          key={name}
          label={label}
          checked={aiFieldSettings[name]}
          onChange={isOn => form.setState({ aiFieldSettings: { ...aiFieldSettings, [name]: isOn } })}
        />
      ))}
    </div>
  )
}
