/*
 * Opens the product field settings. The dialog is mounted only while it is open, but the chosen
 * tab is kept here, so it opens again on the tab that was last used.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { settings } from '../../../ui/controls/icons'
import { ProductFieldSettingsModal, type SettingsTab } from './ProductFieldSettingsModal'

export function FieldSettingsButton() {
  const [isOpen, setOpen] = useState(false)
  const [tab, setTab] = useState<SettingsTab>('fields')
  return (
    <>
      <Button variant="quiet" title="Product field settings" onClick={() => setOpen(true)}>
        <Icon of={settings} />
        <span className="max-sm:sr-only">Fields</span>
      </Button>
      {isOpen && <ProductFieldSettingsModal tab={tab} setTab={setTab} onClose={() => setOpen(false)} />}
    </>
  )
}
