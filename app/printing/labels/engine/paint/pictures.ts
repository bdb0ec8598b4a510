/*
 * Loads label pictures, reduces them to black on clear ground and paints them into their boxes.
 * loadPicture does the slow work and leaves the result in a shared record, from which paintPicture
 * draws without waiting, so loading has to come first. Pictures from the app's own origin also go
 * into the browser's cache storage. downscaleImageToPng uses the same decoding but keeps the
 * colours and returns a data URL.
 */
import { Refusal } from '../../../../../common/refusal'
import { inkOf } from '../../../../foundation/pictures/inkOf'
import { pictureAddress } from '../../../../foundation/pictures/pictureAddress'
import { APP_SLOT } from '../../../../foundation/slot'
import type { LabelElement } from '../layout/element'
import { keepRecent } from '../layout/recent'
import { clipTo, createSurface, paintNotice, type Size, type Surface } from './surface'

const CACHE_NAME = `tavro-${APP_SLOT}-barcode-label-images-v1`
const LABEL_IMAGE_CACHE_MAX_ENTRIES = 48
const LABEL_IMAGE_MAX_BYTES = 5 * 1024 * 1024
const LONGEST_WAIT_MS = 3000
/** No label is larger. */
const MOST_DOTS = 1200

export const getElementImageSource = (element: LabelElement) =>
  element.image_data || pictureAddress('label', element.image_url)

/** A picture that was seen once prints without a network. Uploads never change under their name. */
async function fetchCachedLabelImage(source: string): Promise<Blob | null> {
  const { origin, href, protocol } = new URL(source, location.href)
  // Data URLs have no origin of their own and leave here too. For null, decode gives the source
  // itself to the image element.
  if (origin !== location.origin || protocol === 'blob:') return null
  const cache = await caches.open(CACHE_NAME)
  const kept = await cache.match(href)
  if (kept) return kept.blob()
  const response = await fetch(href)
  const picture = await response.blob()
  // Checked before storing, so an error page is not kept in place of the picture.
  if (!response.ok || !picture.type.startsWith('image/')) return null
  // A picture over 5 MB is used this time but not stored.
  if (picture.size > LABEL_IMAGE_MAX_BYTES) return picture
  // Keys come in the order of storing, so the first is the oldest. With 48 kept, it goes before
  // the new one is put in.
  const [oldest, ...others] = await cache.keys()
  if (oldest && others.length + 1 >= LABEL_IMAGE_CACHE_MAX_ENTRIES) await cache.delete(oldest)
  // A failed write, for example with full storage, must not cost the picture that is already here.
  await cache.put(href, new Response(picture)).catch(() => {})
  return picture
}

async function decode(source: string): Promise<HTMLImageElement> {
  const blob = await fetchCachedLabelImage(source).catch(() => null)
  const picture = new Image()
  // A foreign picture without its server's leave would make the whole label unreadable: it fails to load instead.
  picture.crossOrigin = 'anonymous'
  picture.src = blob ? URL.createObjectURL(blob) : source
  try {
    await picture.decode()
    return picture
  } finally {
    // The object URL holds the blob in memory until it is revoked, so this also has to happen when
    // decoding fails.
    if (blob) URL.revokeObjectURL(picture.src)
  }
}

/** As it prints: in black alone. What it leaves free stays so. */
function inBlack(picture: HTMLImageElement): CanvasImageSource & Size {
  // The longer side shrinks to 1200 dots and smaller pictures keep their size: 2400 by 600 becomes
  // 1200 by 300.
  const scale = Math.min(1, MOST_DOTS / Math.max(picture.width, picture.height))
  const size = { width: Math.ceil(picture.width * scale), height: Math.ceil(picture.height * scale) }
  const context = createSurface(size)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, size.width, size.height)
  const pixels = context.getImageData(0, 0, size.width, size.height)
  // Each pixel has four bytes. Ink becomes opaque black; elsewhere only the three colour bytes
  // turn white, and the fourth keeps its transparency.
  inkOf(pixels).forEach((isInk, index) => {
    if (isInk) pixels.data.set([0, 0, 0, 255], index * 4)
    else pixels.data.fill(255, index * 4, index * 4 + 3)
  })
  context.putImageData(pixels, 0, 0)
  return context.canvas
}

/**
 * One record for each source, filled in later: the promise lets parallel calls share a load, and
 * the picture is what painting looks for.
 */
const loadOf = keepRecent<{ picture?: CanvasImageSource & Size; loading?: Promise<void> }>(
  LABEL_IMAGE_CACHE_MAX_ENTRIES,
  () => ({}),
)

/** A picture that fails or takes too long is left out, and asked for again the next time. */
export async function loadPicture(element: LabelElement): Promise<void> {
  const source = getElementImageSource(element)
  const load = loadOf(source)
  if (!source || load.picture) return
  // A failure clears the promise instead of rejecting, so the label goes on without the picture
  // and a later call starts afresh.
  load.loading ??= decode(source).then(
    picture => {
      load.picture = inBlack(picture)
    },
    () => {
      load.loading = undefined
    },
  )
  // The wait ends after three seconds but the load goes on, so a late picture can serve a later
  // call.
  await Promise.race([load.loading, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MS))])
}

export function paintPicture(context: Surface, element: LabelElement, box: Size, isOnScreen: boolean): void {
  const source = getElementImageSource(element)
  if (!source && isOnScreen) paintNotice(context, box, 'Add image')
  const { picture } = loadOf(source)
  if (!picture) return
  const room = { width: box.width - 2, height: box.height - 2 }
  // In a room of 100 by 50, a picture of 200 by 200 is scaled by 0.25 to 50 by 50, or for cover by
  // 0.5 to 100 by 100, with 25 cut off above and below.
  const pick = element.image_fit === 'cover' ? Math.max : Math.min
  const scale = pick(room.width / picture.width, room.height / picture.height)
  const { width, height } =
    element.image_fit === 'fill' ? room : { width: picture.width * scale, height: picture.height * scale }
  // Leaves one dot free on every side. The shift is still in force on return, so the caller has to
  // restore the context.
  context.translate(1, 1)
  clipTo(context, room)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, (room.width - width) / 2, (room.height - height) / 2, width, height)
}

/** Small enough to lie inside a template, on white, and never enlarged. */
export async function downscaleImageToPng(source: string, longestSide = 320): Promise<string> {
  const picture = await decode(source).catch(() => null)
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d')
  if (!picture || !context) throw new Refusal('Invalid image')
  // The 1 avoids a division by zero for a picture without a size. One of 640 by 200 becomes 320 by
  // 100.
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height, 1))
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/png')
}
