import type { Product } from '../../data/products/product'

// How the till answers without a dialog: one line of text, one banner, three beeps.

export interface ToastRequest {
  message: string
  /** 0 keeps it until it is dismissed or replaced. */
  duration?: number
  /** Offers to create a new item with this code. */
  barcode?: string | null
  /** No hand has typed that code. */
  isScanned?: boolean
  /** Something was refused or went wrong. */
  isFault?: boolean
}

export interface OutOfStockRequest {
  product: Product
  onEnable: () => unknown
}

/** Whether the newest toast says that a code sold nothing. */
let isAboutScan = false
/** Until when the newest toast asks the cashier to do something. */
let taskShownUntil = 0

function show(detail: ToastRequest): void {
  taskShownUntil = 0
  isAboutScan = false
  window.dispatchEvent(new CustomEvent('posToast:show', { detail }))
}

export function showTillToast(message: string, duration = 3000): void {
  show({ message, duration })
}

/** Something that the cashier has yet to do. */
export function showTillTask(message: string, duration: number): void {
  show({ message, duration })
  taskShownUntil = Date.now() + duration
}

/** Good news from the background, which must not push a task off the screen. */
export function showTillNews(message: string): void {
  if (Date.now() >= taskShownUntil) showTillToast(message)
}

export function showTillFault(message: string, duration = 3000): void {
  show({ message, duration, isFault: true })
}

/** An article that still lies on the counter: the next ones that are sold do not take this off the screen. */
export function showMissedArticle(message: string): void {
  playErrorBeep()
  showTillFault(message, 6000)
}

/** A code sold nothing. Said until goods come onto the bill, lest it seems to be said of them. */
export function showScanFault(
  message: string,
  duration = 3000,
  unknown: Pick<ToastRequest, 'barcode' | 'isScanned'> = {},
): void {
  playErrorBeep()
  show({ message, duration, ...unknown, isFault: true })
  isAboutScan = true
}

export function hideTillToast(): void {
  window.dispatchEvent(new CustomEvent('posToast:hide'))
}

export function hideScanFault(): void {
  if (isAboutScan) hideTillToast()
  isAboutScan = false
}

/** Offers to sell the product all the same. */
export function showOutOfStockBanner(request: OutOfStockRequest): void {
  window.dispatchEvent(new CustomEvent('posOutOfStock:show', { detail: request }))
}

export function hideOutOfStockBanner(): void {
  window.dispatchEvent(new CustomEvent('posOutOfStock:hide'))
}

let audio: AudioContext | null = null

/** One for the application, made on first use. A browser lets it sound after the first tap or key. */
export function getAudioContext(): AudioContext {
  if (!audio || audio.state === 'closed') audio = new AudioContext()
  if (audio.state === 'suspended') audio.resume().catch(() => {})
  return audio
}

type Sound = (pitch: AudioParam, level: AudioParam, now: number) => void

function play(type: OscillatorType, seconds: number, sound: Sound): void {
  try {
    const context = getAudioContext()
    const [tone, volume, now] = [context.createOscillator(), context.createGain(), context.currentTime]
    tone.type = type
    tone.connect(volume).connect(context.destination)
    sound(tone.frequency, volume.gain, now)
    tone.start(now)
    tone.stop(now + seconds)
  } catch {
    // A device without sound sells all the same.
  }
}

/** Something is on the bill, or one more of it. */
export function playAddBeep(): void {
  play('sine', 0.15, (pitch, level, now) => {
    pitch.setValueAtTime(880, now)
    pitch.setValueAtTime(1320, now + 0.06)
    level.setValueAtTime(0.18, now)
    level.exponentialRampToValueAtTime(0.01, now + 0.15)
  })
}

/** Something is off the bill, or one less of it. */
export function playRemoveBeep(): void {
  play('sine', 0.15, (pitch, level, now) => {
    pitch.setValueAtTime(660, now)
    pitch.exponentialRampToValueAtTime(330, now + 0.12)
    level.setValueAtTime(0.15, now)
    level.exponentialRampToValueAtTime(0.01, now + 0.15)
  })
}

/** Refused: two short pulses. */
export function playErrorBeep(): void {
  play('square', 0.3, (pitch, level, now) => {
    pitch.setValueAtTime(280, now)
    pitch.setValueAtTime(220, now + 0.1)
    level.setValueAtTime(0.15, now)
    level.setValueAtTime(0.15, now + 0.08)
    level.exponentialRampToValueAtTime(0.01, now + 0.12)
    level.setValueAtTime(0.15, now + 0.18)
    level.exponentialRampToValueAtTime(0.01, now + 0.3)
  })
}
