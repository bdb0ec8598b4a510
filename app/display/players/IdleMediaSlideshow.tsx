/*
 * Shows images and videos in turn while the display is idle. `index` and `failed` decide the
 * current item; one effect times an image, another runs a video through `playVideo`, and both move
 * on by `advance`. An item that fails is skipped for a minute. While the page is long hidden or
 * the show is paused, both effects rest, and `resume` remembers where the video was.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { clipPlayRange, type DisplayMedia } from '../../../common/display/media'
import { PLAIN_VIDEO, playVideo } from './playVideo'

const RELEASE_HIDDEN_MS = 1_500
/** The network may have been at fault, and nobody comes to reload the display. */
const FORGIVE_AFTER_MS = 60_000

/** True once the page has been out of sight for a while. */
function useLongHidden(): boolean {
  const [isHidden, setHidden] = useState(document.hidden)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    function look() {
      clearTimeout(timer)
      // Hiding takes effect after 1.5 seconds, so a quick change of tabs does not unload the
      // video. Coming back counts at once.
      if (document.hidden) timer = setTimeout(() => setHidden(true), RELEASE_HIDDEN_MS)
      else setHidden(false)
    }
    document.addEventListener('visibilitychange', look)
    return () => {
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', look)
    }
  }, [])
  return isHidden
}

interface SlideshowProps {
  /** Another list needs another `key`. */
  items: readonly DisplayMedia[]
  seconds: number
  mute: boolean
  /** Its video is let go meanwhile, and goes on where it was. */
  paused: boolean
}

export function IdleMediaSlideshow({ items, seconds, mute, paused }: SlideshowProps) {
  const [index, setIndex] = useState(0)
  const [failed, setFailed] = useState<readonly number[]>([])
  const video = useRef<HTMLVideoElement>(null)
  const resume = useRef({ url: '', at: 0 })
  const isResting = useLongHidden() || paused

  // The list is turned so that `index` comes first: of A, B, C with index 1 it is B, C, A, and C
  // is shown if B has failed. An index of 3, past the last, gives A again, so `advance` needs no
  // wrapping.
  const playable = [...items.slice(index), ...items.slice(0, index)].filter(({ id }) => !failed.includes(id))
  const [item] = playable
  const { url = '', type } = item ?? {}
  const { start, end } = clipPlayRange(item ?? { playStart: 0, playEnd: 0 })
  const repeats = playable.length === 1

  const fail = () => item && setFailed(ids => [...ids, item.id])
  const onFail = useEffectEvent(fail)
  const advance = useEffectEvent(() => item && setIndex(items.indexOf(item) + 1))

  useEffect(() => {
    if (failed.length === 0) return
    // Another failure starts the minute afresh; when it is over, all failed items get a new chance
    // together.
    const timer = setTimeout(() => setFailed([]), FORGIVE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [failed])

  useEffect(() => {
    // A lone image has nothing to change to and needs no timer.
    if (type !== 'image' || !url || isResting || repeats) return
    resume.current.url = ''
    const timer = setTimeout(advance, seconds * 1000)
    return () => clearTimeout(timer)
  }, [type, url, isResting, repeats, seconds])

  useEffect(() => {
    const player = video.current
    if (type !== 'video' || !player || isResting) return
    const resumeAt = resume.current.url === url ? resume.current.at : 0
    const stop = playVideo(player, { url, start, end, mute, repeats, resumeAt, onEnd: advance, onFail })
    return () => {
      // The position must be read before `stop`, which unloads the file and with it the time. A
      // video that has played out is remembered at 0.
      resume.current = { url, at: player.ended ? 0 : player.currentTime }
      stop()
    }
  }, [type, url, start, end, mute, repeats, isResting])

  return (
    <div className="display-side">
      {type === 'image' && <img src={url} alt="" decoding="async" onError={fail} />}
      {items.some(media => media.type === 'video') && (
        <video ref={video} hidden={type !== 'video'} {...PLAIN_VIDEO} />
      )}
    </div>
  )
}
