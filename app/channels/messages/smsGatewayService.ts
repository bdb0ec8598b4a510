import { GATEWAY_PATH } from '../../../common/messages/gateway'
import { Refusal } from '../../../common/refusal'
import { callServer, readSessionToken, type ServerCall } from '../../foundation/api'

export class SmsGatewayError extends Refusal {
  readonly code?: string

  constructor(status: number, answer: unknown) {
    const { detail } = Object(answer)
    const { message, code } = Object(detail)
    super((typeof detail === 'string' ? detail : message) || `SMS request failed (${status}).`)
    this.code = code
  }
}

export async function requireToken(otherwise = 'Sign in to manage the SMS gateway.'): Promise<string> {
  const token = await readSessionToken()
  if (!token) throw new Refusal(otherwise)
  return token
}

export async function smsGatewayRequest<Answer>(
  method: ServerCall['method'],
  path: string,
  body?: object,
): Promise<Answer> {
  const answer = await callServer<Answer>(GATEWAY_PATH + path, { method, body, token: await requireToken() })
  if (answer.ok) return answer.data
  throw answer.failure === 'refused'
    ? new SmsGatewayError(answer.status, answer.data)
    : new Refusal(answer.message)
}

/** For the routes that `useServer` follows. */
export const pathOfBranch = (route: string, branch: { business_id: number; branch_id: number }) =>
  `${GATEWAY_PATH}/${route}?business_id=${branch.business_id}&branch_id=${branch.branch_id}`

/**
 * Gives a function that queues messages. After a failure nobody knows whether they were queued, so the same body goes
 * with the same key until it has succeeded.
 */
export function createQueuer() {
  let last: { fingerprint: string; key: string } | null = null
  return async <Answer>(path: string, body: object): Promise<Answer> => {
    const fingerprint = JSON.stringify([path, body])
    if (last?.fingerprint !== fingerprint) last = { fingerprint, key: newRequestKey() }
    const answer = await smsGatewayRequest<Answer>('POST', path, { ...body, request_key: last.key })
    last = null
    return answer
  }
}

/** A till that comes by plain http has no `randomUUID`. */
const newRequestKey = () => crypto.randomUUID?.() ?? crypto.getRandomValues(new Uint32Array(4)).join('-')
