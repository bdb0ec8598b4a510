/*
 * Shows the layers that open above a page, then small marks, tabs and headers, and finally the
 * icon set. In the layer card one state value decides which of the dialog, the sheet and the image
 * viewer is open, and the same fields and footer serve both dialog and sheet. Questions and toasts
 * are called as functions and need no state here. The other two cards stand alone: one keeps a
 * chosen chip and tab, the other draws whatever the icon module exports.
 */
import { useState } from 'react'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Chip } from '../../ui/controls/Chip'
import { CopyBillNumber } from '../../ui/controls/CopyBillNumber'
import { Icon } from '../../ui/controls/Icon'
import * as icons from '../../ui/controls/icons'
import { Select } from '../../ui/controls/Select'
import { Dot, State } from '../../ui/controls/State'
import { Tabs } from '../../ui/controls/Tabs'
import { TextField } from '../../ui/form/TextField'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Dialog } from '../../ui/layers/Dialog'
import { Sheet } from '../../ui/layers/Sheet'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeader } from '../../ui/page/PageHeader'
import { ImageViewerModal } from '../../ui/pictures/ImageViewerModal'

/**
 * Stands in where a control requires a handler but the sample has nothing to change, so the fields
 * using it keep their fixed values.
 */
const doNothing = () => {}
/**
 * Two plain squares built as data addresses, so the viewer needs no network. The encoding matters:
 * an unencoded # in the colour would begin a fragment and cut the drawing off there.
 */
const IMAGES = ['#ff6b35', '#06b6d4'].map(
  color =>
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="600" height="600"><rect width="600" height="600" fill="${color}"/></svg>`)}`,
)

export function LayerSamples() {
  // One value instead of three flags, so two of these layers cannot be open together. Null means
  // that all three are closed.
  const [open, setOpen] = useState<'dialog' | 'sheet' | 'images' | null>(null)
  // Kept outside the viewer, which is unmounted on closing. Someone who leaves at the second
  // picture (index 1) therefore finds it again at the next opening.
  const [imageAt, setImageAt] = useState(0)
  const close = () => setOpen(null)
  // Built once per render and handed to both the dialog and the sheet, which shows the same fields
  // in either frame.
  const form = (
    <>
      <TextField label="Name" value="Nimali Perera" onChange={doNothing} />
      <Select label="Type" options={[{ value: 1, label: 'Regular' }]} value={1} onChange={doNothing} />
    </>
  )
  // Cancel closes whichever layer is open, as both share the one state. Save only raises a
  // question above the layer; its answer is not used, so the layer stays open until it is closed
  // itself.
  const footer = (
    <>
      <Button variant="ghost" onClick={close}>
        Cancel
      </Button>
      <Button onClick={() => confirmDialog({ title: 'Save over the newer change?', confirm: 'Save' })}>
        Save customer
      </Button>
    </>
  )
  // Kept apart from the button that asks it. The danger flag marks a question whose confirmation
  // destroys something, unlike the plain one in the footer.
  const question = {
    title: 'Delete this bill?',
    text: 'The stock of its 5 items comes back. This cannot be undone.',
    confirm: 'Delete',
    danger: true,
  }
  return (
    <Card title="Layers">
      <div className="flex flex-wrap gap-2">
        <Button variant="quiet" onClick={() => setOpen('dialog')}>
          Dialog
        </Button>
        <Button variant="quiet" onClick={() => setOpen('sheet')}>
          Sheet
        </Button>
        <Button variant="quiet" onClick={() => confirmDialog(question)}>
          Question
        </Button>
        <Button variant="quiet" onClick={() => setOpen('images')}>
          Images
        </Button>
        <Button variant="quiet" onClick={() => showToast('Bill #A81F held', { type: 'success' })}>
          Toast
        </Button>
        <Button
          variant="quiet"
          onClick={() =>
            showToast('The printer did not answer. The bill is saved; print it again from the history.', {
              type: 'error',
            })
          }
        >
          Error toast
        </Button>
        <ManagementActionsMenu
          items={[
            {
              label: 'Add Supplier',
              icon: <Icon of={icons.truck} size={20} />,
              // Opens the very dialog of the first button, so a layer can also be tried when it is
              // started from a menu.
              onSelect: () => setOpen('dialog'),
            },
            { label: 'Add Supplier Bill', icon: <Icon of={icons.receipt} size={20} />, onSelect: doNothing },
            {
              label: 'Closed',
              icon: <Icon of={icons.lock} size={20} />,
              disabled: true,
              onSelect: doNothing,
            },
          ]}
        />
      </div>
      <Dialog open={open === 'dialog'} title="Edit customer" onClose={close} footer={footer}>
        {form}
      </Dialog>
      <Sheet open={open === 'sheet'} title="Filters" onClose={close} footer={footer}>
        {form}
      </Sheet>
      {open === 'images' && (
        <ImageViewerModal
          imageModal={{ images: IMAGES, currentIndex: imageAt }}
          setImageModal={next => (next ? setImageAt(next.currentIndex) : close())}
        />
      )}
    </Card>
  )
}

/**
 * The chips compare their own name with the chosen one, so exactly one of the four is on. The tab
 * state is separate and fills the sentence below the tabs; its type includes the notes although
 * that tab is disabled, because the ids of the tabs and the value share one type.
 */
export function MarkSamples() {
  const [filter, setFilter] = useState('All')
  const [tab, setTab] = useState<'bills' | 'payments' | 'notes'>('bills')
  return (
    <Card title="Marks, tabs and headers" collapsible>
      <div className="grid gap-3">
        <PageHeader title="Customers" onBack={doNothing} />
        <div className="flex flex-wrap gap-2">
          {['All', 'Owes', 'Over limit', 'Advance'].map(name => (
            <Chip key={name} on={name === filter} onClick={() => setFilter(name)}>
              {name}
            </Chip>
          ))}
        </div>
        <div className="flex flex-wrap items-center gap-2">
          <Chip>
            <Dot tone="good" />
            Live
          </Chip>
          <State>Owes</State>
          <State tone="good">Settled</State>
          <State tone="warn">Advance</State>
          <State tone="bad">Over limit</State>
          <State tone="info">On its way</State>
          <CopyBillNumber number="A81F20" />
          <CopyBillNumber number="N/A" />
        </div>
        <Tabs
          label="Account"
          value={tab}
          onChange={setTab}
          tabs={[
            { id: 'bills', label: 'Bills' },
            { id: 'payments', label: 'Payments' },
            { id: 'notes', label: 'Notes', disabled: true },
          ]}
        >
          <p className="text-muted">The {tab} of this customer.</p>
        </Tabs>
      </div>
    </Card>
  )
}

/**
 * Walks through the exports of the icon module, so a new drawing appears here without a change to
 * this list. For the same reason that module must export drawings only: anything else would be
 * handed to Icon as well.
 */
export function IconSamples() {
  return (
    <Card title="Icons">
      <div className="grid grid-cols-[repeat(auto-fill,minmax(76px,1fr))] gap-y-4 text-center text-xs text-muted">
        {Object.entries(icons).map(([name, drawing]) => (
          <span key={name} className="grid justify-items-center gap-1.5">
            <Icon of={drawing} size={24} className="text-ink" />
            {name}
          </span>
        ))}
      </div>
    </Card>
  )
}
