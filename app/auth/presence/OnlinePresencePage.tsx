/*
 * Draws the page of live logins, known devices and session history for the present branch, and
 * lets a login be revoked or a device unblocked. What it shows comes from the shared presence
 * store: each load writes its answer there and the page redraws from it, so no result is passed
 * along by hand. Device rows and user counts are worked out anew at each draw. A change of access
 * asks first, then calls the server, then loads again so that the lists show the outcome.
 */
import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { getOrCreatePosDeviceId } from '../../foundation/device'
import { emitAppEvent, onAppEvent } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Icon } from '../../ui/controls/Icon'
import { refresh } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { revokeOnlineSession, unblockOnlineDevice } from '../deviceAccess'
import { usePermissions } from '../permissions'
import type { SessionUser } from '../types'
import { DeviceList } from './DeviceList'
import { OnlineNow } from './OnlineNow'
import { loadPresenceHistory, onlinePresenceStore } from './onlinePresence'
import { SessionHistory } from './SessionHistory'
import { countOtherOnlineUsers, listDevices, type PresenceDevice } from './sessions'

/**
 * This load runs beside the store's own 15 second poll, which asks for the live sessions alone;
 * history and blocks come with this one.
 */
const LOAD_EVERY_MS = 20_000

/** Who is online at the present branch, on which devices, and who may not come back. */
export function OnlinePresencePage({ user }: { user: SessionUser }) {
  const { isConnected, live, history, blocks } = useStore(onlinePresenceStore)
  const { isOwnerOrAdmin } = usePermissions()
  const { isLoading, load } = usePresenceLoads(user)
  const { fault, run } = useTask()
  const [busyDevice, setBusyDevice] = useState<PresenceDevice | null>(null)
  const ownDeviceId = getOrCreatePosDeviceId()

  // The blocks are merged in so that a device whose sessions have left the history still has a row
  // from which it can be unblocked.
  const devices = listDevices(history, blocks)
  // People are counted, not rows: with live rows of users 1, 2 and 2, user 1 sees one other.
  const others = countOtherOnlineUsers(live, user.id)
  // No id is given here, so nobody is left out: two duplicate rows of user 2 count as one account.
  const duplicates = countOtherOnlineUsers(live.filter(({ duplicate }) => duplicate))

  // The question, the call and the fault text all read `revoked` from the same row object, so a
  // reload while the dialog is open cannot turn a confirmed revoke into an unblock.
  async function changeAccess(device: PresenceDevice) {
    // Both must match: the same person on another device, or another person on this one, is not
    // the login in use here.
    const isOwn = device.user_id === user.id && device.client_device_id === ownDeviceId
    const question = device.revoked ? unblockQuestion(device) : revokeQuestion(device, isOwn)
    // While a change is running, a click ends here before a question is shown. The mark is set
    // only after a yes, so a declined question leaves nothing to clear.
    if (busyDevice || !(await confirmDialog(question))) return
    setBusyDevice(device)
    await run(
      async () => {
        if (device.revoked) await unblockOnlineDevice(device)
        else await revokeOnlineSession(device)
        // The server has ended this session: nothing more can be asked with it.
        if (isOwn && !device.revoked) emitAppEvent('tavro-session-revoked')
        else await loadPresenceHistory()
      },
      device.revoked ? 'Could not unblock this device' : 'Could not revoke this login',
    )
    // As long as this is set `changeAccess` turns down further clicks, so it has to be cleared
    // after a failure as well.
    setBusyDevice(null)
  }

  // Offline the store empties `live`, and its length would read as a real 0, hence the dash. The
  // device count stays, as it comes from the remembered history and blocks. Owners and admins may
  // change any row; others may only revoke their own logins, not unblock them.
  return (
    <div className="grid gap-4">
      <header className="flex items-center gap-4">
        <div className="min-w-0 flex-1">
          <h2 className="text-lg font-semibold">Online activity</h2>
          <p className="text-muted">Current branch · live logins, devices and session history</p>
        </div>
        <Button variant="quiet" aria-label="Refresh online activity" disabled={isLoading} onClick={load}>
          <Icon of={refresh} size={16} />
          <span className="max-sm:sr-only">{isLoading ? 'Refreshing…' : 'Refresh'}</span>
        </Button>
      </header>
      <Message isFault>{fault}</Message>

      <section className="grid grid-cols-3 gap-3" aria-label="Online activity summary">
        <Figure title="Online now" value={isConnected ? live.length : '–'}>
          {isConnected
            ? `${others} ${others === 1 ? 'other' : 'others'} on this branch`
            : 'Not known offline'}
        </Figure>
        <Figure title="Signed-in devices" value={devices.length}>
          Known devices
        </Figure>
        <Figure title="Duplicate accounts" value={isConnected ? duplicates : '–'}>
          {isConnected ? 'Same account on multiple devices' : 'Not known offline'}
        </Figure>
      </section>

      <div className="grid items-start gap-4 wide:grid-cols-2">
        <div className="grid min-w-0 gap-4">
          <OnlineNow live={live} isConnected={isConnected} />
          <DeviceList
            devices={devices}
            isConnected={isConnected}
            ownDeviceId={ownDeviceId}
            mayChange={device => isOwnerOrAdmin || (device.user_id === user.id && !device.revoked)}
            busyDevice={busyDevice}
            onChange={changeAccess}
          />
        </div>
        <SessionHistory history={history} isConnected={isConnected} />
      </div>
      <p className="text-sm text-muted">
        A duplicate means the same account is signed in on another device. Revoking a device signs it out and
        blocks it from signing in again until you unblock it.
      </p>
    </div>
  )
}

function Figure({ title, value, children }: { title: string; value: ReactNode; children: ReactNode }) {
  return (
    <Card className="min-w-0">
      <h3 className="text-sm text-muted">{title}</h3>
      <p className="text-2xl font-semibold tabular-nums">{value}</p>
      <p className="text-xs text-muted">{children}</p>
    </Card>
  )
}

/** Keeps the page fresh while it is in sight. */
function usePresenceLoads({ business_id, branch_id }: SessionUser) {
  // Set for loads by the button alone; the timed ones leave it untouched, so Refresh is not
  // disabled every 20 seconds.
  const [isLoading, setLoading] = useState(false)
  const load = useCallback(async () => {
    setLoading(true)
    await loadPresenceHistory()
    setLoading(false)
  }, [])

  // `look` uses neither id, as the load reads the present user itself. They are listed so that a
  // change of business or branch loads at once and starts the interval anew.
  useEffect(() => {
    const look = () => {
      // A hidden page skips its turn while the timer keeps going; `visibilitychange` then loads as
      // soon as the page is seen again.
      if (document.visibilityState === 'visible') void loadPresenceHistory()
    }
    look()
    const timer = setInterval(look, LOAD_EVERY_MS)
    document.addEventListener('visibilitychange', look)
    const stopListening = onAppEvent('tavro-own-session', look)
    // Without this each change of branch would leave one more timer and two more listeners behind.
    return () => {
      clearInterval(timer)
      stopListening()
      document.removeEventListener('visibilitychange', look)
    }
  }, [business_id, branch_id])

  return { isLoading, load }
}

function revokeQuestion({ user_name, device, disconnected_at }: PresenceDevice, isOwn: boolean) {
  const question = { title: `Revoke ${user_name} on ${device}?`, confirm: 'Revoke', danger: true }
  // Comes before the offline case and replaces only the title, keeping the confirm label and the
  // danger mark. The warning matters because this device cannot lift its own block.
  if (isOwn) {
    return {
      ...question,
      title: 'Revoke this device?',
      text: 'This is the device you are using. Revoke it and sign out here? You can sign in on it again only after it has been unblocked from another device.',
    }
  }
  if (!disconnected_at) return { ...question, text: 'That device is signed out and stays blocked.' }
  return {
    ...question,
    text: `${user_name} on ${device} is offline. The logout is queued and runs when they come back. This device stays blocked.`,
  }
}

const unblockQuestion = ({ user_name, device }: PresenceDevice) => ({
  title: `Unblock ${user_name} on ${device}?`,
  text: 'They can sign in on that device again.',
  confirm: 'Unblock',
})
