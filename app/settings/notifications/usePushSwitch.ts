/*
 * Tracks whether push is on for this device and offers one way to turn it on, by either route. In
 * the shell the state follows status messages; in the browser it is worked out again whenever the
 * accepted endpoint changes. Enabling shares its task with other work given to `run`, so `isBusy`
 * and `fault` cover both.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { acceptedEndpoint } from '../../agent/push/pushStatus'
import { ensurePushSync, isPushEnabled } from '../../agent/push/subscription'
import { formatPushEnableError } from '../../agent/push/support'
import {
  enableNativePush,
  listenNativePushStatus,
  queryNativePushStatus,
  shouldShowNativePushUI,
  waitForNativePushStatus,
} from '../../foundation/shells/businessAlerts'
import { useTask } from '../../ui/form/useTask'

/** Push on this device, by the browser or by the Android shell. `isEnabled` is null until it is known. */
export function usePushSwitch(reason: `${string}-enable`) {
  const [isEnabled, setEnabled] = useState<boolean | null>(null)
  const { isBusy, fault, setFault, run } = useTask()
  const endpoint = acceptedEndpoint.use()

  useEffect(() => {
    if (shouldShowNativePushUI()) {
      const stop = listenNativePushStatus(({ enabled, error }) => {
        setEnabled(Boolean(enabled))
        // A report of "off" without an error leaves an earlier fault standing; success clears it.
        if (error || enabled) setFault(String(error ?? ''))
      })
      // Asked after the listener is in place, so that the answer cannot be missed.
      queryNativePushStatus()
      return stop
    }
    // The check may finish after the endpoint has changed or the component has gone. Its late
    // answer is then dropped instead of overwriting the newer state.
    let isCurrent = true
    if (endpoint) void isPushEnabled().then(isOn => isCurrent && setEnabled(isOn))
    else setEnabled(false)
    return () => {
      isCurrent = false
    }
  }, [endpoint, setFault])

  async function switchOn() {
    if (shouldShowNativePushUI()) {
      // Waiting starts before the request, so a quick reply is not lost.
      const status = waitForNativePushStatus()
      enableNativePush()
      const { enabled, error } = await status
      if (!enabled) throw new Refusal(error ?? '')
    } else {
      const result = await ensurePushSync(reason)
      // Throwing makes the task fail, which also skips `setEnabled(true)` below.
      if (!result.ok) throw new Refusal(formatPushEnableError(result))
    }
    setEnabled(true)
  }

  return { isEnabled, isBusy, fault, run, enable: () => run(switchOn, 'Could not enable notifications') }
}

export type PushSwitch = ReturnType<typeof usePushSwitch>
