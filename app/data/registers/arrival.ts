/**
 * What this device has of the records that went to the server: all of them, all but some that are still on their way,
 * those of some time ago because the server is out of reach, or only a part, because a download was cut off or the rest
 * cannot be stored here.
 */
export type Arrival = 'complete' | 'arriving' | 'unreachable' | 'cutOff'

/** How long a connection that is not there may take. Without it nothing waits for one. */
interface Patience {
  connectWithinMs?: number
}

let awaitRecords: (patience?: Patience) => Promise<Arrival> = async () => 'unreachable'

/** Sync lies above; the start-up hands over the function that waits a while for what is on its way. */
export function setArrivalSource(source: typeof awaitRecords): void {
  awaitRecords = source
}

export const awaitServerRecords = (patience?: Patience) => awaitRecords(patience)
