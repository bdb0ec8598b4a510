import { branchScopeId } from '../../auth/scope'
import { callServer, type ServerAnswer } from '../../foundation/api'
import { queueKey, type StreamUser } from '../stream/streamKeys'

/** Whose data are fetched. */
export interface Puller {
  user: StreamUser
  /** False once another person or branch has taken over: nothing more is stored then. */
  isCurrent: () => boolean
}

/** The server has this session in another branch than this device. */
export class OtherBranchError extends Error {}

/** Names the branch, since the rows of another one would move this one's position past its own changes. */
export async function askFor<Answer>(
  { user, isCurrent }: Puller,
  path: string,
  fields: Record<string, string | number>,
  timeoutInMs: number,
): Promise<ServerAnswer<Answer>> {
  const place = { business_id: user.business_id, branch_id: branchScopeId(user) }
  const query = Object.entries({ ...fields, ...place }).flatMap(([name, value]) =>
    value == null ? [] : [[name, String(value)]],
  )
  const answer = await callServer<Answer>(`/api/v1/sync/${path}?${new URLSearchParams(query)}`, {
    headers: { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache' },
    timeoutInMs,
  })
  if (!isCurrent()) throw new Error('Sync scope changed')
  if (answer.status === 412) throw new OtherBranchError(answer.message)
  return answer
}

const lastTurns = new Map<string, Promise<unknown>>()

/**
 * One piece of work after the other, in all windows and under the lock of the change stream: an older row must not end
 * up on top of a newer one. Plain http has no locks; then it holds within this window.
 */
export function inTurn<Result>({ user }: Puller, work: () => Promise<Result>): Promise<Result> {
  const name = queueKey(user)
  const alone = async () => (navigator.locks ? navigator.locks.request(name, work) : work())
  const done = (lastTurns.get(name) ?? Promise.resolve()).then(alone)
  lastTurns.set(
    name,
    done.catch(() => {}),
  )
  return done
}
