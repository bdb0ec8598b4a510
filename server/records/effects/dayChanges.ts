import type { ShopRecord } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'

/** Each evening looks at those that came since. */
const MOST_CHANGES = 20

/**
 * What somebody does to a record in one day is one change, which knows what it was `before`: no crowd of changes hides
 * the first. The newest stands last.
 */
export function withDayChange(
  records: RecordWriter,
  { business_id }: ShopRecord,
  stored: unknown,
  by: number,
  before: Fields = {},
): Fields[] {
  const day = records.time.toISOString().slice(0, 10)
  const changes = readStoredList<Fields>(stored)
  const isSame = (one: Fields) => one.by === by && one.day === day
  const first = changes.find(isSame) ?? { no: records.lastNumber(business_id) + 1, by, day, ...before }
  return [...changes.filter(one => !isSame(one)), first].slice(-MOST_CHANGES)
}
