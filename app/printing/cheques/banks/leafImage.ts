import {
  CHEQUE_IMAGE_TOO_LARGE,
  chequeImagesOf,
  leafSizeOf,
  MOST_CHEQUE_IMAGE_BYTES,
} from '../../../../common/cheques/layout'
import { showToast } from '../../../foundation/events'
import { pictureAddress } from '../../../foundation/pictures/pictureAddress'
import { readDataUrl } from '../../../foundation/readDataUrl'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { activeLayoutOf, type Desk } from '../desk'
import { toTenth } from '../editor/moves'
import { patchLayout, saveChequeLayout, sendBankChange } from './layouts'

const findLayout = (desk: Desk, id: string) => desk.get().layouts.find(layout => layout.id === id)

/** As a JPEG, which every PDF takes; null for what is no picture. */
async function readPicture(address: string) {
  const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
  try {
    await picture.decode()
    const { naturalWidth: width, naturalHeight: height } = picture
    const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
    if (!pen) return null
    // What is transparent would turn black.
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, width, height)
    pen.drawImage(picture, 0, 0)
    return { image: pen.canvas.toDataURL('image/jpeg', 0.92), width, height }
  } catch {
    return null
  }
}

export async function loadChequeImage(desk: Desk, id: string): Promise<void> {
  const { cheque_image_url: path, image } = findLayout(desk, id) ?? {}
  if (!path || image) return
  const picture = await readPicture(pictureAddress('bank', path))
  const now = findLayout(desk, id)
  if (picture && now?.cheque_image_url === path && !now.image) patchLayout(desk, { image: picture.image }, id)
}

/** The leaf keeps its width and takes the proportions of the picture. A guest's picture stays in memory. */
export async function uploadChequeImage(desk: Desk, file: File): Promise<void> {
  const { id, ...layout } = activeLayoutOf(desk.get())
  if (file.size > MOST_CHEQUE_IMAGE_BYTES) return showToast(CHEQUE_IMAGE_TOO_LARGE, { type: 'error' })
  const address = await readDataUrl(file).catch(() => '')
  const picture = address && (await readPicture(address))
  if (!picture) return showToast(address ? 'Could not read image' : 'Failed to read file', { type: 'error' })
  const width_mm = leafSizeOf(layout).width
  const height_mm = toTenth((width_mm * picture.height) / picture.width)
  patchLayout(desk, { image: picture.image, width_mm, height_mm }, id)
  if (!desk.account) return

  showToast('Uploading image to server…')
  const body = new FormData()
  body.set('file', file)
  const { isPlatformOwner } = desk.account
  const path = `/${id}/${isPlatformOwner ? 'upload-image' : 'upload-user-image'}`
  const row = await sendBankChange(
    desk,
    path,
    { body, timeoutInMs: 120_000 },
    why => `Image saved locally only (upload failed: ${why})`,
  )
  if (!row) return
  patchLayout(desk, chequeImagesOf(isPlatformOwner ? { cheque_image_url: row.cheque_image_url } : row), id)
  const changed = findLayout(desk, id)
  if (changed) await saveChequeLayout(desk, changed)
  showToast(`Image uploaded (${picture.width}×${picture.height}px → ${width_mm}×${height_mm} mm)`, {
    type: 'success',
  })
}

export async function removeChequeImage(desk: Desk): Promise<void> {
  const { id } = activeLayoutOf(desk.get())
  const [title, route] = !desk.account
    ? ['Remove this cheque image from the preview?', null]
    : desk.account.isPlatformOwner
      ? ['Remove the GLOBAL default cheque image for everyone?', 'image']
      : ['Remove your custom cheque image and fall back to the default?', 'user-image']
  if (!(await confirmDialog({ title, confirm: 'Remove', danger: true }))) return
  const row = route
    ? await sendBankChange(desk, `/${id}/${route}`, { method: 'DELETE' }, why => `Remove failed: ${why}`)
    : { id }
  if (!row) return
  patchLayout(desk, { image: null, ...chequeImagesOf({ cheque_image_url: row.cheque_image_url }) }, id)
  showToast('Image removed', { type: 'success' })
}
