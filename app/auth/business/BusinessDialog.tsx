/*
 * Shows the form that creates or edits a business, and supplies the footer buttons that the branch
 * dialog uses as well. One state holds the whole draft, which is sent to the service as it stands.
 * A refusal appears as the task's fault and keeps the dialog open; success hands the message and
 * the returned record to the caller.
 */
import { type FormEvent, useId, useState } from 'react'
import { DEFAULT_BUSINESS_COUNTRY, detectLocaleDefaults } from '../../../common/time/countries'
import { DEFAULT_BUSINESS_TZ } from '../../../common/time/time'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { useChangedWork } from '../../ui/layers/unsavedWork'
import { businessBranchService } from '../businesses'
import type { Business } from '../types'
import { type BusinessFields, BusinessInputs } from './BusinessInputs'
import { contactOf } from './ContactInputs'

interface BusinessDialogProps {
  /** Null: a new one. */
  business: Business | null
  onClose: () => void
  /**
   * The record lets the caller select a business that has just been created.
   */
  onSaved: (message: string, business: Business | null) => void
}

export function BusinessDialog({ business, onClose, onSaved }: BusinessDialogProps) {
  const formId = useId()
  const task = useTask()
  // An existing business with gaps gets fixed defaults, so a null currency opens as 'LKR' and is
  // stored as such on the next save. A new one takes its country, zone and currency from the
  // detected locale.
  const [fields, setFields] = useState<BusinessFields>(() => ({
    business_name: business?.business_name ?? '',
    ...contactOf(business),
    ...(business
      ? {
          country: business.country ?? DEFAULT_BUSINESS_COUNTRY,
          timezone: business.timezone ?? DEFAULT_BUSINESS_TZ,
          currency: business.currency ?? 'LKR',
        }
      : detectLocaleDefaults()),
  }))
  useChangedWork(fields)

  async function save() {
    const reply = business
      ? await businessBranchService.updateBusiness(business.id, fields)
      : await businessBranchService.createBusiness(fields)
    // Keeps a refusal from reaching onSaved, which would close the dialog and lose the draft.
    if (!reply.success) throw new Error(reply.message)
    onSaved(reply.message, reply.data)
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    void task.run(save, 'Failed to save business')
  }

  return (
    <Dialog
      title={business ? 'Edit Business' : 'Add Business'}
      size="lg"
      busy={task.isBusy}
      onClose={onClose}
      footer={<SaveButtons {...{ formId, onClose }} isNew={!business} isBusy={task.isBusy} />}
    >
      <form id={formId} className="grid gap-4" onSubmit={submit}>
        <Message isFault comesIntoSight>
          {task.fault}
        </Message>
        <BusinessInputs fields={fields} onChange={setFields} isBusy={task.isBusy} />
      </form>
    </Dialog>
  )
}

interface SaveButtonsProps {
  /**
   * Must equal the id of the form. The buttons sit in the dialog's footer, outside the form
   * element, and this id is what makes the submit button act on it.
   */
  formId: string
  isNew: boolean
  isBusy: boolean
  onClose: () => void
}

export function SaveButtons({ formId, isNew, isBusy, onClose }: SaveButtonsProps) {
  return (
    <>
      <Button variant="quiet" disabled={isBusy} onClick={onClose}>
        Cancel
      </Button>
      <Button type="submit" form={formId} busy={isBusy}>
        {isBusy ? 'Saving…' : isNew ? 'Create' : 'Update'}
      </Button>
    </>
  )
}
