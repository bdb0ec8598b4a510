/*
 * Lists the stored sticker templates as cards and opens the editor for a new or a chosen one. The
 * list is read live from local storage, so the cards change it through the storage functions and
 * hold no copy of their own. Failures end in a short message. The page also calibrates the printer
 * and leads to the newer designer and print pages.
 */
import { useState } from 'react'
import { Refusal } from '../../../../../common/refusal'
import {
  deleteTemplateLocal,
  getTemplatesLocal,
  type ListedStickerTemplate,
  STICKER_TEMPLATES,
  setDefaultTemplateLocal,
} from '../../../../data/labels/stickerTemplates'
import { useLive } from '../../../../storage/live/useLive'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { barcode } from '../../../../ui/controls/icons'
import { State } from '../../../../ui/controls/State'
import { useTask } from '../../../../ui/form/useTask'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { ListNotice } from '../../../../ui/lists/ListNotice'
import { PageHeaderActions } from '../../../../ui/page/PageHeaderActions'
import { usePage } from '../../../../ui/page/usePage'
import { sendPrinterCommand } from '../../commands/printerCommands'
import { tell } from '../../jobs/tell'
import { AddColumnsButton } from './AddColumnsButton'
import { StickerTemplateEditor } from './StickerTemplateEditor'

/** The branch's first-generation label templates. */
export function BarcodeSettings() {
  const { openPage } = usePage()
  // Until the first read is done the list is empty, which brings up ListNotice. The forms passed
  // to it let it tell loading and failure from a list that really is empty.
  const { data: templates = [], forms } = useLive([STICKER_TEMPLATES], getTemplatesLocal)
  // Three states in one: undefined keeps the editor closed, an empty object opens it for a new
  // template, and one with a template opens it for editing. Testing the template alone could not
  // tell the first two apart.
  const [editing, setEditing] = useState<{ template?: ListedStickerTemplate }>()
  // A task of its own, so that just the Calibrate button shows as busy while the command is sent.
  const calibrating = useTask()

  return (
    <div className="grid grid-cols-1 gap-4">
      <PageHeaderActions>
        <Button
          variant="quiet"
          busy={calibrating.isBusy}
          onClick={() => calibrating.run(() => sendPrinterCommand('calibrate'))}
        >
          Calibrate
        </Button>
      </PageHeaderActions>
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="mr-auto text-lg font-semibold max-sm:w-full">Templates ({templates.length})</h2>
        <AddColumnsButton />
        <Button onClick={() => setEditing({})}>+ New Template</Button>
        <Button
          variant="quiet"
          title="Open the new visual drag-and-drop designer"
          onClick={() => openPage('barcodeSettingsV2')}
        >
          V2 Designer
        </Button>
        <Button
          variant="quiet"
          title="Print using V2 visual templates"
          onClick={() => openPage('barcodePrintingV3')}
        >
          V2 Print
        </Button>
      </div>
      {templates.length === 0 ? (
        <ListNotice
          {...forms}
          loadingText="Loading templates..."
          faultTitle="Failed to load templates"
          empty={{
            icon: barcode,
            title: 'No Templates Found',
            text: 'Create your first template to get started',
          }}
        />
      ) : (
        <ul className="grid grid-cols-1 gap-3 wide:grid-cols-2">
          {templates.map(template => (
            <TemplateCard key={template.key} template={template} onEdit={() => setEditing({ template })} />
          ))}
        </ul>
      )}
      {editing && <StickerTemplateEditor template={editing.template} onClose={() => setEditing(undefined)} />}
    </div>
  )
}

/**
 * A Refusal carries a message written for the user and is shown as it is. Any other error is
 * unexpected: its details go to the console and the user sees the fallback.
 */
function tellFailure(error: unknown, log: string, fallback: string): void {
  if (!(error instanceof Refusal)) console.error(log, error)
  tell(error instanceof Refusal ? error.message : fallback, 'error')
}

/**
 * The default template gets a coloured border and a badge but neither "Set Default" nor "Delete",
 * so from here another template has to become the default before this one can be deleted.
 */
function TemplateCard({ template, onEdit }: { template: ListedStickerTemplate; onEdit: () => void }) {
  const { key, template_name, is_default, page_width, page_height, cells_per_page, darkness, speed } =
    template

  async function makeDefault() {
    if (
      !(await confirmDialog({
        title: 'Set as default template?',
        text: template_name,
        confirm: 'Set Default',
      }))
    )
      return
    // Success and failure are the two arguments of one then, so the failure handler answers for
    // the storage call alone. The error is dealt with here and does not reach the button.
    await setDefaultTemplateLocal(key).then(
      () => tell('Default template updated', 'success'),
      error => tellFailure(error, 'Set default error:', 'Failed'),
    )
  }

  async function remove() {
    // The same object holds title, name and button text. The danger mark is added when the
    // question is asked, as deleting cannot be undone.
    const question = { title: 'Delete template? Cannot be undone.', text: template_name, confirm: 'Delete' }
    if (!(await confirmDialog({ ...question, danger: true }))) return
    await deleteTemplateLocal(key).then(
      () => tell('Template deleted', 'success'),
      error => tellFailure(error, 'Delete template error:', 'Delete failed'),
    )
  }

  return (
    <li
      className={classes(
        'grid grid-cols-1 content-between gap-3 rounded-card border bg-surface p-4',
        is_default ? 'border-accent' : 'border-transparent',
      )}
    >
      <div>
        <h3 className="font-semibold [overflow-wrap:anywhere]">
          {template_name} {is_default && <State tone="good">DEFAULT</State>}
        </h3>
        <p className="text-sm text-muted tabular-nums">
          {`${page_width}×${page_height}mm | ${cells_per_page} cells | darkness ${darkness} | speed ${speed} | ${template.auto_print_interval}s`}
        </p>
      </div>
      <div className="flex gap-1">
        <Button variant="quiet" onClick={onEdit}>
          Edit
        </Button>
        {!is_default && (
          <>
            <Button variant="ghost" onClick={makeDefault}>
              Set Default
            </Button>
            <Button variant="ghost" className="ml-auto" onClick={remove}>
              Delete
            </Button>
          </>
        )}
      </div>
    </li>
  )
}
