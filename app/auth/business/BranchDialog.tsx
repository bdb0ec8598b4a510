/*
 * Shows the form for one branch, new or existing, in a dialog. The draft lives in two states, one
 * for the name and contact fields and one for the social links, and nothing leaves the dialog
 * until it is submitted. Submitting runs the save as a task, which builds a single profile from
 * both states and sends it through the service. A refusal becomes the task's fault above the
 * inputs with the draft untouched, while success passes the server's message to the caller, which
 * does the closing.
 */
import { type FormEvent, useId, useState } from 'react'
import { SOCIAL_LINKS, type SocialLink } from '../../../common/text/socialLinks'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { useChangedWork } from '../../ui/layers/unsavedWork'
import { businessBranchService } from '../businesses'
import type { Branch } from '../types'
import { type BranchFields, BranchInputs } from './BranchInputs'
import { SaveButtons } from './BusinessDialog'
import { buildBranchProfilePayload, parseSocialLinks } from './branchProfile'
import { contactOf } from './ContactInputs'

/**
 * These show as placeholders and are not part of what is saved. The Record type makes the compiler
 * ask for an example when a SocialLink key is added.
 */
const EXAMPLES: Record<SocialLink, string> = {
  facebook: 'https://facebook.com/yourshop',
  instagram: 'https://instagram.com/yourshop',
  whatsapp: '+94 77 123 4567',
  youtube: 'https://youtube.com/@yourshop',
  tiktok: 'https://tiktok.com/@yourshop',
  twitter: 'https://x.com/yourshop',
  linkedin: 'https://linkedin.com/company/yourshop',
  telegram: 'https://t.me/yourshop',
  website: 'https://yourshop.lk',
}

interface BranchDialogProps {
  business: { id: number; name: string }
  /** Null: a new one. */
  branch: Branch | null
  onClose: () => void
  onSaved: (message: string) => void
}

export function BranchDialog({ business, branch, onClose, onSaved }: BranchDialogProps) {
  const formId = useId()
  const task = useTask()
  // Both initialisers run on mount alone, so a different branch passed to an open dialog would not
  // refill the form.
  const [links, setLinks] = useState(() => parseSocialLinks(branch?.social_media_links))
  const [fields, setFields] = useState<BranchFields>(() => ({
    branch_name: branch?.branch_name ?? '',
    ...contactOf(branch),
  }))
  // Each state is handed over separately, as a change to the links leaves the fields object as it
  // was, and the other way round.
  useChangedWork(links)
  useChangedWork(fields)

  async function save() {
    const profile = buildBranchProfilePayload(fields, links)
    // An update is addressed by the branch's own id, a creation by the id of the business it will
    // belong to.
    const reply = branch
      ? await businessBranchService.updateBranch(branch.id, profile)
      : await businessBranchService.createBranch(business.id, profile)
    // The service reports a refusal as a reply. Throwing turns it into a failed task and skips
    // onSaved.
    if (!reply.success) throw new Error(reply.message)
    onSaved(reply.message)
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    void task.run(save, 'Failed to save branch')
  }

  return (
    <Dialog
      title={branch ? 'Edit Branch' : 'Add Branch'}
      size="lg"
      busy={task.isBusy}
      onClose={onClose}
      footer={<SaveButtons {...{ formId, onClose }} isNew={!branch} isBusy={task.isBusy} />}
    >
      {/* The server names what is missing in a sentence, the same for every field. */}
      <form id={formId} className="grid gap-4" noValidate onSubmit={submit}>
        <p className="text-muted [overflow-wrap:anywhere]">Business: {business.name}</p>
        <Message isFault comesIntoSight>
          {task.fault}
        </Message>
        <BranchInputs fields={fields} onChange={setFields} isBusy={task.isBusy} autoFocus />
        <fieldset className="mt-2 grid gap-4 sm:grid-cols-2">
          <legend className="contents">
            <span className="text-md font-semibold sm:col-span-2">Social Media Links</span>
          </legend>
          <p className="-mt-3 text-sm text-muted sm:col-span-2">
            Add links to show Follow buttons on public bill receipts. Leave blank to hide.
          </p>
          {Object.entries(SOCIAL_LINKS).map(([key, label]) => (
            <TextField
              key={key}
              label={label}
              placeholder={EXAMPLES[key as SocialLink]}
              inputMode="url"
              autoComplete="off"
              autoCapitalize="none"
              disabled={task.isBusy}
              value={links[key as SocialLink]}
              onChange={text => setLinks({ ...links, [key]: text })}
            />
          ))}
        </fieldset>
      </form>
    </Dialog>
  )
}
