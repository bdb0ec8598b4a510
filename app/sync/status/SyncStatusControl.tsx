/*
 * Shows the state of the sync as a chip and opens one of two panels from it. A tap opens the
 * outbox, while a hold leads through a question to the integrity check. Both panels share one
 * `panel` state, so opening one closes the other, and both can start the check through the same
 * `runCheck`.
 */
import './status.css'
import { useEffect, useState } from 'react'
import type { SessionUser } from '../../auth/types'
import { onAppEvent } from '../../foundation/events'
import { useLongPress } from '../../ui/controls/useLongPress'
import { IntegrityPanel } from './IntegrityPanel'
import { OnlineCount } from './OnlineCount'
import { StatusChip } from './StatusChip'
import { SyncPanel } from './SyncPanel'
import { checkIntegrity, confirmIntegrityCheck } from './syncActions'
import { useSyncStatus } from './useSyncStatus'

/** Stands in the header of every page: the state of the sync, and behind it what a person can do about it. */
export function SyncStatusControl({ user }: { user: SessionUser }) {
  const status = useSyncStatus(user)
  const [panel, setPanel] = useState<'outbox' | 'integrity' | null>(null)
  const close = () => setPanel(null)
  // Other code can open the outbox by this event; the listening ends when the control goes.
  useEffect(() => onAppEvent('openOutboxRequested', () => setPanel('outbox')), [])

  function runCheck() {
    setPanel('integrity')
    void checkIntegrity()
  }
  const press = useLongPress({
    holdMs: 650,
    onTap: () => setPanel('outbox'),
    onHold: async () => {
      // A check that runs already is just shown, without a question or a second run.
      if (status.isChecking) setPanel('integrity')
      else if (await confirmIntegrityCheck(status)) runCheck()
    },
  })

  return (
    <>
      <OnlineCount user={user} />
      <StatusChip status={status} {...press} />
      {panel === 'outbox' && (
        <SyncPanel user={user} status={status} onCheckIntegrity={runCheck} onClose={close} />
      )}
      {panel === 'integrity' && <IntegrityPanel onRun={runCheck} onClose={close} />}
    </>
  )
}
