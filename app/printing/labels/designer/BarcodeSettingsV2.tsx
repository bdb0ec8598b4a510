/*
 * Shows the saved label templates as cards and opens the designer for a new or existing one. The
 * list comes through a small source object that first hands over what the store has at once and
 * then, when the store reports a newer list, has it read again. Card actions go to the store and
 * then ask for a reload, so the cards follow the store and are not patched in place. The designer
 * is open for as long as a template is held in `editing`.
 */
import { type ComponentProps, useState } from 'react'
import { createDefaultTemplateV2 } from '../../../../common/labels/factories'
import type { BarcodeTemplateV2, SavedTemplate } from '../../../../common/labels/template'
import { Refusal } from '../../../../common/refusal'
import { isOffline } from '../../../data/labels/templateRequests'
import {
  deleteTemplateV2,
  duplicateTemplateV2,
  getTemplatesV2,
  getTemplateV2,
  setDefaultTemplateV2,
} from '../../../data/labels/templateStore'
import { useReading } from '../../../foundation/reading/useReading'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { barcode, share } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { ListNotice } from '../../../ui/lists/ListNotice'
import { ManagementActionsMenu } from '../../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../../ui/page/PageHeaderActions'
import { usePage } from '../../../ui/page/usePage'
import { BarcodeTemplateDesigner } from './BarcodeTemplateDesigner'
import { LabelCellPreview } from './LabelCellPreview'
import { tell, tellFault } from './tell'

const NEEDS_SERVER = 'Nothing was changed. Try again when this device is online.'

const GONE = 'This template no longer exists.'

/**
 * The keys are page names handed to openPage, the values the texts of the buttons.
 */
const FIRST_GENERATION = {
  barcodeSettings: 'Fixed layouts',
  barcodePrinting: 'Print over USB',
  barcodePrintingV2: 'Print several',
}

/** What the device holds at once, a design too that is still on its way to the server; then the server's list. */
function templateSource() {
  // Holds a refreshed list for the next read alone: onRefresh fills it and read empties it.
  let listed: SavedTemplate[] | null = null
  // Does nothing until follow has put the reader's own function in its place.
  let readAgain = () => Promise.resolve()
  // The list must be in place before the new read starts, or that read would go to the store
  // again.
  function onRefresh(templates: SavedTemplate[]) {
    listed = templates
    void readAgain()
  }
  return {
    follow(read: typeof readAgain) {
      readAgain = read
      return () => {}
    },
    async read() {
      // Taken and cleared in one go, so that a later reload asks the store and does not get the
      // same list twice. A read that finds a list here skips the store, which keeps one refresh
      // from setting off the next.
      const data = listed
      listed = null
      try {
        return { data: data ?? (await getTemplatesV2({ preferCache: true, onRefresh })) }
      } catch (error) {
        // Faults are returned as a value and not thrown. Something that is no Error, or has an
        // empty message, gets the general text.
        return { error: (error instanceof Error && error.message) || 'Could not load templates from server' }
      }
    },
  }
}

/** The label templates of the branch, and the way into their designer. */
export function BarcodeSettingsV2() {
  const { openPage } = usePage()
  // Made once per mount, by passing the function itself. A new source at each render would lose a
  // refreshed list that is waiting to be read.
  const [source] = useState(templateSource)
  const { data: templates = [], forms } = useReading<SavedTemplate[]>('templates', source)
  // Undefined means that the designer is closed. An existing template is laid over the default one
  // before it gets here, so that fields it lacks have a value in the designer.
  const [editing, setEditing] = useState<BarcodeTemplateV2>()
  const reload = forms.onRetry

  // Reloads even when nothing was saved, so the list is up to date whenever the user returns to
  // it.
  function closeDesigner() {
    setEditing(undefined)
    reload()
  }

  // A failed read shows the notice in place of the cards, even if templates from an earlier read
  // are still held.
  return (
    <div className="grid gap-4">
      <PageHeaderActions>
        <Button
          variant="quiet"
          className="max-sm:w-control max-sm:px-0"
          title="Open barcode printing"
          onClick={() => openPage('barcodePrintingV3')}
        >
          <Icon of={share} />
          <span className="max-sm:sr-only">Print labels</span>
        </Button>
      </PageHeaderActions>
      <div className="flex flex-wrap items-end justify-between gap-3">
        <div>
          <p className="text-xs text-muted">Label design</p>
          <h2 className="text-lg font-semibold">Saved barcode templates</h2>
          <p className="text-sm text-muted">
            Choose a layout to edit, duplicate or set as the default for printing.
          </p>
        </div>
        <ManagementActionsMenu
          items={[{ label: 'New Template', onSelect: () => setEditing(createDefaultTemplateV2()) }]}
        />
      </div>
      {templates.length === 0 || forms.status === 'error' ? (
        <ListNotice
          {...forms}
          loadingText="Loading label templates"
          faultTitle="Could not load templates"
          retryLabel="Retry"
          empty={{
            icon: barcode,
            title: 'No templates yet',
            text: 'Use New Template to create your first barcode label for this branch.',
          }}
        />
      ) : (
        <ul className="grid grid-cols-1 gap-3 wide:grid-cols-2">
          {templates.map(template => (
            <TemplateCard
              key={template.id}
              template={template}
              onEdit={edited => setEditing({ ...createDefaultTemplateV2(), ...edited })}
              onChanged={reload}
            />
          ))}
        </ul>
      )}
      <nav
        aria-label="First-generation labels"
        className="flex flex-wrap items-center gap-x-1 text-sm text-muted"
      >
        <span className="max-sm:w-full">First-generation labels:</span>
        {Object.entries(FIRST_GENERATION).map(([page, name]) => (
          <Button key={page} variant="ghost" size="sm" onClick={() => openPage(page)}>
            {name}
          </Button>
        ))}
      </nav>
      {editing && (
        <BarcodeTemplateDesigner
          template={{ ...editing, elements: editing.elements ?? [] }}
          onClose={closeDesigner}
          onSaved={reload}
        />
      )}
    </div>
  )
}

/**
 * One template with its actions. All buttons share a single task, so while one works the others
 * are disabled, and `pressed` tells which of them shows as busy.
 */
function TemplateCard({
  template,
  onEdit,
  onChanged,
}: {
  template: SavedTemplate
  onEdit: (template: SavedTemplate) => void
  onChanged: () => void
}) {
  const { id, template_name, is_default, cell_width, cell_height, cells_per_page, elements } = template
  const task = useTask()
  const [pressed, setPressed] = useState('')

  // Runs an action on the store, tells how it went, and has the list read again. The reload
  // follows a failure too, because the template may have been changed or deleted elsewhere. Being
  // offline replaces the error's own text with the plain statement that nothing was changed.
  async function act(work: () => Promise<unknown>, done: string) {
    await work().then(
      () => tell(done),
      error => tellFault(isOffline() ? NEEDS_SERVER : error, 'That did not work. Please try again.'),
    )
    onChanged()
  }

  /** This list may have stood open since others saved the template: their work must not be replaced by an old design. */
  async function edit() {
    const newest = await getTemplateV2(id)
    // Opening the designer needs no message and no reload, which is why this does not go through
    // `act`. Only a template that was not found is reported and the list read again.
    if (newest) return onEdit(newest)
    tellFault(GONE)
    onChanged()
  }

  async function duplicate() {
    const copy = await duplicateTemplateV2(id)
    // An empty result means there was nothing to copy. Throwing turns it into a failure for `act`,
    // which would otherwise announce "Template duplicated".
    if (!copy) throw new Refusal(GONE)
  }

  async function remove() {
    const question = {
      title: 'Delete this V2 template?',
      text: template_name,
      confirm: 'Delete',
      danger: true,
    }
    // Declining leaves everything as it is, with no message and no reload.
    if (await confirmDialog(question)) await act(() => deleteTemplateV2(id), 'Template deleted')
  }

  // `look` is spread before the properties that follow it, so a caller can change the variant or
  // class but not the disabled state, the busy state or the click. The name also identifies the
  // button, so names must differ within a card.
  const button = (name: string, work: () => Promise<unknown>, look?: ComponentProps<typeof Button>) => (
    <Button
      variant="ghost"
      {...look}
      disabled={task.isBusy}
      // Each asks the server first, which can take its time.
      busy={task.isBusy && pressed === name}
      onClick={() => {
        // Set before the task starts, so the busy mark appears on this button and not on the one
        // pressed before.
        setPressed(name)
        void task.run(work)
      }}
    >
      {name}
    </Button>
  )

  return (
    <li
      className={classes(
        'grid grid-cols-1 content-between gap-3 rounded-card border bg-surface p-4',
        is_default ? 'border-accent' : 'border-transparent',
      )}
    >
      <div className="flex items-center gap-4">
        <div className="grid h-16 w-28 flex-none place-items-center">
          <LabelCellPreview template={template} />
        </div>
        <div className="grid min-w-0 justify-items-start gap-1">
          <h3 className="font-semibold [overflow-wrap:anywhere]">{template_name}</h3>
          <p className="text-sm text-muted tabular-nums">
            {`${cell_width} × ${cell_height} mm · ${cells_per_page} cells · ${elements?.length ?? 0} elements`}
          </p>
          <div className="flex flex-wrap gap-2 empty:hidden">
            {is_default && <State tone="good">DEFAULT</State>}
            {template._local_pending && <State tone="warn">On this device only</State>}
          </div>
        </div>
      </div>
      <div className="flex flex-wrap gap-1 [&>button]:px-3">
        {button('Edit', edit, { variant: 'quiet' })}
        {button('Duplicate', () => act(duplicate, 'Template duplicated'))}
        {!is_default &&
          button('Set Default', () => act(() => setDefaultTemplateV2(id), 'Default template updated'))}
        {button('Delete', remove, { className: 'ml-auto' })}
      </div>
    </li>
  )
}
