import { useEffect, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { card } from '../../ui/controls/icons'
import { showTillToast } from '../screen/feedback'
import type { Till, TillState } from '../screen/tillStore'
import { askForCustomer } from './waiting'

/** Until then the digits may be the beginning of a code. */
const OFFER_AFTER_MS = 2000

function typedAmountOf({ bill, entry }: TillState): string {
  const text = entry.searchText.trim()
  const isAmount = /^\d{1,7}([.,]\d{1,2})?$/.test(text) && /[1-9]/.test(text)
  return isAmount && bill.lines.length === 0 ? text : ''
}

/** An amount stands in the bar of an empty till: somebody may have come to pay what he owes. */
export function AddAccountPaymentButton({ till }: { till: Till }) {
  const [amount, setAmount] = useState('')
  // Not through the store's hook: nothing is drawn here for each digit of a code.
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = till.subscribe((state, former) => {
      const typed = typedAmountOf(state)
      if (typed === typedAmountOf(former)) return
      clearTimeout(timer)
      setAmount('')
      if (typed) timer = setTimeout(setAmount, OFFER_AFTER_MS, typed)
    })
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [till])

  function start() {
    askForCustomer(till, { for: 'accountPayment', amount })
    showTillToast('Select the customer for this payment', 4000)
  }

  if (!amount) return null
  return (
    <Button variant="accent-soft" size="lg" className="flex-none" onClick={start}>
      <Icon of={card} />
      Add payment
    </Button>
  )
}
