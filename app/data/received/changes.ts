import { isServerId } from '../../../common/records/ids'
import { isBlank } from '../../../common/text/cleanText'
import { syncTimestampToIdbUpdatedAt } from '../../../common/time/time'

/** Another till relayed the record before the server gave it an id. */
export function isProvisionalId(id: unknown, data?: Record<string, unknown> | null): boolean {
  return data?._p2p_provisional === true || (!isBlank(id) && !isServerId(id))
}

/** The first time that is there, as it is stored; now when none is. */
export function firstIsoTimestamp(...times: unknown[]): string {
  return syncTimestampToIdbUpdatedAt(times.find(time => !isBlank(time)))
}
