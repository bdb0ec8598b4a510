/*
 * Checks whether a username, email and phone are still free, after a short pause in typing. Every
 * combination of values gets its own key, and an answer is handed out only while its key is the
 * current one.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import { checkStaffIdentityAvailability, type Identity } from '../../../data/staff/identity'

const PAUSE_MS = 350

interface Outcome {
  /** An answer counts only for the values that it was asked about. */
  asked: string
  available?: Identity<boolean>
  fault?: string
}

/** Asks the server whether these are free, once the typing pauses. */
export function useIdentityCheck(identity: Identity | null) {
  const [outcome, setOutcome] = useState<Outcome | null>(null)
  const [round, setRound] = useState(0)
  const [username = '', email = '', phone = ''] = [identity?.username, identity?.email, identity?.phone].map(
    text => text?.trim(),
  )
  // With all three blank there is nothing to ask, hence null. The round is part of the key so that
  // a retry with unchanged values still counts as a new question.
  const asked = username || email || phone ? JSON.stringify([username, email, phone, round]) : null

  useEffect(() => {
    if (!asked) return
    const abort = new AbortController()
    const timer = setTimeout(async () => {
      // Both endings become an object, so the await does not throw: a refusal keeps its own words,
      // and any other error gets a general text.
      const found = await checkStaffIdentityAvailability({ username, email, phone }, abort.signal).then(
        available => ({ available }),
        error => ({ fault: error instanceof Refusal ? error.message : 'Could not check staff details.' }),
      )
      if (!abort.signal.aborted) setOutcome({ asked, ...found })
    }, PAUSE_MS)
    // Runs before the next question and on unmounting. It stops a timer that has not fired and
    // aborts a request under way, whose result is then dropped.
    return () => {
      clearTimeout(timer)
      abort.abort()
    }
  }, [asked, username, email, phone])

  const current = outcome?.asked === asked ? outcome : null
  return {
    available: current?.available,
    fault: current?.fault,
    isChecking: asked !== null && !current,
    retry: () => setRound(round + 1),
  }
}
