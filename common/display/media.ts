export const DISPLAY_PATH = '/api/v1/customer-display'

export const MAX_DISPLAY_MEDIA = 24
const MOST_MEGABYTES = { image: 12, video: 80 }
export const LONGEST_CLIP_SECONDS = 3600

/** Beside the cart all day, once at the first item of a bill, or once when it is paid. */
export type MediaRole = 'side' | 'item' | 'sale'

export interface DisplayMedia {
  id: number
  type: 'image' | 'video'
  name: string
  mime: string
  sort: number
  size_bytes: number
  playStart: number
  /** 0: to the end of the video. */
  playEnd: number
  role: MediaRole
  url: string
}

export const mostBytesOf = (type: DisplayMedia['type']) => MOST_MEGABYTES[type] * 1024 * 1024

export const tooLarge = (type: DisplayMedia['type']) => `too large (max ${MOST_MEGABYTES[type]} MB).`

/** In seconds. An end that does not lie after the start is none. */
export function clipPlayRange({ playStart, playEnd }: Pick<DisplayMedia, 'playStart' | 'playEnd'>) {
  const start = Math.min(Math.max(playStart, 0), LONGEST_CLIP_SECONDS)
  return { start, end: playEnd > start ? Math.min(playEnd, LONGEST_CLIP_SECONDS) : 0 }
}
