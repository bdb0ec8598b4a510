/*
 * Shows a lock key while the till has a cashier, and locks only on a second press. The first one
 * turns the key into a question, which is withdrawn after 3 seconds.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { lock } from '../../ui/controls/icons'
import type { Till } from '../screen/tillStore'
import { lockTill } from './registerFlows'

const CONFIRM_MS = 3000

/** The key with which a cashier leaves the till for a while. Pressed once by accident, it does nothing. */
export function CashierLock({ till }: { till: Till }) {
  const cashier = useStore(till, state => state.cashier)
  const [isAsking, setAsking] = useState(false)
  useEffect(() => {
    if (!isAsking) return
    const timer = setTimeout(setAsking, CONFIRM_MS, false)
    return () => clearTimeout(timer)
  }, [isAsking])
  if (!cashier) return null

  function press() {
    // In this call isAsking keeps the value with which the key was drawn, so the next line is not
    // affected by setAsking: false on the first press, true on the second.
    setAsking(!isAsking)
    if (isAsking) lockTill(till)
  }
  return (
    <Button
      variant={isAsking ? 'accent-soft' : 'quiet'}
      title={isAsking ? 'Tap again to confirm lock' : 'Lock POS (PIN required to resume)'}
      aria-label={isAsking ? 'Confirm lock POS' : 'Lock POS'}
      onClick={press}
    >
      <Icon of={lock} size={16} />
      {isAsking ? 'Confirm?' : 'Lock'}
    </Button>
  )
}
