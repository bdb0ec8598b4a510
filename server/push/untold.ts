import { presentAsker } from '../database/askers'
import type { Happening } from './notices'

/** Of one founder's shops. */
const MOST_BYTES = 50_000_000

interface Held {
  bytes: number
  hasMore: boolean
}
const held = new Map<string, Held>()
const sizes = new WeakMap<Happening, { his: Held; bytes: number }>()

/**
 * What has happened stays in memory until owners were told of it, and more can happen in a second than is told in a minute.
 * Gives those for which there is room.
 */
export function hold(happenings: readonly Happening[]): Happening[] {
  const founder = presentAsker()
  const his = held.get(founder) ?? { bytes: 0, hasMore: false }
  const kept = happenings.flatMap(one => {
    const { record, before, sent } = one
    const json = JSON.stringify({ record, before, sent })
    const bytes = json.length
    if (his.bytes + bytes > MOST_BYTES) {
      his.hasMore = true
      return []
    }
    his.bytes += bytes
    // A copy: what was cut out of a long text would keep all of it.
    const held = { ...one, ...JSON.parse(json) }
    sizes.set(held, { his, bytes })
    return [held]
  })
  if (kept.length > 0) held.set(founder, his)
  return kept
}

/** Gives whether there was no room for others. */
export function letGo(happenings: readonly Happening[]): boolean {
  let hadMore = false
  for (const one of happenings) {
    const { his, bytes } = sizes.get(one) ?? {}
    if (!his || !bytes) continue
    sizes.delete(one)
    his.bytes -= bytes
    hadMore ||= his.hasMore
    his.hasMore = false
  }
  for (const [founder, { bytes }] of held) if (bytes === 0) held.delete(founder)
  return hadMore
}
