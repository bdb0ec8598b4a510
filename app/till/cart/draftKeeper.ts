import { newLocalId } from '../../../common/records/ids'
import { posScopeKey } from '../../data/tillScope'
import { lsColon } from '../../foundation/slot'
import type { TillScope } from '../screen/tillStore'

/** A till that has just closed gives up its name a moment later. */
const CLOSING_MS = 250

/** The name under which an open till writes the draft. No two open tills have the same. */
export interface DraftKeeper {
  name: string
  release(): void
}

/** The name of the till that wrote the draft, and with it its bill, if that till is gone. Otherwise a new one. */
export async function becomeDraftKeeper(scope: TillScope, former: string): Promise<DraftKeeper> {
  const atOnce = await takeName(scope, former)
  if (atOnce) return atOnce
  await new Promise(resolve => setTimeout(resolve, CLOSING_MS))
  return (await takeName(scope, former)) ?? becomeDraftKeeper(scope, newLocalId())
}

/** The browser frees a lock also when its window crashes. Null while another till has it. */
function takeName(scope: TillScope, name: string): Promise<DraftKeeper | null> {
  return new Promise(answer => {
    const withoutLock = () => answer({ name, release: () => {} })
    if (!navigator.locks) return withoutLock()
    navigator.locks
      .request(lsColon(`pos:keeper:${posScopeKey(scope)}:${name}`), { ifAvailable: true }, lock =>
        lock ? new Promise<void>(release => answer({ name, release })) : answer(null),
      )
      .catch(withoutLock)
  })
}
