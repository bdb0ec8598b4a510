import { Refusal } from '../../../common/refusal'
import { callServer, type ServerCall } from '../../foundation/api'

export class GiftVoucherOfflineError extends Refusal {
  override name = 'GiftVoucherOfflineError'

  constructor(message = 'Gift vouchers need an internet connection') {
    super(message)
  }
}

/** The server's "no", in its own words. */
class VoucherRequestError extends Refusal {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** 0 for a failure that is no answer of the server. */
export const statusOf = (error: unknown) => (error instanceof VoucherRequestError ? error.status : 0)

/** The server cannot be used just now: only then does the copy on this device answer for it. */
export const isVoucherFallbackError = (error: unknown) =>
  error instanceof GiftVoucherOfflineError || statusOf(error) >= 500

/** Asks a route under `/gift-vouchers`. Every failure is a `Refusal` with a sentence for staff. */
export async function gvRequest<Answer>(path: string, call: ServerCall = {}): Promise<Answer> {
  if (navigator.onLine === false) throw new GiftVoucherOfflineError()
  const answer = await callServer<Answer>(`/api/v1/gift-vouchers${path}`, { ...call, fallback: '' })
  if (answer.ok) return answer.data
  const { failure, message, status } = answer
  if (failure === 'session') throw new Refusal(message || 'Please sign in again')
  if (failure === 'refused') throw new VoucherRequestError(message || `Request failed (${status})`, status)
  throw new GiftVoucherOfflineError('Could not reach the server. Check your connection.')
}

/** With its "?". What is not set is left out. */
export function buildVoucherQuery(fields: object): string {
  const given = Object.entries(fields).filter(([, value]) => value != null && value !== '')
  return given.length > 0 ? `?${new URLSearchParams(given)}` : ''
}
