import { FIRST_KINDS } from '../../../common/records/firstKinds'
import { KINDS } from '../../../common/records/kinds'
import { Refusal } from '../../../common/refusal'
import { type Reading, useReading } from '../../foundation/reading/useReading'
import type { StoredKind } from './changes'
import { followStored } from './followStored'
import { useRecordsComing } from './useRecordsComing'

const comesLater = (kind: StoredKind) => kind in KINDS && !FIRST_KINDS.some(first => first === kind)

const UNREADABLE = 'The data on this device could not be read. Nothing was changed.'

/**
 * What `read` finds in the local database, read again after commits of these kinds in any window. `read` asks no
 * cache and throws when it fails. `asked` is whatever else it depends on, as plain data: when that changes, or the
 * branch does, the former answer is gone at once. A costly read takes `restMs` between two commits that it follows.
 *
 *     const { data = [], forms } = useLive(['expenses'], () => listExpenses(from, to), [from, to])
 */
export function useLive<Data>(
  kinds: readonly StoredKind[],
  read: () => Promise<Data>,
  asked?: unknown,
  restMs?: number,
): Reading<Data> {
  const reading = useReading<Data>(JSON.stringify([kinds, asked]), {
    follow: readAgain => followStored(kinds, readAgain, restMs),
    async read() {
      try {
        return { data: await read() }
      } catch (error) {
        if (error instanceof Refusal) return { error: error.message }
        console.error(`Failed to read ${kinds.join(', ')}:`, error)
        return { error: UNREADABLE }
      }
    },
  })
  const { data, forms } = reading
  // Nobody is invited to enter anew what the shop has long had.
  const areComing = useRecordsComing(
    Array.isArray(data) && data.length === 0,
    kinds.some(comesLater) ? 'books' : 'goods',
  )
  return areComing && forms.status === 'ready'
    ? { ...reading, forms: { ...forms, status: 'coming' } }
    : reading
}
