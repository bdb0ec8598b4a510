/*
 * Reads the list of guide videos and changes it on the server, one topic at a time. Uploading and
 * deleting both pass through `change`, which turns a failed answer into a `Refusal`; neither reads
 * the list again, so the caller has to call `reload` afterwards.
 */
import {
  HELP_GUIDES_PATH,
  type HelpGuide,
  type HelpTopicId,
  MOST_VIDEO_BYTES,
  VIDEO_TOO_LARGE,
} from '../../../common/help/guides'
import { Refusal } from '../../../common/refusal'
import { callServer, type ServerCall } from '../../foundation/api'
import { useServer } from '../../foundation/reading/useServer'
import type { HelpTopic } from './types'

/** The largest video, on a slow line. */
const UPLOAD_WITHIN_MS = 30 * 60_000

/** Where the server does not answer, no topic has a video. */
export function useGuideVideos() {
  const { data, forms, reload } = useServer<{ guides: HelpGuide[] }>(HELP_GUIDES_PATH)
  const videoOf = (id: HelpTopicId) => data?.guides.find(guide => guide.topic_id === id)?.url
  return { videoOf, isLoading: forms.status === 'loading', reload }
}

export type GuideVideos = ReturnType<typeof useGuideVideos>

async function change(id: HelpTopicId, call: ServerCall, failure: string): Promise<void> {
  // The server's own message comes first; without one the status is shown, as in "Upload failed
  // (500)".
  const answer = await callServer(`${HELP_GUIDES_PATH}/${id}`, { ...call, fallback: '' })
  if (!answer.ok) throw new Refusal(answer.message || `${failure} (${answer.status})`)
}

export async function uploadHelpGuideVideo({ id, title }: HelpTopic, video: Blob): Promise<void> {
  // Checked before anything is sent, so nobody waits for a long upload that is bound to be
  // refused. A file of exactly the limit still passes.
  if (video.size > MOST_VIDEO_BYTES) throw new Refusal(VIDEO_TOO_LARGE)
  const body = new FormData()
  body.set('title', title)
  body.set('video', video)
  await change(id, { body, timeoutInMs: UPLOAD_WITHIN_MS }, 'Upload failed')
}

export const deleteHelpGuideVideo = (id: HelpTopicId) => change(id, { method: 'DELETE' }, 'Delete failed')
