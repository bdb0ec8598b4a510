import { presentAsker } from '../database/askers'
import type { Happening } from './notices'

/** Of one founder's shops. */
const MOST_BYTES = 50_000_000
/** Of each shop there is room for as much all the same: nobody silences his employer by what he does in a shop of his own. */
const LEAST_BYTES = 200_000

const held = new Map<string, number>()
const sizes = new WeakMap<Happening, { holders: string[]; bytes: number }>()
/** The businesses of which something had no room. */
const cutShort = new Set<number>()

/**
 * What has happened stays in memory until owners were told of it, and more can happen in a second than is told in a minute.
 * Gives those for which there is room.
 */
export function hold(happenings: readonly Happening[]): Happening[] {
  const founder = presentAsker()
  return happenings.flatMap(one => {
    const { record, before, sent } = one
    const json = JSON.stringify({ record, before, sent })
    const bytes = json.length
    const shop = `${founder} business ${record.business_id}`
    const wouldHold = (who: string) => (held.get(who) ?? 0) + bytes
    if (wouldHold(founder) > MOST_BYTES && wouldHold(shop) > LEAST_BYTES) {
      cutShort.add(record.business_id)
      return []
    }
    const holders = [founder, shop]
    for (const who of holders) held.set(who, wouldHold(who))
    // A copy: what was cut out of a long text would keep all of it.
    const kept = { ...one, ...JSON.parse(json) }
    sizes.set(kept, { holders, bytes })
    return [kept]
  })
}

export function letGo(happenings: readonly Happening[]): void {
  for (const one of happenings) {
    const { holders = [], bytes = 0 } = sizes.get(one) ?? {}
    sizes.delete(one)
    for (const who of holders) {
      const left = (held.get(who) ?? 0) - bytes
      if (left > 0) held.set(who, left)
      else held.delete(who)
    }
  }
}

/** Whether there was no room for others. Its owners are to hear so once. */
export const hadMore = (businessId: number): boolean => cutShort.delete(businessId)
