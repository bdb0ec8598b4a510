/*
 * Edits the start and end second of one video. The length line needs the video's metadata, so it
 * is asked for only once the fieldset has had focus; until then `useVideoLength` gets null and
 * answers 0. Values come from the item until something is typed, then from local state. Each edit
 * goes through `change`, which waits for a pause and sends both ends together, and the result
 * reaches the parent through `onFault`.
 */
import { useEffect, useRef, useState } from 'react'
import type { DisplayMedia } from '../../../common/display/media'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { NumberField } from '../../ui/form/NumberField'
import { releaseMediaElement } from '../players/playVideo'
import { updateDisplayMediaClip } from './mediaCalls'

const SAVE_AFTER_MS = 400

/** In whole seconds; 0 while it is unknown. Nothing is fetched without an address. */
function useVideoLength(url: string | null): number {
  const [length, setLength] = useState(0)
  useEffect(() => {
    if (!url) return
    const video = Object.assign(document.createElement('video'), { preload: 'metadata', src: url })
    // A stream without a fixed end reports Infinity, which counts as unknown here. 12.8 becomes
    // 12, so the length shown never passes the real end.
    video.onloadedmetadata = () => setLength(Number.isFinite(video.duration) ? Math.floor(video.duration) : 0)
    return () => releaseMediaElement(video)
  }, [url])
  return length
}

interface ClipEditorProps {
  item: DisplayMedia
  disabled: boolean
  onFault: (fault: string) => void
}

export function MediaClipEditor({ item, disabled, onFault }: ClipEditorProps) {
  const [isTouched, setTouched] = useState(false)
  const length = useVideoLength(isTouched ? item.url : null)
  // What is typed stands until the person leaves: the answer to an earlier digit must not take it back.
  const [typed, setTyped] = useState<{ start: number | null; end: number | null }>()
  // A stored end of 0 means no end is set. It becomes null so that the field shows its placeholder
  // instead of a 0.
  const { start, end } = typed ?? { start: item.playStart, end: item.playEnd || null }
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  // The Start field hands over an end that it has already moved: with 2 to 8, typing 9 as the
  // start gives 9 to 10.
  function change(start: number | null, end: number | null) {
    setTyped({ start, end })
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      // Null goes out as 0 for either end. Success sends an empty fault, which clears the message
      // of a failed save before it.
      updateDisplayMediaClip(item.id, { playStart: start ?? 0, playEnd: end ?? 0 }).then(
        () => onFault(''),
        error => onFault(errorMessage(error)),
      )
    }, SAVE_AFTER_MS)
  }

  const field = { kind: 'whole', end: 's', disabled } as const
  return (
    <fieldset className="grid min-w-0 gap-2" onFocus={() => setTouched(true)}>
      <legend className="mb-1 text-sm">Play from{length > 0 && ` · ${length} s video`}</legend>
      <div className="grid max-w-72 grid-cols-2 gap-2">
        <NumberField
          {...field}
          label="Start"
          value={start}
          onChange={next => change(next, end && end <= (next ?? 0) ? (next ?? 0) + 1 : end)}
        />
        <NumberField
          {...field}
          label="End"
          placeholder={length > 0 ? String(length) : 'end'}
          value={end}
          onChange={next => change(start, next)}
        />
      </div>
      <p className="text-muted text-sm">
        {length > 0
          ? `This video is ${length} seconds. Play ${start ?? 0} s to ${end || length} s.`
          : 'Set the seconds to play. A 10 second video can play from 2 to 8.'}
      </p>
    </fieldset>
  )
}
