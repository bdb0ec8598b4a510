/*
 * Shows one help topic with its buttons to watch, upload, replace or remove a guide video. Whether
 * a video exists is read from the list that the page shares through `videos`. An upload or removal
 * goes through `run`, which keeps the state of the last action and asks for the list again once
 * the work has succeeded, so the buttons follow what the server holds.
 */
import { useState } from 'react'
import { pickFiles } from '../../foundation/pickFiles'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { play } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Dialog } from '../../ui/layers/Dialog'
import { deleteHelpGuideVideo, type GuideVideos, uploadHelpGuideVideo } from './guideVideos'
import type { HelpTopic } from './types'

/**
 * Each format is named by type and by ending, so a file can still be matched by its ending where
 * the device knows no type for it.
 */
const VIDEO_FILES = 'video/mp4,video/webm,video/quicktime,video/x-m4v,.mp4,.webm,.mov,.m4v'

interface HelpTopicRowProps {
  topic: HelpTopic
  videos: GuideVideos
  mayUpload: boolean
}

/** What came of an upload stands at its topic: the top of the page is long out of sight. */
export function HelpTopicRow({ topic, videos, mayUpload }: HelpTopicRowProps) {
  const { id, title, text } = topic
  // Undefined while the list is not there or holds no video for this topic; the Video and Remove
  // buttons and the dialog all hang on it.
  const url = videos.videoOf(id)
  const task = useTask()
  const [last, setLast] = useState<{ action: 'Saved' | 'Removed'; isDone?: boolean }>()
  const [isWatched, setWatched] = useState(false)

  // The first `setLast` wipes the message of the action before. If `work` throws, the lines after
  // it are skipped: no success is reported and the list is not read again.
  const run = (action: 'Saved' | 'Removed', work: () => Promise<void>) =>
    task.run(async () => {
      setLast({ action })
      await work()
      setLast({ action, isDone: true })
      videos.reload()
    })

  async function upload() {
    // Choosing nothing leaves `file` undefined, so `run` is not called and an earlier message
    // stays.
    const [file] = await pickFiles({ accept: VIDEO_FILES })
    if (file) await run('Saved', () => uploadHelpGuideVideo(topic, file))
  }

  async function remove() {
    const question = { title: `Remove the guide video for “${title}”?`, confirm: 'Remove', danger: true }
    // The question comes before `run`, so the row is not busy while the dialog waits for an
    // answer.
    if (await confirmDialog(question)) await run('Removed', () => deleteHelpGuideVideo(id))
  }

  const uploadLabel = url ? 'Replace video' : 'Upload video'
  return (
    <li className="grid grid-cols-1 gap-2">
      <div className="flex flex-wrap items-start justify-between gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-72">
          <h4 className="font-semibold text-sm">{title}</h4>
          <p className="text-muted text-sm">{text}</p>
        </div>
        <fieldset aria-label={title} disabled={task.isBusy} className="flex flex-wrap gap-2 empty:hidden">
          {url && (
            <Button variant="accent-soft" onClick={() => setWatched(true)}>
              <Icon of={play} size={16} />
              Video
            </Button>
          )}
          {mayUpload && (
            <Button variant="quiet" onClick={upload}>
              {task.isBusy && last?.action === 'Saved' ? 'Uploading…' : uploadLabel}
            </Button>
          )}
          {mayUpload && url && (
            <Button variant="ghost" onClick={remove}>
              Remove
            </Button>
          )}
        </fieldset>
      </div>
      <Message isFault>{task.fault}</Message>
      <Message>{last?.isDone && `${last.action} video for “${title}”.`}</Message>
      {isWatched && url && <VideoDialog title={title} url={url} onClose={() => setWatched(false)} />}
    </li>
  )
}

function VideoDialog({ title, url, onClose }: { title: string; url: string; onClose: () => void }) {
  // This state lives only as long as the dialog: opening it again after a failure starts at false
  // and tries the video anew.
  const [hasFailed, setFailed] = useState(false)
  return (
    <Dialog title={title} size="lg" focusesClose onClose={onClose}>
      {hasFailed ? (
        <Message isFault>This video cannot be played now. Check the connection and try again.</Message>
      ) : (
        // biome-ignore lint/a11y/useMediaCaption: none are uploaded; the topic's text says the same
        <video
          src={url}
          controls
          autoPlay
          playsInline
          className="max-h-[65dvh] w-full rounded-control"
          onError={() => setFailed(true)}
        />
      )}
    </Dialog>
  )
}
