import { Refusal } from '../../../common/refusal'
import { callServer, readSessionToken, type ServerAnswer, type ServerCall } from '../../foundation/api'

/** The longest that a timer can wait. Who gave up on a deletion or an import would not learn how it ended. */
const NO_LIMIT_MS = 2 ** 31 - 1

/** `callServer` without a time limit, unless one is given. Throws when nobody is signed in. */
export async function askPatiently<Data>(
  path: string,
  call: ServerCall = {},
  signedOut = 'Not authenticated',
): Promise<ServerAnswer<Data>> {
  const token = await readSessionToken()
  if (!token) throw new Refusal(signedOut)
  return callServer<Data>(path, { timeoutInMs: NO_LIMIT_MS, fallback: '', token, ...call })
}

/** The answer's data. A failure throws with the server's sentence, or with `unsaid` where it sent none. */
export function dataOf<Data>(answer: ServerAnswer<Data>, unsaid = `HTTP ${answer.status}`): Data {
  if (answer.ok) return answer.data
  throw new Refusal(answer.message || unsaid)
}

export const messageOf = (error: unknown, fallback: string) =>
  (error instanceof Error && error.message) || fallback
