import { Refusal } from '../../common/refusal'
import {
  canNativeShareFile,
  downloadBlobInBrowser,
  saveBlobViaNative,
  shareBlobViaNative,
} from '../foundation/shells/pageBridge'

/** Through the shell around the application where it can, else as a download. Throws what the shell refuses. */
export async function saveFile(blob: Blob, fileName: string): Promise<void> {
  if (!(await saveBlobViaNative(blob, { fileName }))) downloadBlobInBrowser(blob, fileName)
}

/**
 * Opens the device's share sheet. False when the person closed it again. `cannotShare` is what he reads where there
 * is none.
 */
export async function shareFile(
  blob: Blob,
  fileName: string,
  { title = '', text = '', cannotShare = 'This device cannot share a file. Download it instead.' } = {},
): Promise<boolean> {
  if (canNativeShareFile()) {
    if (await shareBlobViaNative(blob, { fileName, title, text })) return true
    throw new Error('Could not open the share sheet.')
  }
  const files = [new File([blob], fileName, { type: blob.type })]
  if (!navigator.canShare?.({ files })) throw new Refusal(cannotShare)
  try {
    await navigator.share({ files, title, text })
    return true
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return false
    throw error
  }
}
