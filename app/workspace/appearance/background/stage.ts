import { type Channels, toChannels } from '../variables'
import { watchIdle } from './idle'

/** The box in which a background is drawn. All its numbers are pixels of the page. */
export interface Stage {
  context: CanvasRenderingContext2D
  width: number
  height: number
  isNarrow: boolean
  /** Of the surface around the canvas, which may change while it is drawn. */
  isLight: boolean
}

export interface Drawing {
  /** Begins anew: at the start and whenever the box has another size. */
  layOut: (stage: Stage) => void
  draw: (stage: Stage, now: number, elapsedMs: number) => void
  /** The device is too slow for it. Whether anything could be left out. */
  thinOut: (stage: Stage) => boolean
  stop: () => void
}

export const FRAME_MS = 1000 / 60
const LEAST_BETWEEN_MS = 1000 / 30
const SLOW_MS = 65
const SLOW_FRAMES_BORNE = 12

export function runDrawing(canvas: HTMLCanvasElement, drawing: Drawing): () => void {
  const context = canvas.getContext('2d')
  if (!context) return drawing.stop
  const surface = canvas.closest<HTMLElement>('[data-theme]')
  const stage: Stage = { context, width: 1, height: 1, isNarrow: true, isLight: false }
  let frame = 0
  let drawnAt = performance.now()
  let slowFrames = 0

  function layOut() {
    stage.width = Math.max(1, canvas.clientWidth)
    stage.height = Math.max(1, canvas.clientHeight)
    stage.isNarrow = stage.width < 700
    const ratio = Math.min(devicePixelRatio || 1, 1.5, 2048 / Math.max(stage.width, stage.height))
    canvas.width = Math.round(stage.width * ratio)
    canvas.height = Math.round(stage.height * ratio)
    context?.setTransform(ratio, 0, 0, ratio, 0, 0)
    drawing.layOut(stage)
  }

  function step(now: number) {
    frame = requestAnimationFrame(step)
    const elapsedMs = now - drawnAt
    if (elapsedMs < LEAST_BETWEEN_MS) return
    drawnAt = now
    slowFrames = elapsedMs > SLOW_MS ? slowFrames + 1 : Math.max(0, slowFrames - 1)
    if (slowFrames > SLOW_FRAMES_BORNE && drawing.thinOut(stage)) slowFrames = 0
    stage.isLight = surface?.dataset.theme === 'light'
    drawing.draw(stage, now, elapsedMs)
  }

  const observer = new ResizeObserver(layOut)
  observer.observe(canvas)
  layOut()
  frame = requestAnimationFrame(step)
  const stopWatching = watchIdle(isIdle => {
    cancelAnimationFrame(frame)
    drawnAt = performance.now()
    if (!isIdle) frame = requestAnimationFrame(step)
  })

  return () => {
    cancelAnimationFrame(frame)
    observer.disconnect()
    stopWatching()
    drawing.stop()
    context.globalCompositeOperation = 'source-over'
    context.clearRect(0, 0, stage.width, stage.height)
  }
}

export const BUCKETS = [0, 1, 2, 3] as const
export type Bucket = (typeof BUCKETS)[number]

/** Four steps from the first accent to the second. */
export function bucketColors(first: string, second: string): [Channels, Channels, Channels, Channels] {
  const from = toChannels(first)
  const to = toChannels(second)
  const step = (bucket: Bucket): Channels => {
    const channel = (index: 0 | 1 | 2) => Math.round(from[index] + ((to[index] - from[index]) * bucket) / 3)
    return [channel(0), channel(1), channel(2)]
  }
  return [step(0), step(1), step(2), step(3)]
}

export const bucketOf = (index: number) => (index % 4) as Bucket // The remainder of 4 is one of the four.

export const rgba = (channels: Channels, alpha: number) => `rgba(${channels.join(',')},${alpha})`

export const randomBetween = (from: number, to: number) => from + Math.random() * (to - from)

/** 70 % of what there is. Small pictures stay whole. */
export function cutList(list: unknown[]): boolean {
  if (list.length <= 12) return false
  list.length = Math.max(12, Math.floor(list.length * 0.7))
  return true
}
