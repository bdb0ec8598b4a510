import { Refusal } from '../../../common/refusal'
import { getCurrentUserContext } from '../../auth/scope'
import { callServer, type ServerCall } from '../../foundation/api'

export const managePath = (path: string, businessId: number) =>
  `/api/v1/shopfront-manage/${path}${path.includes('?') ? '&' : '?'}business_id=${businessId}`

/** A call of the owner's shop screen, for the business that it was opened for. A failure throws its sentence. */
export async function shopfrontManageRequest<Answer>(
  path: string,
  businessId: number,
  call: ServerCall = {},
): Promise<Answer> {
  const signedInto = (await getCurrentUserContext())?.business_id
  if (!signedInto) throw new Refusal('Sign in to a business to edit its store.')
  if (String(signedInto) !== String(businessId)) {
    throw new Refusal('Your active business changed. Reopen Shopfront before editing this store.')
  }
  const answer = await callServer<Answer>(managePath(path, businessId), { fallback: '', ...call })
  if (!answer.ok) throw new Refusal(answer.message || `Could not save changes (${answer.status}).`)
  return answer.data
}
