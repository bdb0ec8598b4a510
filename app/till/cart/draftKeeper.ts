import { newLocalId } from '../../../common/records/ids'
import { posScopeKey } from '../../data/tillScope'
import { lsColon } from '../../foundation/slot'
import type { TillScope } from '../screen/tillStore'

/** A till that has just closed gives up its name a moment later. */
const CLOSING_MS = 1000

/** The name under which an open till writes the draft. No two open tills have the same. */
interface DraftKeeper {
  name: string
  /** The tills whose bills are now this one's. */
  gone: string[]
  release(): void
}

type Release = () => void

/** Takes a new name, and those of the `former` ones whose tills are gone. Without locks all tills are one. */
export async function becomeDraftKeeper(scope: TillScope, former: readonly string[]): Promise<DraftKeeper> {
  if (!navigator.locks) return { name: '', gone: [...former], release: () => {} }
  const name = newLocalId()
  const [own, ...others] = await Promise.all([name, ...former].map(one => takeName(scope, one)))
  return {
    name,
    gone: former.filter((_, at) => others[at]),
    release() {
      for (const release of [own, ...others]) release?.()
    },
  }
}

/** The browser frees a lock also when its window crashes. Null while another till has it. */
function takeName(scope: TillScope, name: string): Promise<Release | null> {
  return new Promise(answer => {
    const ask = (options: LockOptions) =>
      navigator.locks.request(lsColon(`pos:keeper:${posScopeKey(scope)}:${name}`), options, lock =>
        lock ? new Promise<void>(release => answer(release)) : answer(null),
      )
    ask({ signal: AbortSignal.timeout(CLOSING_MS) })
      // A busy device may have used up the time by itself.
      .catch(() => ask({ ifAvailable: true }))
      .catch(() => answer(() => {}))
  })
}
