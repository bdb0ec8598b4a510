/*
 * Shows the kit's controls in two panes, one under the dark theme and one under the light, side by
 * side where the screen is wide. Each pane draws its own `Controls`, with its own text and its own
 * open or closed dialog. `Toasts` stands once beside the panes, since the buttons of both speak
 * through the same `showToast`.
 */
import { useState } from 'react'
import { showToast } from '../../foundation/events'
import { Button } from '../Button'
import { Card } from '../Card'
import { confirmDialog } from '../confirmDialog'
import { Dialog } from '../Dialog'
import { Icon } from '../Icon'
import { IconButton } from '../IconButton'
import * as icons from '../icons'
import { PasswordField } from '../PasswordField'
import { TextArea } from '../TextArea'
import { TextField } from '../TextField'
import { Toasts } from '../Toasts'

/**
 * For the Save button of the sample dialog: a press leaves the dialog open, as `onClose` alone
 * sets `open` to false.
 */
const nothing = () => {}

export function KitPage() {
  return (
    <>
      <div className="grid grid-cols-1 wide:grid-cols-2">
        {['dark', 'light'].map(theme => (
          <div
            key={theme}
            data-theme={theme}
            className="appearance-surface grid content-start gap-4 bg-bg p-4"
          >
            <Controls />
          </div>
        ))}
      </div>
      <Toasts />
    </>
  )
}

/**
 * Drawn once for each theme, so what is typed or opened in one pane leaves the other as it was.
 */
function Controls() {
  const [open, setOpen] = useState(false)
  // One text feeds all four fields of a pane, the password and the dialog's name included: typing
  // in one changes the others.
  const [name, setName] = useState('Nimali Perera')
  return (
    <>
      <Card title="Buttons">
        <div className="flex flex-wrap items-center gap-2">
          <Button onClick={() => setOpen(true)}>Save customer</Button>
          <Button variant="quiet" onClick={() => showToast('Saved', { type: 'success' })}>
            Export
          </Button>
          <Button
            variant="ghost"
            onClick={() => confirmDialog({ title: 'Sign out?', text: 'Unsent work stays here.' })}
          >
            Cancel
          </Button>
          <Button variant="danger">Delete</Button>
          <IconButton name="Close" icon={icons.close} />
        </div>
      </Card>
      <Card title="Fields">
        <div className="grid gap-3">
          <TextField label="Name" value={name} onChange={setName} />
          <PasswordField label="Password" value={name} onChange={setName} fault="Wrong password." />
          <TextArea label="Address" value={name} onChange={setName} />
        </div>
      </Card>
      <Card title="Icons">
        <div className="flex flex-wrap gap-4">
          {Object.entries(icons).map(([key, path]) => (
            <span key={key} title={key}>
              <Icon of={path} size={24} />
            </span>
          ))}
        </div>
      </Card>
      <Dialog
        open={open}
        title="Edit customer"
        onClose={() => setOpen(false)}
        footer={<Button onClick={nothing}>Save</Button>}
      >
        <TextField label="Name" value={name} onChange={setName} />
      </Dialog>
    </>
  )
}
