import { Popover } from '@base-ui/react/popover'
import { lazy, Suspense } from 'react'
import { Icon } from '../../controls/Icon'
import { calendar } from '../../controls/icons'
import { LoadingArea } from '../../controls/Spinner'
import { usePopupLayer } from '../../layers/usePopupLayer'
import type { CalendarProps } from './Calendar'

const Calendar = lazy(() => import('./Calendar'))

/** The end of a field for days. */
export function CalendarButton({ disabled, onPick, ...days }: CalendarProps & { disabled?: boolean }) {
  const popup = usePopupLayer()
  function pick(start: string, end: string) {
    popup.onOpenChange(false)
    onPick(start, end)
  }
  return (
    <Popover.Root {...popup}>
      <Popover.Trigger className="ui-input__end shrink-0" aria-label="Open calendar" disabled={disabled}>
        <Icon of={calendar} />
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner className="ui-popup-place" align="end" sideOffset={4}>
          <Popover.Popup className="ui-popup p-2" aria-label="Calendar">
            {/* The size of a month, so that nothing jumps when its code has come. */}
            <div className="grid min-h-[calc(7*var(--ui-control)+28px)] w-[calc(7*var(--ui-control))]">
              <Suspense fallback={<LoadingArea />}>
                <Calendar {...days} onPick={pick} />
              </Suspense>
            </div>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}
