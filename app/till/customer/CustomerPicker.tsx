/*
 * Lists the customers that match the text behind the "@" and lets one be tapped onto the bill. The
 * store holds the typed text, the mark and the waiting credit sale; the text is debounced,
 * searched through a live query and kept in `shown` until the next result arrives. A full mobile
 * number that nobody has opens the form for a new customer by itself. Picking a card goes through
 * `selectCustomer`, which also resumes what was waiting.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { tenDigitMobile } from '../../../common/customers/mobile'
import { formatRupeesCompact } from '../../../common/money'
import type { Customer } from '../../data/customers/findCustomers'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { plus } from '../../ui/controls/icons'
import { useDebounced } from '../../ui/form/useDebounced'
import type { Till } from '../screen/tillStore'
import { creditSalePrompt } from './creditSale'
import { findCustomersFor, markedCustomer, selectCustomer } from './selectCustomer'
import { useCustomerDue } from './useCustomerDue'
import { customerQueryOf, openCustomerForm } from './waiting'

/** Longer than a scanner waits between two characters. */
const SEARCH_AFTER_MS = 80

/** The customers that the text behind the "@" finds, over the cart. */
export function CustomerPicker({ till }: { till: Till }) {
  const typed = useStore(till, state => customerQueryOf(state.entry.searchText))
  const isForCredit = useStore(till, state => state.customerWait?.for === 'creditSale')
  const prompt = useStore(till, state => creditSalePrompt(state.bill))
  // -1 marks no card. The list below clamps it to its last card: a mark of 5 over three cards
  // lights position 2. `enterCustomer` clamps in the same way but turns -1 into the first card, so
  // both must change together.
  const marked = useStore(till, markedCustomer)
  const query = useDebounced(typed, SEARCH_AFTER_MS)
  const { data, error, forms } = useLive(['customers'], () => findCustomersFor(query), query)
  const areComing = forms.status === 'coming'
  // The former list stands until the next one is there.
  const [shown, setShown] = useState(data)
  // Setting state while rendering makes React render again at once, before the old list is
  // painted. The comparison ends the loop: on the next pass `data` and `shown` are the same.
  if (data && data !== shown) setShown(data)

  const isNewNumber = data?.length === 0 && !areComing && query === typed && tenDigitMobile(query) !== null
  // Opening the form changes the store, which must not happen during a render. `openCustomerForm`
  // takes the wait off the till before it clears the search; the other way round,
  // `followCustomerWait` would see the "@" go and cancel the credit sale.
  useEffect(() => {
    if (isNewNumber) openCustomerForm(till, query)
  }, [till, isNewNumber, query])

  const none = query ? `No customer for “${query}”` : 'No customers yet'
  return (
    <section className="till-results" data-full="true" aria-label="Customers">
      <header className="flex flex-wrap items-center gap-x-3 gap-y-2 px-3.5 pt-3">
        <h2 className="min-w-0 flex-1 font-semibold">
          {isForCredit ? 'Credit sale — choose customer' : 'Customers'}
        </h2>
        <Button variant="quiet" size="lg" onClick={() => openCustomerForm(till, typed)}>
          <Icon of={plus} />
          Add New Customer
        </Button>
        {isForCredit && (
          <p role="status" className="w-full rounded-control bg-info-soft px-3 py-2 text-info text-sm">
            <b className="font-semibold">{prompt}</b>
            {!!shown?.length && (
              <span className="hidden pointer-fine:block">
                Use arrow keys to select and Enter to confirm.
              </span>
            )}
          </p>
        )}
      </header>
      {shown?.length && !error ? (
        <ul className="till-results__grid">
          {shown.map((customer, position) => (
            <CustomerCard
              key={keyOf(customer)}
              customer={customer}
              isMarked={position === Math.min(marked, shown.length - 1)}
              onPick={() => selectCustomer(till, customer)}
            />
          ))}
        </ul>
      ) : (
        <p className="wrap-anywhere px-4 py-10 text-center text-muted">
          {error ?? (shown && (areComing ? 'The customers are on their way to this device.' : none))}
        </p>
      )}
    </section>
  )
}

interface CustomerCardProps {
  customer: Customer
  isMarked: boolean
  onPick: () => void
}

/**
 * Each card reads its own due, so the list can appear before the amounts do. Unknown, zero and
 * overpaid balances leave the line blank. A customer saved with his number as the name shows that
 * number once, with "No name" under it.
 */
function CustomerCard({ customer, isMarked, onPick }: CustomerCardProps) {
  const { data: due } = useCustomerDue(keyOf(customer))
  return (
    <li className="till-card" data-focused={isMarked || undefined}>
      <button type="button" className="till-card__main" aria-current={isMarked || undefined} onClick={onPick}>
        <span className="till-card__name wrap-anywhere">{customer.customer_name || 'Unnamed Customer'}</span>
        <span className="till-card__code">
          {customer.phone === customer.customer_name ? 'No name' : customer.phone || 'No mobile'}
        </span>
        {/* Keeps its line while the due is being read: nothing jumps under a finger. */}
        <span className="min-h-lh font-semibold text-warn tabular-nums">
          {due != null && due > 0 && `Due ${formatRupeesCompact(due)}`}
        </span>
      </button>
    </li>
  )
}
