import { type ReactNode, useState } from 'react'
import type { ShopChoices, ShopSettings } from '../../../../common/shop/settings'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { useUnsavedWork } from '../../../ui/layers/unsavedWork'
import { shopfrontManageRequest } from '../shopfrontManageRequest'

export interface SetupProps {
  settings: ShopSettings
  onSaved: (settings: ShopSettings) => void
}

/** Some fields of the settings. They follow the server until they are typed into; only they are saved. */
export function useSetupForm<Values extends Partial<ShopChoices>>(
  { settings, onSaved }: SetupProps,
  stored: Values,
) {
  const [edits, setEdits] = useState<Partial<Values>>({})
  const task = useTask()
  const isChanged = Object.keys(edits).length > 0
  useUnsavedWork(isChanged && edits)
  const values = { ...stored, ...edits }
  function set(fields: Partial<Values>) {
    const next = { ...edits, ...fields }
    // What was typed and taken away again is no edit.
    for (const name in next) if (next[name] === stored[name]) delete next[name]
    setEdits(next)
  }
  return {
    values,
    set,
    isChanged,
    isBusy: task.isBusy,
    fault: task.fault,
    field: <Name extends keyof Values>(name: Name) => ({
      value: values[name],
      onChange(value: Values[Name]) {
        const change: Partial<Values> = {}
        change[name] = value
        set(change)
      },
    }),
    /** Other devices may have changed the other fields meanwhile. */
    save: (tidied: Partial<Values>, message: string) =>
      task.run(async () => {
        const body = { ...tidied }
        for (const name in body) if (isChanged && !(name in edits)) delete body[name]
        const call = { method: 'PATCH', body, fallback: 'Failed to save' } as const
        onSaved(await shopfrontManageRequest<ShopSettings>('settings', settings.business_id, call))
        // What was typed while the answer was on its way stays.
        setEdits(now => (now === edits ? {} : now))
        showToast(message, { type: 'success', duration: 3000, topic: 'shop-settings' })
      }),
  }
}

interface SaveButtonProps {
  form: { isChanged: boolean; isBusy: boolean; fault: string }
  label: string
  /** For a button that keeps its words, and decides by itself when it can be pressed. */
  canSave?: boolean
  onSave: () => void
}

export function SaveButton({ form, label, canSave, onSave }: SaveButtonProps) {
  const words = canSave !== undefined || form.isChanged ? label : 'Saved ✓'
  const isDue = canSave ?? form.isChanged
  return (
    <div className="grid gap-2">
      <Message isFault>{form.fault}</Message>
      <Button
        type="submit"
        className="justify-self-end"
        variant={isDue ? 'primary' : 'quiet'}
        disabled={form.isBusy || !isDue}
        onClick={onSave}
      >
        {form.isBusy ? 'Saving…' : words}
      </Button>
    </div>
  )
}

export function SetupCard({
  title,
  about,
  children,
}: {
  title: string
  about?: ReactNode
  children: ReactNode
}) {
  return (
    <Card title={title}>
      {/* Enter presses the button that saves. */}
      <form noValidate className="grid grid-cols-1 gap-3" onSubmit={event => event.preventDefault()}>
        {about && <p className="-mt-2 text-sm text-muted [overflow-wrap:anywhere]">{about}</p>}
        {children}
      </form>
    </Card>
  )
}

export const STEPS = 'grid list-decimal gap-1.5 pl-5 text-sm [overflow-wrap:anywhere]'
