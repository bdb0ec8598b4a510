/*
 * Shows the event choices in their default form and sends the reader to General, as there is no
 * push switch here.
 */
import { NotificationChoices } from './NotificationChoices'

export function NotificationsTabPanel() {
  return (
    <section className="mx-auto grid max-w-180 grid-cols-1 gap-3.5">
      <div>
        <h3 className="font-semibold">Push notification types</h3>
        <p className="text-muted text-sm">
          Choose which events trigger push notifications. Enable push in General first.
        </p>
      </div>
      <NotificationChoices />
    </section>
  )
}
