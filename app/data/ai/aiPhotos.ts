import type { PictureProvider, Provider } from '../../../common/ai/aiSettings'
import {
  AI_ANSWER_WITHIN_MS,
  type AiTokenUsage,
  type ExtractedField,
  type ExtractedProduct,
} from '../../../common/ai/extraction'
import { UPLOAD_ROUTES } from '../../../common/pictures/pictureKinds'
import { Refusal } from '../../../common/refusal'
import { callServer, readSessionToken } from '../../foundation/api'
import { type ShrinkOptions, shrinkPicture } from '../../foundation/pictures/shrinkPicture'
import { readDataUrl } from '../../foundation/readDataUrl'

// The server asks the providers, with the keys of the branch. What fails here throws the sentence to show.

const MB = 1024 * 1024
/** Larger for Claude, which reads more from it; smaller for the others, to save tokens. */
const TO_READ_CLOSELY: ShrinkOptions = { longestSide: 1200, quality: 0.8, mostBytes: 0.6 * MB }
const TO_READ: ShrinkOptions = { longestSide: 800, quality: 0.6, mostBytes: 0.2 * MB }
const TO_REPAINT: ShrinkOptions = { longestSide: 1536, quality: 0.95, mostBytes: 4 * MB }

async function ask<Reply>(path: string, body?: object, signal?: AbortSignal): Promise<Reply> {
  if (!(await readSessionToken())) throw new Refusal('Sign in again to enhance product photos.')
  // The server gives up first, and says on whom it waited.
  const timeoutInMs = AI_ANSWER_WITHIN_MS + 10_000
  const answer = await callServer<Reply>(path, { body, signal, timeoutInMs, fallback: '' })
  signal?.throwIfAborted()
  if (!answer.ok) throw new Refusal(answer.message || `API error: ${answer.status}`)
  return answer.data
}

async function toPhotoItem(photo: Blob, options: ShrinkOptions) {
  const small = await shrinkPicture(photo, options)
  const address = await readDataUrl(small, 'Failed to read image')
  return { data: address.slice(address.indexOf(',') + 1), type: small.type }
}

/** With the seconds that it took, as text. */
export type ExtractionUsage = AiTokenUsage & { processing_time: string }

export async function extractProductDataFromPhotos(
  photos: readonly Blob[],
  provider: Provider,
  wanted: { fields: readonly ExtractedField[]; categories: readonly string[] },
): Promise<{ data: ExtractedProduct; tokens: ExtractionUsage }> {
  const startedAt = performance.now()
  const size = provider === 'claude' ? TO_READ_CLOSELY : TO_READ
  const images = await Promise.all(photos.map(photo => toPhotoItem(photo, size)))
  const { data, tokens } = await ask<{ data: ExtractedProduct; tokens: AiTokenUsage }>(
    '/api/v1/ai/extract-product-data/',
    { images, bot_type: provider, ...wanted },
  )
  return { data, tokens: { ...tokens, processing_time: ((performance.now() - startedAt) / 1000).toFixed(2) } }
}

export interface PaintedPhoto {
  dataUrl: string
  tokens: AiTokenUsage
}

async function repaint(
  route: string,
  photo: Blob,
  more: object,
  signal?: AbortSignal,
): Promise<PaintedPhoto> {
  const image = await toPhotoItem(photo, TO_REPAINT)
  const reply = await ask<{ image_base64: string; mime_type: string; tokens: AiTokenUsage }>(
    `/api/v1/ai/${route}`,
    { ...more, image },
    signal,
  )
  return { dataUrl: `data:${reply.mime_type};base64,${reply.image_base64}`, tokens: reply.tokens }
}

/** Always by Gemini. */
export const removeProductPhotoBackground = (photo: Blob) => repaint('remove-background/', photo, {})

export interface PhotoProviders {
  /** Those for which the branch has a key. */
  providers: PictureProvider[]
  business_id: number
  branch_id: number
}

export const fetchProductPhotoProviders = (signal?: AbortSignal) =>
  ask<PhotoProviders>('/api/v1/ai/product-photo-providers', undefined, signal)

interface Enhancing extends Omit<PhotoProviders, 'providers'> {
  provider: PictureProvider
  product_name?: string | null
  variant_name?: string | null
  /** Ends the provider's work too. */
  signal?: AbortSignal
}

export function enhanceProductPhoto(photo: Blob, options: Enhancing): Promise<PaintedPhoto> {
  const { provider, business_id, branch_id, product_name, variant_name, signal } = options
  const names = { product_name: product_name || undefined, variant_name: variant_name || undefined }
  return repaint('enhance-product-photo', photo, { provider, business_id, branch_id, ...names }, signal)
}

/** The server keeps the photo without its background; gives what a record stores of it. */
export async function processProductImageForShop(photo: Blob): Promise<string> {
  const form = new FormData()
  form.set('remove_bg', '1')
  form.set('image', await shrinkPicture(photo, TO_REPAINT), 'image')
  return (await ask<{ url: string }>(UPLOAD_ROUTES.product, form)).url
}
