import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsUnderscore } from '../../foundation/slot'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import type { Till } from '../screen/tillStore'
import { STACKED } from '../screen/usePanels'

const dismissed = deviceSetting(lsUnderscore('payment_guide_dismissed'), stored => stored === true)
const SHOWN_MS = 5000

/** How the keys work, for the first bill. Closed by hand it never comes back on this device. */
export function PaymentGuide({ till }: { till: Till }) {
  const hasLines = useStore(till, ({ bill }) => bill.lines.length > 0)
  const [isOpen, setIsOpen] = useState(() => !dismissed.read())
  // On a phone it lies over the bill's lower edge, and gives way to whatever needs that room.
  const isStacked = useMediaQuery(STACKED)
  const hasRoom = useStore(
    till,
    ({ bill, layers }) => !isStacked || (bill.lines.length < 3 && layers.length === 0),
  )
  const isShown = hasLines && isOpen && hasRoom
  useEffect(() => {
    if (!isShown) return
    const timer = setTimeout(setIsOpen, SHOWN_MS, false)
    return () => clearTimeout(timer)
  }, [isShown])
  useEffect(
    () =>
      till.subscribe(({ bill }, former) => {
        if (former.bill.lines.length > 0 && bill.lines.length === 0) setIsOpen(false)
      }),
    [till],
  )
  if (!isShown) return null
  return (
    <div className="till-pay__guide" role="note">
      <span>• Tap to complete sale</span>
      <span>• Choose how to give the bill after payment</span>
      <IconButton
        name="Close guide"
        icon={close}
        onClick={() => {
          setIsOpen(false)
          dismissed.write(true)
        }}
      />
    </div>
  )
}
