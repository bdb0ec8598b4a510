import { Popover } from '@base-ui/react/popover'
import { lazy, type ReactNode, Suspense } from 'react'
import { Icon } from '../../controls/Icon'
import { calendar } from '../../controls/icons'
import { LoadingArea } from '../../controls/Spinner'
import { usePopupLayer } from '../../layers/usePopupLayer'
import type { CalendarProps } from './Calendar'

const Calendar = lazy(() => import('./Calendar'))

interface CalendarButtonProps extends CalendarProps {
  /** The label of a field in a row, which tells its calendar from those of the other rows. */
  of?: ReactNode
  disabled?: boolean
}

/** The end of a field for days. */
export function CalendarButton({ of, disabled, onPick, ...days }: CalendarButtonProps) {
  const popup = usePopupLayer()
  const whose = typeof of === 'string' ? ` for ${of}` : ''
  function pick(start: string, end: string) {
    popup.onOpenChange(false)
    onPick(start, end)
  }
  return (
    <Popover.Root {...popup}>
      <Popover.Trigger
        className="ui-input__end shrink-0"
        aria-label={`Open calendar${whose}`}
        disabled={disabled}
      >
        <Icon of={calendar} />
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner className="ui-popup-place" align="end" sideOffset={4}>
          <Popover.Popup className="ui-popup p-2" aria-label={`Calendar${whose}`}>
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
