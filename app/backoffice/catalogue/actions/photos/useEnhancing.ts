/*
 * Runs one request for a new photo background as a small state machine: idle, working, perhaps
 * choosing a provider, then comparing the result. `start` opens a run, `work` does the fetching
 * and returns the next state, and `drop` ends the run and goes back to idle. The controller in
 * `running` belongs to the current run, so a late answer from an older one changes nothing.
 */
import { useEffect, useRef, useState } from 'react'
import type { PictureProvider } from '../../../../../common/ai/aiSettings'
import { bytesOfEmbedded } from '../../../../../common/pictures/embedded'
import { Refusal } from '../../../../../common/refusal'
import {
  enhanceProductPhoto,
  fetchProductPhotoProviders,
  type PaintedPhoto,
  type PhotoProviders,
} from '../../../../data/ai/aiPhotos'
import { squareFrameImage } from '../../../../data/ai/squareFrameImage'
import type { Product } from '../../../../data/products/product'

type Enhancing =
  | { step: 'idle'; fault?: string }
  | { step: 'working' }
  | { step: 'choosing'; offer: PhotoProviders }
  | { step: 'comparing'; result: PaintedPhoto }

/** Has an AI give the photo on show a new background. Another `place` in the viewer ends it without a word. */
export function useEnhancing(product: Product, address: string, place: string) {
  const [state, setState] = useState<Enhancing>({ step: 'idle' })
  const running = useRef<AbortController>(null)

  function drop() {
    running.current?.abort()
    setState({ step: 'idle' })
  }
  // `drop` is returned as the cleanup, so it runs when `place` changes and on unmount, not on
  // mount.
  useEffect(() => drop, [place])

  async function work(signal: AbortSignal, chosen?: PictureProvider): Promise<Enhancing> {
    // `state` belongs to the render that made this `start`, so it still reads 'choosing' after
    // 'working' has been set, and the offer is not fetched twice.
    const offer = state.step === 'choosing' ? state.offer : await fetchProductPhotoProviders(signal)
    const provider = chosen ?? offer.providers[0]
    if (!provider)
      throw new Refusal('Save a Gemini or OpenAI API key in Settings → AI Bot Settings for this branch.')
    // Without a choice, a single provider is used at once; two or more stop here until `start` is
    // called again with one of them.
    if (!chosen && offer.providers.length > 1) return { step: 'choosing', offer }
    const { product_name, variant_name } = product
    const options = { ...offer, provider, product_name, variant_name, signal }
    const { dataUrl, tokens } = await enhanceProductPhoto(await fetchPhoto(address, signal), options)
    return { step: 'comparing', result: { dataUrl: await squareFrameImage(dataUrl), tokens } }
  }

  async function start(chosen?: PictureProvider) {
    running.current?.abort()
    running.current = new AbortController()
    const { signal } = running.current
    setState({ step: 'working' })
    const next = await work(signal, chosen).catch((error): Enhancing => {
      const fault = (error instanceof Error && error.message) || 'Failed to enhance product photo'
      return { step: 'idle', fault }
    })
    // A run aborted by `drop` or a newer `start` ends here, even if it failed, or it would
    // overwrite their state.
    if (!signal.aborted) setState(next)
  }

  return { state, start, drop }
}

async function fetchPhoto(address: string, signal: AbortSignal): Promise<Blob> {
  if (address.startsWith('data:')) return toBlob(address)
  const answer = await fetch(address, { credentials: 'omit', signal }).catch(() => null)
  if (!answer?.ok) throw new Refusal('Failed to load image')
  const photo = await answer.blob()
  if (!photo.type.startsWith('image/')) throw new Refusal('Loaded file is not an image. Try another image.')
  return photo
}

export function toBlob(dataUrl: string): Blob {
  // `data:image/webp;base64,…` gives image/webp; an address that names no type counts as
  // image/png.
  return new Blob([bytesOfEmbedded(dataUrl)], { type: /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'image/png' })
}
