/*
 * Sends media changes to the server and tells the display windows once one has succeeded. Uploads
 * gather their errors by file, while the other media calls go through `change`, which throws a
 * `Refusal` on failure. The celebration preview tells the windows first and does not wait for the
 * server.
 */
import { DISPLAY_PATH, type MediaRole, mostBytesOf, tooLarge } from '../../../common/display/media'
import { Refusal } from '../../../common/refusal'
import { callServer, type ServerCall } from '../../foundation/api'
import { tellDisplayWindows } from '../displayPrefs'

const MEDIA = `${DISPLAY_PATH}/media`
/** The largest video over a slow line. */
const UPLOAD_LIMIT_MS = 30 * 60_000

/** Why the file was not saved, in words that follow its name; empty when it was. */
async function upload(file: File, role: MediaRole): Promise<string> {
  // `image/png` gives `image`. A file whose type the browser does not know has an empty one and is
  // turned away before anything is sent.
  const [type] = file.type.split('/')
  if (type !== 'image' && type !== 'video') return 'use a photo or video file.'
  if (file.size > mostBytesOf(type)) return tooLarge(type)
  const body = new FormData()
  body.set('role', role)
  body.set('file', file)
  const answer = await callServer(MEDIA, { body, timeoutInMs: UPLOAD_LIMIT_MS })
  // The server's own words are kept for a refusal. Other failures go to the console, and the user
  // gets a short general text.
  if (answer.ok || answer.failure === 'refused') return answer.message
  console.warn('[CustomerDisplay] upload failed:', answer.message)
  return 'could not save.'
}

/** One after the other. A file that is refused does not keep the others back. */
export async function uploadDisplayMedia(files: readonly File[], role: MediaRole) {
  const errors: string[] = []
  for (const file of files) {
    const error = await upload(file, role)
    if (error) errors.push(`${file.name}: ${error}`)
  }
  // A file adds at most one error, so three files with one error leave 2 saved. One notice after
  // the loop spares the windows a reload for each file.
  const added = files.length - errors.length
  if (added > 0) tellDisplayWindows({ type: 'media' })
  return { added, errors }
}

async function change(path: string, call: ServerCall): Promise<void> {
  const answer = await callServer(`${MEDIA}/${path}`, call)
  // Throwing comes before the notice, so the windows hear only of changes that were made.
  if (!answer.ok) throw new Refusal(answer.message)
  tellDisplayWindows({ type: 'media' })
}

export const deleteDisplayMedia = (id: number) => change(`${id}`, { method: 'DELETE' })

export const moveDisplayMedia = (id: number, direction: 'up' | 'down') =>
  change(`${id}/move`, { body: { direction } })

export const updateDisplayMediaClip = (id: number, body: { playStart: number; playEnd: number }) =>
  change(`${id}`, { method: 'PATCH', body, fallback: 'Could not save the play range.' })

export function sendCelebratePreview(theme: string): void {
  tellDisplayWindows({ type: 'celebrate_preview', theme })
  void callServer(`${DISPLAY_PATH}/preview`, { body: { theme } })
}
