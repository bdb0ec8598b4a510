/*
 * Registers this display as waiting and asks the server every two seconds whether a till has taken
 * it. The button only sets `isWaiting`; the effect runs the wait and aborts it on unmount. The
 * outcome is a token for the parent or a fault shown below the button.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { DISPLAY_PATH } from '../../../common/display/media'
import { callServer } from '../../foundation/api'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { wifi } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'

const ASK_EVERY_MS = 2_000

type Outcome = { token: string } | { fault: string }

/** Until a till has taken this display, or the signal ends the wait. */
async function waitForTill(signal: AbortSignal): Promise<Outcome> {
  const registered = await callServer<{ pairing_id?: string } | null>(`${DISPLAY_PATH}/register-waiting`, {
    body: { device_name: 'Display' },
    token: null,
    fallback: 'Failed to register',
    signal,
  })
  if (!registered.ok) return { fault: registered.message }
  const id = registered.data?.pairing_id
  if (!id) return { fault: 'No pairing ID' }
  while (!signal.aborted) {
    // The pause comes before the first question and does not listen to the signal, so an aborted
    // wait may linger for up to two seconds.
    await new Promise(resolve => setTimeout(resolve, ASK_EVERY_MS))
    const answer = await callServer<{ assigned?: boolean; token?: string } | null>(
      `${DISPLAY_PATH}/check-assignment?pairing_id=${encodeURIComponent(id)}`,
      { token: null, signal },
    )
    // Failures other than a 404 are passed over and asked again, so a short loss of network does
    // not end the wait.
    if (answer.ok && answer.data?.assigned && answer.data.token) return { token: answer.data.token }
    // The server forgets a display that was away for long.
    if (answer.status === 404) return waitForTill(signal)
  }
  return { fault: '' }
}

export function WaitToBeFoundButton({ onTokenReceived }: { onTokenReceived: (token: string) => void }) {
  const [isWaiting, setWaiting] = useState(false)
  const [fault, setFault] = useState('')
  // An effect event calls the latest `onTokenReceived` without being a dependency, so a parent
  // that renders again does not restart the wait.
  const end = useEffectEvent((outcome: Outcome) => {
    setWaiting(false)
    if ('token' in outcome) onTokenReceived(outcome.token)
    else setFault(outcome.fault)
  })

  useEffect(() => {
    if (!isWaiting) return
    setFault('')
    const wait = new AbortController()
    // The outcome of an aborted wait is dropped, among them the empty fault that ends the loop.
    void waitForTill(wait.signal).then(outcome => wait.signal.aborted || end(outcome))
    return () => wait.abort()
  }, [isWaiting])

  return (
    <>
      <Button variant="quiet" size="xl" block disabled={isWaiting} onClick={() => setWaiting(true)}>
        <Icon of={wifi} />
        {isWaiting ? 'Waiting for POS to connect…' : 'Wait to be found'}
      </Button>
      <Message isFault>{fault}</Message>
    </>
  )
}
