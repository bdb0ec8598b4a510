/*
 * Asks the server for its version when the section appears and draws the answer. One state holds
 * either the word "asking", the word "silent" or the answer itself, so the three can't be shown
 * together. "Try again" raises the attempt number, which reruns the effect and sends a new
 * request.
 */
import { useEffect, useState } from 'react'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { callServer } from '../../foundation/api'
import { Button } from '../../ui/controls/Button'
import { Facts } from '../../ui/lists/Facts'

interface Release {
  sequence: number
  version: string | null
  deployedAt: string | null
  sourceHash: string | null
}
/**
 * The running server is described by the same fields as a past release, save the sequence, which
 * only entries of the history carry.
 */
interface BackendVersion extends Omit<Release, 'sequence'> {
  environment: string
  startedAt: string | null
  history: Release[]
}

const PATIENCE_MS = 8_000
/**
 * Takes null and an empty string alike, so the formatter is given only a time that has some text.
 */
const shownTime = (time: string | null) => (time ? formatApiDateTime(time) : 'Not recorded')

/** Which server answers, since when, and what ran before it. */
export function BackendVersionSection() {
  const [attempt, setAttempt] = useState(0)
  const [backend, setBackend] = useState<BackendVersion | 'asking' | 'silent'>('asking')

  useEffect(() => {
    // Each attempt has its own controller. The cleanup aborts it when the section goes or a new
    // attempt starts, and the check after the answer keeps a late reply from overwriting the newer
    // state.
    const end = new AbortController()
    setBackend('asking')
    const options = { token: null, timeoutInMs: PATIENCE_MS, signal: end.signal }
    void callServer<Partial<BackendVersion>>('/api/v1/version', options).then(answer => {
      if (end.signal.aborted) return
      // Only what the details can't be drawn without is required: a non-empty environment and a
      // history that is an array. A missing version, time or hash is let through, because each has
      // a text to stand in for it or is simply left blank.
      const isWhole = answer.ok && answer.data?.environment && Array.isArray(answer.data.history)
      setBackend(isWhole ? (answer.data as BackendVersion) : 'silent') // checked in the line above
    })
    return () => end.abort()
  }, [attempt])

  return (
    <section className="grid gap-2 border-t border-line pt-4">
      <h3 className="font-semibold">Backend</h3>
      <div role="status" className="text-muted">
        {backend === 'asking' && 'Checking running backend…'}
        {backend === 'silent' && 'Backend details unavailable. Connect to the test API and try again.'}
      </div>
      {backend === 'silent' && (
        <Button variant="quiet" className="justify-self-start" onClick={() => setAttempt(attempt + 1)}>
          Try again
        </Button>
      )}
      {typeof backend === 'object' && <Details {...backend} />}
    </section>
  )
}

/**
 * Empty strings get the same replacement texts as null, hence `||` and not `??`. The sequence is
 * the key of a list item, so it must be unique within the history. With no history the whole
 * fold-out is left out.
 */
function Details({ version, environment, deployedAt, startedAt, sourceHash, history }: BackendVersion) {
  return (
    <>
      <Facts
        facts={[
          ['Running version:', version || 'Untracked'],
          ['Environment:', environment],
          ['Deployed / activated:', shownTime(deployedAt)],
          ['Process started:', shownTime(startedAt)],
          ['Source SHA-256:', <code key="hash">{sourceHash || 'Not recorded'}</code>],
        ]}
      />
      <p className="text-xs text-muted">
        Backend versions are tracked separately from the app. Activation is when changed code is launched in
        the test runtime.
      </p>
      {history.length > 0 && (
        <details>
          <summary>Recent backend releases ({history.length})</summary>
          <ol className="mt-2 grid gap-2 text-sm">
            {history.map(release => (
              <li key={release.sequence}>
                {release.sequence}. {release.version || 'Untracked'} · {shownTime(release.deployedAt)}
                <code className="block break-words text-xs text-muted">{release.sourceHash}</code>
              </li>
            ))}
          </ol>
        </details>
      )}
    </>
  )
}
