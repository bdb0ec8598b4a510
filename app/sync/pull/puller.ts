import { branchScopeId } from '../../auth/scope'
import { callServer, type ServerAnswer } from '../../foundation/api'
import { inOneWindow } from '../../foundation/inOneWindow'
import { queueKey, type StreamUser } from '../stream/streamKeys'

/** Whose data are fetched. */
export interface Puller {
  user: StreamUser
  /** False once another person or branch has taken over: nothing more is stored then. */
  isCurrent: () => boolean
}

/** Nothing came from the server. What came before is stored. */
export class NotFetchedError extends Error {}

/** The server has this session in another branch than this device. */
export class OtherBranchError extends NotFetchedError {}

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

/** Under the lock of the change stream: an older row must not end up on top of a newer one. */
export const inTurn = <Result>({ user }: Puller, work: () => Promise<Result>): Promise<Result> =>
  inOneWindow(queueKey(user), work)
