import { newLocalId } from '../../../common/records/ids'
import { posScopeKey } from '../../data/tillScope'
import { lsColon } from '../../foundation/slot'
import { takeForWindow } from '../../foundation/takeForWindow'
import type { TillScope } from '../screen/tillStore'

/** The name under which an open till writes the draft. No two open tills have the same. */
interface DraftKeeper {
  name: string
  /** The tills whose bills are now this one's. */
  gone: string[]
  release(): void
}

/** Takes a new name, and those of the `former` ones whose tills are gone. Without locks all tills are one. */
export async function becomeDraftKeeper(scope: TillScope, former: readonly string[]): Promise<DraftKeeper> {
  if (!navigator.locks) return { name: '', gone: [...former], release: () => {} }
  const name = newLocalId()
  const take = (one: string) => takeForWindow(lsColon(`pos:keeper:${posScopeKey(scope)}:${one}`))
  const [own, ...others] = await Promise.all([name, ...former].map(take))
  return {
    name,
    gone: former.filter((_, at) => others[at]),
    release() {
      for (const release of [own, ...others]) release?.()
    },
  }
}
