import { Refusal } from '../../../common/refusal'
import { resolveShopSlug } from './shopAddress'

/** A page is one shop's for as long as it lives. */
export const SLUG = resolveShopSlug(location.pathname, import.meta.env.BASE_URL)

/** With a body it is a POST. Fails with a sentence for the shopper. */
export async function shopRequest<Answer>(path: string, body?: object, init?: RequestInit): Promise<Answer> {
  const post = body && {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  }
  const unreachable = (): never => {
    throw new Refusal('The store could not be reached. Check your connection and try again.')
  }
  const response = await fetch(`/api/v1/shopfront/${SLUG}${path}`, { ...post, ...init }).catch(unreachable)
  if (response.ok) return response.json().catch(unreachable)
  const detail = (await response.json().catch(() => null))?.detail
  throw new Refusal(typeof detail === 'string' && detail ? detail : `HTTP ${response.status}`)
}
