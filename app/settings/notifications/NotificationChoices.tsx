import { useEffect, useState } from 'react'
import { create } from 'zustand'
import {
  completePreferences,
  NOTIFICATION_PREFERENCE_CATALOG,
  type NotificationPreferences,
} from '../../../common/notifications/preferences'
import { askNotificationServer } from '../../agent/push/subscription'
import type { ServerCall } from '../../foundation/api'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Group } from '../Group'
import { useInstantSettings } from '../useInstantSettings'

const FAILURE = 'Failed to update preferences'

/** What the server said last. The dialog opens over the page, and both show it. */
const useStored = create(() => completePreferences())

async function ask(call: ServerCall): Promise<void> {
  const answer = await askNotificationServer<{ preferences?: NotificationPreferences }>('preferences', call)
  useStored.setState(completePreferences(answer.preferences))
}

const save = (body: Partial<NotificationPreferences>) => ask({ method: 'PUT', body, fallback: FAILURE })

/** Which events are pushed to the signed-in person. A change is sent at once, and springs back when that fails. */
export function NotificationChoices({
  as,
  loadingText = 'Loading...',
}: {
  as?: 'switch'
  loadingText?: string
}) {
  const [isLoading, setLoading] = useState(true)
  const { values, change } = useInstantSettings(useStored(), save, FAILURE)
  useEffect(() => {
    const show = () => setLoading(false)
    ask({}).then(show, show)
  }, [])

  if (isLoading) return <p className="text-muted">{loadingText}</p>
  return NOTIFICATION_PREFERENCE_CATALOG.map(({ id, title, options }) => (
    <Group key={id} title={title}>
      {options.map(({ key, label, desc }) => (
        <ToggleRow
          key={key}
          as={as}
          label={label}
          help={desc}
          checked={values[key]}
          onChange={isOn => change({ [key]: isOn })}
        />
      ))}
    </Group>
  ))
}
