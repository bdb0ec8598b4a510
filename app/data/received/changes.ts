import { isBlank } from '../../../common/text/cleanText'
import { syncTimestampToIdbUpdatedAt } from '../../../common/time/time'

/** The first time that is there, as it is stored; now when none is. */
export function firstIsoTimestamp(...times: unknown[]): string {
  return syncTimestampToIdbUpdatedAt(times.find(time => !isBlank(time)))
}
