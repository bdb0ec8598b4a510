import { useEffect, useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { callServer, readSessionToken } from '../../foundation/api'

export const isWellFormed = (secret: string) => /^[\w-]{43}$/.test(secret)

/** Null: the person has to sign in. */
async function mcpRequest<Answer>(path: string, body?: unknown): Promise<Answer | null> {
  const token = await readSessionToken()
  if (!token) return null
  const answer = await callServer<Answer>(path, {
    body,
    token,
    // A photo on a slow line.
    timeoutInMs: body instanceof Blob ? 300_000 : undefined,
    fallback: 'Could not open this connection request.',
  })
  if (answer.ok) return answer.data
  if (answer.status === 401) return null
  throw new Refusal(answer.message)
}

export type Visit<Shown> = ReturnType<typeof useVisit<Shown>>

/** What the page is about, asked again after each sign-in. Without a path the address was not one of ours. */
export function useVisit<Shown>(path: string | null, invalid: string) {
  /** `record` is undefined until it is known, and null while nobody is signed in. */
  const [{ record, error }, setKnown] = useState<{ record?: Shown | null; error?: string }>({})
  const isUnknown = record === undefined && !error
  useEffect(() => {
    if (!isUnknown) return
    if (!path) return setKnown({ error: invalid })
    mcpRequest<Shown>(path).then(
      record => setKnown({ record }),
      error => setKnown({ error: error.message }),
    )
  }, [isUnknown, path, invalid])

  return {
    record,
    error,
    beginAgain: () => setKnown({}),
    async post<Answer>(path: string, body: unknown): Promise<Answer | null> {
      const answer = await mcpRequest<Answer>(path, body)
      if (!answer) setKnown({ record: null })
      return answer
    },
  }
}
