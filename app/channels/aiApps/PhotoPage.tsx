/*
 * Lets a person upload one product photo through a link that carries a token. The token gives the
 * path, `useVisit` reads from it which product is meant, and the form posts the chosen file to
 * that same path. Once an image address comes back, a link to the saved photo takes the place of
 * the form.
 */
import { type SubmitEvent, useState } from 'react'
import {
  INVALID_LINK,
  MCP_PHOTO_MAX_BYTES,
  type McpPhotoUpload,
  PHOTO_PATH,
  PHOTO_TYPES,
} from '../../../common/aiApps/consent'
import { Refusal } from '../../../common/refusal'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Facts } from '../../ui/lists/Facts'
import { isWellFormed, useVisit } from './mcpRequest'
import { type Look, ReturnLink, VisitPage } from './VisitPage'

/** Behind the link that an AI application hands out for the photo of one product. */
export function PhotoPage({ token, Look }: { token: string; Look: Look }) {
  // Built even from a malformed token, but then not used: the visit gets null instead, shows
  // `INVALID_LINK`, and the form that would post here is not drawn.
  const path = `${PHOTO_PATH}/${token}`
  const visit = useVisit<McpPhotoUpload>(isWellFormed(token) ? path : null, INVALID_LINK)
  return (
    <VisitPage title="Upload product photo" checking="Checking the upload link…" {...{ Look, visit }}>
      {upload => (
        <>
          <Facts
            facts={[
              ['Product', `${upload.product_name} (${upload.item_code})`],
              ['Business', upload.business_name],
              ['Branch', upload.branch_name],
            ]}
          />
          <PhotoForm send={file => visit.post(path, file)} />
          <ReturnLink />
        </>
      )}
    </VisitPage>
  )
}

/**
 * `send` gives null when the session has ended; the visit then shows the sign-in, and the chosen
 * file is gone with the form.
 */
function PhotoForm({ send }: { send: (file: File) => Promise<{ image_url: string } | null> }) {
  const [file, setFile] = useState<File>()
  // Undefined until a photo is saved. Nothing sets it back, so another upload needs the page to be
  // opened anew.
  const [savedAt, setSavedAt] = useState<string>()
  const { isBusy, fault, setFault, run } = useTask()

  function save(event: SubmitEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    if (!file) return
    void run(async () => {
      // Checked before sending, so that a large file is refused at once and not after a long
      // upload. A file of exactly the limit passes.
      if (file.size > MCP_PHOTO_MAX_BYTES) throw new Refusal('Choose a photo under 6 MB.')
      setSavedAt((await send(file))?.image_url)
    }, 'Could not save the photo.')
  }

  if (savedAt)
    return (
      <Message>
        Photo saved.{' '}
        <a className="underline" href={savedAt}>
          View saved photo
        </a>
      </Message>
    )
  return (
    <form className="grid grid-cols-1 gap-4" onSubmit={save}>
      <label className="grid grid-cols-1 gap-2 text-sm">
        Choose a JPEG, PNG or WebP photo under 6 MB
        <input
          type="file"
          className="w-full rounded-control border border-line p-3 file:mr-3 file:font-semibold file:underline"
          accept={PHOTO_TYPES.join()}
          required
          disabled={isBusy}
          onChange={event => {
            // An emptied choice gives undefined, which disables the button again. The fault is
            // cleared with it, as it was about the file chosen before.
            setFile(event.target.files?.[0])
            setFault('')
          }}
        />
      </label>
      <Message isFault>{fault}</Message>
      <Button type="submit" size="lg" disabled={!file || isBusy}>
        {isBusy ? 'Saving…' : 'Save photo'}
      </Button>
    </form>
  )
}
