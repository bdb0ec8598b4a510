/*
 * Leads a person through turning push on and then choosing events, in one dialog after the other.
 * The push state decides what is drawn: nothing while it is unknown, the invitation while it is
 * off, the event choices once it has been turned on. The two ways out differ: `onDismiss` leaves
 * the invitation unanswered, while `onDone` ends it after success or where it was not needed.
 */
import { useEffect, useState } from 'react'
import { describeIosPushBlock, getPermission, isPushSupported } from '../../agent/push/support'
import { shouldShowNativePushUI } from '../../foundation/shells/businessAlerts'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { NotificationChoices } from './NotificationChoices'
import { usePushSwitch } from './usePushSwitch'

const INVITATION =
  'Get alerts for new sales, edited bills and refunds even when Tavro is closed in the background.'
const BLOCKED =
  'Unblock notifications in your browser / phone settings so Tavro can alert you about new sales and refunds — even when the app is closed.'

/** Invites to turn push on and then to pick the events. Where it is on already, it shows nothing. */
export function PushInvitation({ onDismiss, onDone }: { onDismiss: () => void; onDone: () => void }) {
  const push = usePushSwitch('banner-enable')
  // Tells push that was on from the start from push turned on here. Both give `isEnabled` true,
  // but only the second should lead to the event choices.
  const [wasPressed, setPressed] = useState(false)
  const isNeedless = push.isEnabled && !wasPressed
  // The parent is told in an effect, because `onDone` changes the parent's state and that must not
  // happen during rendering.
  useEffect(() => {
    if (isNeedless) onDone()
  }, [isNeedless, onDone])
  // Null means the state is not known yet. Drawing the invitation now would make it flash up on a
  // device that already has push.
  if (push.isEnabled === null || isNeedless) return null

  if (push.isEnabled) {
    return (
      <Dialog
        title="Notifications enabled"
        onClose={onDone}
        footer={
          <Button autoFocus onClick={onDone}>
            Done
          </Button>
        }
      >
        <p className="text-muted text-sm">
          Tick what you want to get pushed to this device. You can change this anytime under Settings →
          Notifications.
        </p>
        <NotificationChoices loadingText="Loading…" />
      </Dialog>
    )
  }

  function enable() {
    // Set before the attempt starts. If it came after, push could turn on while `wasPressed` is
    // still false, and the dialog would close itself as needless.
    setPressed(true)
    void push.enable()
  }
  // At most one of these two is set: `isBlocked` requires browser support, and browser support
  // makes `iosBlock` null. Either one takes away the Enable button, as a press could not help.
  const iosBlock = isPushSupported() || shouldShowNativePushUI() ? null : describeIosPushBlock()
  const isBlocked = isPushSupported() && getPermission() === 'denied'
  return (
    <Dialog
      size="sm"
      title={
        isBlocked ? 'Notifications are blocked' : iosBlock ? 'iPhone setup required' : 'Turn on notifications'
      }
      closeName="Dismiss"
      focusesClose
      onClose={onDismiss}
      footer={
        !isBlocked &&
        !iosBlock && (
          <Button busy={push.isBusy} onClick={enable}>
            {push.isBusy ? 'Enabling…' : 'Enable'}
          </Button>
        )
      }
    >
      <p>{isBlocked ? BLOCKED : (iosBlock ?? INVITATION)}</p>
      <Message isFault>{push.fault}</Message>
    </Dialog>
  )
}
