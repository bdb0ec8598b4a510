/*
 * Frames the time clock cards as a panel section, with the number of people who have a card as its
 * count.
 */
import { TimeClockCards } from '../../backoffice/attendance/TimeClockCards'
import { readTimeClock, TIME_CLOCK_KINDS } from '../../data/timecards/timeClock'
import { clock } from '../../ui/controls/icons'
import type { Till } from '../screen/tillStore'
import { PanelSection } from './PanelSection'
import { usePanelData } from './usePanelData'

export function TimeClockSection({ till }: { till: Till }) {
  const { data, error } = usePanelData(till, 'time clock', TIME_CLOCK_KINDS, readTimeClock)
  // Undefined until the data is there, which leaves the count blank instead of showing 0.
  const present = data?.people.filter(({ card }) => card).length
  return (
    <PanelSection
      icon={clock}
      title="Time clock"
      name="Time clock — clock in and out"
      count={present}
      actions={null}
    >
      <TimeClockCards variant="posCart" data={data} error={error} />
    </PanelSection>
  )
}
