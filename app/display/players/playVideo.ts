const SEEK_TOLERANCE_S = 0.05
const END_REACHED_S = 0.08
const MOST_STALL_RETRIES = 3

interface Playback {
  url: string
  /** In seconds; an end of 0 is that of the file. */
  start: number
  end: number
  mute: boolean
  /** Begins again in place of ending. */
  repeats?: boolean
  /** Where an interrupted run had got to. */
  resumeAt?: number
  onProgress?: () => void
  onEnd: () => void
  onFail: () => void
}

/** One run of a file. The returned function ends it and lets go of the file, or a day of videos fills the memory. */
export function playVideo(video: HTMLVideoElement, playback: Playback): () => void {
  const { url, start, end, mute, repeats = false, resumeAt = 0, onProgress, onEnd, onFail } = playback
  const run = new AbortController()
  const on = (event: string, listener: () => void) =>
    video.addEventListener(event, listener, { signal: run.signal })
  let stalls = 0

  function play(): void {
    video.play().catch(() => {
      if (run.signal.aborted) return
      // Browsers refuse sound until somebody has touched the page.
      video.muted = true
      video.play().catch(() => {})
    })
  }

  function reachEnd(): void {
    if (repeats) {
      video.currentTime = start
      play()
    } else {
      run.abort()
      onEnd()
    }
  }

  on('loadedmetadata', () => {
    const canResume = resumeAt > start && (!end || resumeAt < end - SEEK_TOLERANCE_S)
    // A start beyond the file would end, and begin again, without a pause.
    if (start >= video.duration) return onFail()
    if (canResume || start > 0) video.currentTime = canResume ? resumeAt : start
    play()
  })
  on('timeupdate', () => {
    onProgress?.()
    if (end && video.currentTime >= end - END_REACHED_S) reachEnd()
  })
  on('ended', reachEnd)
  on('error', onFail)
  on('stalled', () => stalls++ < MOST_STALL_RETRIES && play())
  video.muted = mute
  video.loop = repeats && !start && !end
  video.src = url

  return () => {
    run.abort()
    releaseMediaElement(video)
  }
}

export function releaseMediaElement(video: HTMLVideoElement): void {
  video.pause()
  video.removeAttribute('src')
  video.load()
}

export const PLAIN_VIDEO = { playsInline: true, disablePictureInPicture: true, disableRemotePlayback: true }
