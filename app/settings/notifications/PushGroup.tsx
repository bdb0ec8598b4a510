/*
 * Builds the push group of the settings dialog from the shared push controls. One switch serves
 * whichever of three layouts applies: the native shell, a device without web push, or the browser.
 * In the browser layout on Android, a successful enabling also opens the battery instructions,
 * which can be reopened from a link.
 */
import { useState } from 'react'
import { isAndroidDevice, isIosDevice, isPushSupported } from '../../agent/push/support'
import { shouldShowNativePushUI } from '../../foundation/shells/businessAlerts'
import { Button } from '../../ui/controls/Button'
import { Dialog } from '../../ui/layers/Dialog'
import { Group } from '../Group'
import { ABOUT_WEB_PUSH, EnableButton, Help, IosBlock, PushTrouble, TestButton } from './pushControls'
import { usePushSwitch } from './usePushSwitch'

/**
 * The leading space matters: this is joined straight onto ABOUT_WEB_PUSH, which ends in a full
 * stop.
 */
const ON_IPHONES = ' Open Tavro from the Home Screen icon, tap Enable, then Allow. iOS 16.4+ required.'

/** This device's switch, on the dialog's general tab. */
export function PushGroup() {
  // Both hooks stand above the early returns, since React needs the same hooks in the same order
  // on each render.
  const push = usePushSwitch('settings-modal-enable')
  const [isHelpOpen, setHelpOpen] = useState(false)

  if (shouldShowNativePushUI()) {
    return (
      <Group
        title="Push notifications (Tavro app)"
        about="Native Android notifications. Allow when prompted, then pick event types in the Notifications tab."
      >
        <PushTrouble push={push} />
        <div>
          <EnableButton push={push} />
        </div>
      </Group>
    )
  }
  // Reached only outside the native shell, so a shell whose web view lacks web push still gets its
  // own switch above.
  if (!isPushSupported()) {
    return (
      <Group title="Push notifications">
        <IosBlock />
      </Group>
    )
  }
  // `onEnabled` passes the result of the Android check as the new open state: on Android the help
  // opens after enabling, elsewhere it stays shut.
  return (
    <Group title="Push notifications" about={ABOUT_WEB_PUSH + (isIosDevice() ? ON_IPHONES : '')}>
      <PushTrouble push={push} />
      <div className="flex flex-wrap gap-2">
        <EnableButton push={push} onEnabled={() => setHelpOpen(isAndroidDevice())} />
        <TestButton push={push} />
      </div>
      {isAndroidDevice() && (
        <button
          type="button"
          className="min-h-11 text-left text-accent-ink text-sm underline"
          onClick={() => setHelpOpen(true)}
        >
          Notifications only when app opens? Fix here →
        </button>
      )}
      {isHelpOpen && <BatteryHelp onClose={() => setHelpOpen(false)} />}
    </Group>
  )
}

/**
 * Closing unmounts this dialog, because PushGroup renders it just while `isHelpOpen` is true. The
 * footer button and the dialog's own closing share one callback.
 */
function BatteryHelp({ onClose }: { onClose: () => void }) {
  return (
    <Dialog
      title="Get notifications when app is closed"
      size="sm"
      onClose={onClose}
      footer={<Button onClick={onClose}>Got it</Button>}
    >
      <p>Android blocks push when the app is closed. Do these steps:</p>
      <ol className="grid list-decimal gap-1 pl-5 [&_b]:font-semibold">
        <li>
          Open <b>Settings</b> → <b>Apps</b>
        </li>
        <li>
          Find <b>Chrome</b> (or <b>Tavro</b>)
        </li>
        <li>
          Tap <b>Battery</b>
        </li>
        <li>
          Select <b>Don't optimize</b>
        </li>
      </ol>
      <Help>Samsung: Battery → Background limits → Never sleeping apps → Add Chrome</Help>
    </Dialog>
  )
}
