/*
 * Sends one product photo off to have its background removed, frames the answer as a square and
 * shows it as a preview with its token use. The form's photo stays as it is until "Use this image"
 * hands the sent photo and the new file to `onReplace`; the preview can also be downloaded or
 * dismissed. `task` carries the busy state and the fault text, while `result` holds the finished
 * picture and is null when there is no preview.
 */
import { useState } from 'react'
import type { AiTokenUsage } from '../../../../common/ai/extraction'
import { formatAmount } from '../../../../common/money'
import { type PaintedPhoto, removeProductPhotoBackground } from '../../../data/ai/aiPhotos'
import { squareFrameImage } from '../../../data/ai/squareFrameImage'
import { saveFile } from '../../../documents/files'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { sparkles } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { bringIntoSight } from './bringIntoSight'

interface BackgroundRemovalProps {
  photo: File
  /** `sent` need not be the first photo any more by then. */
  onReplace: (sent: File, finished: File) => void
}

export function BackgroundRemoval({ photo, onReplace }: BackgroundRemovalProps) {
  const task = useTask()
  // `sent` is kept beside the picture because the `photo` prop can change while the request runs
  // or the preview stands open.
  const [result, setResult] = useState<(PaintedPhoto & { sent: File; png: Blob }) | null>(null)

  async function remove() {
    // The old preview goes first, so that a failed run shows its fault alone and not beside a
    // picture from an earlier run.
    setResult(null)
    const painted = await removeProductPhotoBackground(photo)
    const dataUrl = await squareFrameImage(painted.dataUrl)
    // `dataUrl` must come after the spread, or the unframed picture in `painted` would win.
    // Fetching a data URL only decodes it into a Blob, with no request over the network. The state
    // is set once the Blob is there, so the buttons below have a file from the moment they appear.
    setResult({ ...painted, dataUrl, sent: photo, png: await (await fetch(dataUrl)).blob() })
  }

  return (
    <>
      <Button
        variant="quiet"
        title="Uses Gemini – product on a beautiful matching studio background"
        busy={task.isBusy}
        onClick={() => task.run(remove, 'Failed to remove background')}
      >
        {!task.isBusy && <Icon of={sparkles} />}
        {task.isBusy ? 'Removing background…' : 'Remove background (Gemini)'}
      </Button>
      {task.isBusy && (
        <label className="grid gap-1.5 text-sm text-muted">
          <progress />
          Removing background & formatting to 1:1 square…
        </label>
      )}
      <Message isFault onClose={() => task.setFault('')}>
        {task.fault}
      </Message>
      {result && (
        <section
          ref={bringIntoSight}
          className="grid justify-items-center gap-2 rounded-card border border-line p-3 text-center text-sm"
        >
          <h3 className="font-semibold">Enhanced product — 1:1 square (matching studio background)</h3>
          <img src={result.dataUrl} alt="No background" className="size-40 rounded-control" />
          <p className="text-muted">{describeUsage(result.tokens)}</p>
          <div className="flex flex-wrap justify-center gap-2">
            <Button
              variant="accent-soft"
              onClick={() => {
                // Names the photo that was really processed, not the current `photo`, so that the
                // caller can tell which one to replace.
                onReplace(result.sent, new File([result.png], 'product-no-bg.png', { type: 'image/png' }))
                setResult(null)
              }}
            >
              Use this image
            </Button>
            <Button
              variant="quiet"
              onClick={() => saveFile(result.png, `product_isolated_${Date.now()}.png`)}
            >
              Download PNG
            </Button>
            <Button variant="ghost" onClick={() => setResult(null)}>
              Done
            </Button>
          </div>
        </section>
      )}
    </>
  )
}

function describeUsage(usage: AiTokenUsage): string {
  const { estimated_cost_lkr: rupees, estimated_cost_usd: dollars } = usage
  const tokens = `Tokens: ${usage.total_tokens}`
  // Without both sums, or when one is 0, only the tokens are shown. Six decimals keep tiny costs
  // readable: 0.00039 dollars gives "$0.000390", where two decimals would give "$0.00".
  return rupees && dollars ? `${tokens} · Cost: Rs. ${formatAmount(rupees)} ($${dollars.toFixed(6)})` : tokens
}
