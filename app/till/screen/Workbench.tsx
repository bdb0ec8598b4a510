import { Suspense } from 'react'
import { useStore } from 'zustand'
import { Keypad } from '../keypad/Keypad'
import { PaymentKeys } from '../payment/PaymentKeys'
import { useKeyGrid } from '../payment/useKeyGrid'
import { cancelRecheck, recheckHold, resumeRecheck, startRecheck } from '../recheck/checking'
import { BillRecheckPanel } from './DialogHost'
import type { Till } from './tillStore'

/** Beside the bill: the keys, or what is still to be checked. A bill that waits for its check has no payment keys. */
export function Workbench({ till }: { till: Till }) {
  const hold = useStore(till, recheckHold)
  if (hold === 'running')
    return (
      <Suspense>
        <BillRecheckPanel till={till} />
      </Suspense>
    )
  return (
    <>
      {hold ? <RecheckKeys till={till} isParked={hold === 'parked'} /> : <PaymentKeys till={till} />}
      <Keypad till={till} />
    </>
  )
}

/** As high as the payment keys, so that the keypad stays where the fingers expect it. */
function RecheckKeys({ till, isParked }: { till: Till; isParked: boolean }) {
  return (
    <div className="till-pay" style={useKeyGrid(till)}>
      <div className="till-pay__keys till-pay__keys--words">
        <button
          type="button"
          className="till-pay__key till-pay__key--first"
          onClick={() => (isParked ? resumeRecheck : startRecheck)(till)}
        >
          {isParked ? 'Resume recheck' : 'Check items'}
        </button>
        {!isParked && (
          <button type="button" className="till-pay__key" onClick={() => cancelRecheck(till)}>
            Cancel checking
          </button>
        )}
      </div>
      <div className="till-pay__hint">
        <span>Check all items to continue to payment.</span>
      </div>
    </div>
  )
}
