/*
 * Plays one greeting clip from its start to its end and calls `onDone` when it is over, however
 * that came about.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { clipPlayRange, type DisplayMedia } from '../../../common/display/media'
import { PLAIN_VIDEO, playVideo } from './playVideo'

/** It covers the bill, so one that hangs must end by itself. */
const WATCHDOG_MS = 15_000

interface ClipProps {
  clip: DisplayMedia
  mute: boolean
  /** It has ended, failed or got stuck. */
  onDone: () => void
}

export function GreetingClipPlayer({ clip, mute, onDone }: ClipProps) {
  const video = useRef<HTMLVideoElement>(null)
  const done = useEffectEvent(onDone)
  const { url } = clip
  const { start, end } = clipPlayRange(clip)

  useEffect(() => {
    if (!video.current) return
    let watchdog = setTimeout(done, WATCHDOG_MS)
    function onProgress() {
      // Progress starts the 15 seconds afresh, so a clip of 40 seconds plays to its end. The first
      // timer also covers loading, when there is no progress yet.
      clearTimeout(watchdog)
      watchdog = setTimeout(done, WATCHDOG_MS)
    }
    const stop = playVideo(video.current, { url, start, end, mute, onProgress, onEnd: done, onFail: done })
    return () => {
      clearTimeout(watchdog)
      stop()
    }
  }, [url, start, end, mute])

  return <video ref={video} className="display-clip" {...PLAIN_VIDEO} />
}
