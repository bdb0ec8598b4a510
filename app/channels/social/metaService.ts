import { useEffect, useEffectEvent } from 'react'
import { Refusal } from '../../../common/refusal'
import type { OrderMove, OrderStatus } from '../../../common/shop/orders'
import {
  type CatalogOutcome,
  META_PATH,
  type MetaCatalogSyncResult,
  type MetaOAuthAssets,
  type MetaPublishResult,
  type MetaStatus,
  type PostTarget,
} from '../../../common/social/answers'
import { callServer, type ServerCall } from '../../foundation/api'
import { openSite } from '../../foundation/openSite'
import { useServer } from '../../foundation/reading/useServer'

type Query = Record<string, string | number | boolean | null | undefined>

/** The server waits for the outside service, often several times in a row. Giving up early would invite a second post. */
const ANSWER_WITHIN_MS = 180_000

export function metaPath(route: string, query: Query): string {
  const given = Object.entries(query).filter(([, value]) => value != null)
  return `${META_PATH}/${route}?${new URLSearchParams(given.map(([name, value]) => [name, String(value)]))}`
}

/** A refusal without words has an empty message, so that the screen can say its own. */
export async function askServer<Answer>(path: string, call: ServerCall = {}): Promise<Answer> {
  const answer = await callServer<Answer>(path, { fallback: '', timeoutInMs: ANSWER_WITHIN_MS, ...call })
  if (answer.ok) return answer.data
  throw new Refusal(answer.message)
}

const changes = new EventTarget()

/** Also after a failure: the server may have done a part of it. */
const change = <Answer>(path: string, call: ServerCall) =>
  askServer<Answer>(path, call).finally(() => changes.dispatchEvent(new Event('change')))

/** What a route answers, asked again after each change that this window makes to the link, its catalog or its orders. */
export function useMeta<Answer>(path: string | null, fallback?: string) {
  const reading = useServer<Answer>(path, { fallback })
  const reload = useEffectEvent(reading.reload)
  useEffect(() => {
    const askAgain = () => reload()
    changes.addEventListener('change', askAgain)
    return () => changes.removeEventListener('change', askAgain)
  }, [])
  return reading
}

/** Without an id: of the business that the session works in. */
export const useMetaStatus = (business_id?: number | null) =>
  useMeta<MetaStatus>(metaPath('status', { business_id }), 'Could not load Meta status')

export async function startMetaOAuth(business_id: number): Promise<string> {
  const path = metaPath('oauth/start', { business_id, full: true })
  const { authorize_url } = await askServer<{ authorize_url?: string }>(path)
  if (!authorize_url) throw new Refusal('No authorize URL')
  return authorize_url
}

export async function connectInNewTab(businessId: number): Promise<void> {
  if (!openSite(await startMetaOAuth(businessId)))
    throw new Refusal('The browser did not open the sign-in. Allow pop-ups for this page, then press again.')
}

export const fetchMetaOAuthAssets = (assets: string, business_id: number) =>
  askServer<MetaOAuthAssets>(metaPath('oauth/assets', { assets, business_id }))

export interface AssetIds {
  page_id: string
  catalog_id: string | null
  waba_id: string | null
}

export const selectMetaAssets = (assets: string, business_id: number, chosen: AssetIds) =>
  change(metaPath('oauth/select-assets', { assets }), {
    body: { business_id, ...chosen, page_access_token: 'from_server_cache' },
  })

export const saveMetaPage = (business_id: number, chosen: AssetIds) =>
  change<{ page_name?: string }>(`${META_PATH}/page`, { body: { business_id, ...chosen } })

export const disconnectMeta = (business_id: number) =>
  change(metaPath('disconnect', { business_id }), { method: 'DELETE' })

export const syncMetaCatalog = (business_id: number, { full = false } = {}) =>
  change<MetaCatalogSyncResult>(metaPath('catalog/sync', { business_id, full }), { method: 'POST' })

/** Gives the reason when the catalog has refused the product. Its mark is set all the same. */
export async function setMetaCatalogPublished(
  productId: number,
  published: boolean,
  business_id?: number | null,
  image_url?: string,
): Promise<string | null> {
  const path = metaPath(`products/${productId}/catalog-publish`, { published, business_id, image_url })
  const { sync } = await change<{ sync: CatalogOutcome }>(path, { method: 'PATCH' })
  return sync.ok ? null : sync.error || sync.errors[0] || 'WhatsApp did not accept this product'
}

interface Post {
  business_id?: number | null
  product_id?: number
  caption: string
  image_urls: string[]
  targets: PostTarget[]
}

export function publishToFacebookInstagram(post: Post) {
  const image_urls = post.image_urls.filter(Boolean)
  const body = { ...post, image_urls, image_url: image_urls[0] ?? '' }
  return askServer<MetaPublishResult>(`${META_PATH}/publish`, { body })
}

export const updateShopfrontOrderStatus = (
  businessId: number,
  orderId: number,
  move: Record<'from' | 'status', OrderStatus>,
) =>
  change<OrderMove>(`/api/v1/shopfront-manage/orders/${orderId}/status?business_id=${businessId}`, {
    method: 'PATCH',
    body: move,
  })
