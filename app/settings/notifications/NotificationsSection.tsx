/*
 * Draws the push part of the settings page: the switch for this device on top, the choice of
 * events below it. The switch is created once here and handed down, so the button, the trouble
 * notice and the test share one state. Three layouts compete, and the native shell is asked first,
 * then browser support, with the iPhone notice as the last resort. The event choices stay visible
 * in all three cases.
 */
import { isIosDevice, isPushSupported } from '../../agent/push/support'
import { shouldShowNativePushUI } from '../../foundation/shells/businessAlerts'
import { nativeDevice, supportsBusinessAlerts } from '../../foundation/shells/nativeDevice'
import { APP_SLOT } from '../../foundation/slot'
import { Button } from '../../ui/controls/Button'
import { NotificationChoices } from './NotificationChoices'
import { ABOUT_WEB_PUSH, EnableButton, Help, IosBlock, PushTrouble, TestButton } from './pushControls'
import { type PushSwitch, usePushSwitch } from './usePushSwitch'

const APP_NAME = APP_SLOT === 'test' ? 'Tavro Test' : 'Tavro'

export function NotificationsSection() {
  const push = usePushSwitch('settings-page-enable')
  return (
    <div className="grid grid-cols-1 gap-3.5">
      {shouldShowNativePushUI() ? (
        <ShellPush push={push} />
      ) : isPushSupported() ? (
        <WebPush push={push} />
      ) : (
        <IosBlock />
      )}
      <Help>Choose which events trigger push notifications</Help>
      <NotificationChoices as="switch" />
    </div>
  )
}

function EnableRow({ title, push }: { title: string; push: PushSwitch }) {
  return (
    <div className="flex items-center justify-between gap-3">
      <h3 className="font-semibold">{title}</h3>
      <EnableButton push={push} />
    </div>
  )
}

function WebPush({ push }: { push: PushSwitch }) {
  // The iPhone test has to come first, because an iPhone's user agent also contains "Mobile" and
  // would match the pattern. Without it an iPhone would show both the iPhone and the Android hint.
  const isOtherPhone = !isIosDevice() && /Android|webOS|Mobile/i.test(navigator.userAgent)
  return (
    <>
      <EnableRow title="Push notifications" push={push} />
      <Help>{ABOUT_WEB_PUSH}</Help>
      {isIosDevice() && (
        <Help>
          iPhone: Open Tavro from the Home Screen icon (Safari → Share → Add to Home Screen), tap Enable, then
          Allow. Needs iOS 16.4+.
        </Help>
      )}
      {isOtherPhone && (
        <Help>
          Android: Add to home screen and disable battery optimization for Chrome for instant delivery.
        </Help>
      )}
      <PushTrouble push={push} />
      <div>
        <TestButton push={push} />
      </div>
    </>
  )
}

/**
 * Both buttons below go through `push.run`, so their failures reach the same `fault` that
 * PushTrouble shows. The test button is left out while `isEnabled` is null or false, unlike in
 * WebPush, where it stays in view but disabled. With neither button drawn, `empty:hidden` removes
 * the row and its gap.
 */
function ShellPush({ push }: { push: PushSwitch }) {
  return (
    <>
      <EnableRow title="Push notifications (app)" push={push} />
      <Help>
        {supportsBusinessAlerts()
          ? `Receive sale and refund alerts from ${APP_NAME}. Android schedules background delivery.`
          : 'Allow notifications when Android prompts, then stay logged in.'}
      </Help>
      <PushTrouble push={push} />
      <div className="flex flex-wrap gap-2 empty:hidden">
        {supportsBusinessAlerts() && (
          <Button variant="quiet" onClick={() => push.run(() => nativeDevice.openNotificationSettings())}>
            Android notification settings
          </Button>
        )}
        {push.isEnabled && <TestButton push={push} />}
      </div>
    </>
  )
}
