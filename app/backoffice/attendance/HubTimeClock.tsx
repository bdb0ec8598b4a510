/*
 * Reads the time clock as a live query and passes both data and error to the hub form of the
 * cards, which draw the loading, failed and empty states themselves.
 */
import { readTimeClock, TIME_CLOCK_KINDS } from '../../data/timecards/timeClock'
import { useLive } from '../../storage/live/useLive'
import { TimeClockCards } from './TimeClockCards'

/** Stands under the tiles of the employees' workspace. */
export function HubTimeClock() {
  const { data, error } = useLive(TIME_CLOCK_KINDS, readTimeClock)
  return (
    <section className="mt-6 grid gap-2" aria-label="Clock In / Out">
      <h2 className="font-semibold">Clock In / Out</h2>
      <TimeClockCards variant="hub" data={data} error={error} />
    </section>
  )
}
