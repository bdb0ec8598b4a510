/*
 * Supplies the texts, buttons and notices that the settings page and the settings dialog share for
 * push. The controls keep no state: they read the switch passed to them and act through it. A
 * caller must therefore give the same switch to all controls of one screen, or a failed press
 * would not show in its notice.
 */
import type { ReactNode } from 'react'
import { sendTestPush } from '../../agent/push/subscription'
import { describeIosPushBlock, getPermission, isIosDevice, isPushSupported } from '../../agent/push/support'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import type { PushSwitch } from './usePushSwitch'

export const ABOUT_WEB_PUSH =
  'Receive notifications even when the app is in the background (e.g. new orders).'

export const Help = ({ children }: { children: ReactNode }) => (
  <p className="text-muted text-sm">{children}</p>
)

const Warning = ({ children }: { children: ReactNode }) => (
  <p className="rounded-control bg-warn-soft px-3 py-2.5 text-sm text-warn">{children}</p>
)

export const IosBlock = () => <Warning>{describeIosPushBlock()}</Warning>

/**
 * A state of null counts as off, so the button can be pressed before the state is known. Once push
 * is on, a running test makes the switch busy too, but the label stays "Enabled". `onEnabled` runs
 * only when `enable()` resolves to something truthy.
 */
export function EnableButton({ push, onEnabled }: { push: PushSwitch; onEnabled?: () => void }) {
  const { isEnabled, isBusy } = push
  return (
    <Button
      disabled={Boolean(isEnabled)}
      busy={isBusy && !isEnabled}
      onClick={async () => (await push.enable()) && onEnabled?.()}
    >
      {isEnabled ? 'Enabled' : isBusy ? 'Enabling...' : 'Enable'}
    </Button>
  )
}

/**
 * Locked while any task of this switch runs, and until push is known to be on.
 */
export function TestButton({ push }: { push: PushSwitch }) {
  return (
    <Button variant="quiet" disabled={push.isBusy || !push.isEnabled} onClick={() => push.run(sendTestPush)}>
      Test push
    </Button>
  )
}

/** Why nothing arrives. A refused press on "Enable" says the same as the browser's block, so only one is shown. */
export function PushTrouble({ push }: { push: PushSwitch }) {
  if (push.fault) return <Message isFault>{push.fault}</Message>
  // The permission is read at render time, so a change made in the browser's settings appears with
  // the next render.
  if (!isPushSupported() || getPermission() !== 'denied') return null
  return (
    <Warning>
      {isIosDevice()
        ? 'Notifications blocked. On iPhone: Settings → Tavro → Notifications → Allow Notifications.'
        : 'Notifications blocked. Enable them in your browser settings.'}
    </Warning>
  )
}
