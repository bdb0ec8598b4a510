/*
 * Opens the full settings dialog from the settings page. The dialog is mounted just while it is
 * open, so closing it discards whatever state it held itself.
 */
import { useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { SettingsModal } from '../SettingsModal'

export function MoreSection() {
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="grid gap-3">
      <p className="text-muted text-sm">
        Printers, Payment Methods, Receipt, AI Bot, Keyboard, Display, Notifications
      </p>
      <Button block onClick={() => setOpen(true)}>
        Open full settings
      </Button>
      {isOpen && <SettingsModal onClose={() => setOpen(false)} />}
    </div>
  )
}
