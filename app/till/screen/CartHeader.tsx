/*
 * Draws the head of the till: the sale being edited, the customer, the sum with its breakdown and
 * the buttons for the whole bill. The parts read the till's store themselves and draw again when
 * their piece of it changes. They hold no state of their own; a press changes the bill or opens a
 * layer through the store, and the new figures come back the same way. With an empty cart, the
 * last bill takes the place of the sum and the buttons go.
 */
import './billHead.css'
import { useStore } from 'zustand'
import { formatAmount, formatQuantity, toRupees } from '../../../common/money'
import { Icon } from '../../ui/controls/Icon'
import { edit, lock } from '../../ui/controls/icons'
import { Kbd } from '../../ui/controls/Kbd'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { openBillHistory } from '../bills/openBills'
import { computeBillTotals, withoutDiscount } from '../cart/bill'
import { cancelEdit, selectLine, takeBackPayment } from '../cart/operations'
import { PosCustomerCard } from '../customer/PosCustomerCard'
import { openCustomerForm } from '../customer/waiting'
import { handleHoldBill } from '../held/holding'
import { PRECISE_POINTER } from '../keypad/functionKeys'
import { recheckHold, startRecheck } from '../recheck/checking'
import { AddStockKey } from '../stock/AddStockKey'
import { openWarranty } from '../warranty/warranty'
import { showTillToast } from './feedback'
import { LastBillLine } from './LastBillLine'
import { openLayer } from './openLayers'
import { changeBill, type Till } from './tillStore'

const money = (cents: number) => formatAmount(toRupees(cents))

/** What the customer pays, how it comes about, and what can be done with the whole bill. */
export function CartHeader({ till }: { till: Till }) {
  const bill = useStore(till, state => state.bill)
  // Reduced to a yes or no, so swapping one last bill for another does not redraw the whole head.
  const hasLastBill = useStore(till, state => state.feeds.lastBill !== null)
  const hasLines = bill.lines.length > 0
  // A customer or an edited sale keeps the head on the page even when the cart is empty, so the
  // customer's card and the Cancel of a numbered sale stay within reach.
  if (!hasLines && !hasLastBill && !bill.customer && !bill.editingSale) return null
  return (
    <header className="till-head">
      {bill.editingSale?.sale_number && (
        <EditingSale till={till} number={String(bill.editingSale.sale_number)} />
      )}
      {bill.customer && <PosCustomerCard till={till} customer={bill.customer} />}
      {(hasLines || hasLastBill) && (
        <div className="till-sum">{hasLines ? <Totals till={till} /> : <LastBillLine till={till} />}</div>
      )}
      {hasLines && <BillActions till={till} />}
    </header>
  )
}

function Totals({ till }: { till: Till }) {
  const bill = useStore(till, state => state.bill)
  // Used as the key of the discount fact below: when the mark changes, React mounts that fact anew
  // instead of updating it.
  const newDiscount = useStore(till, state => state.marks.bill?.at)
  // Worked out from the bill at each draw and not stored, so the figures cannot lag behind the
  // lines.
  const totals = computeBillTotals(bill)
  const { totalCents, subtotalCents, lineDiscountsCents, paidCents, remainingCents, surplusCents } = totals
  const hasDiscount = bill.discountCents > 0
  // After a part payment the large figure becomes what is left to pay or to give back, whichever
  // is greater, and the full total moves down to the facts. A bill of 1,000 with 400 paid shows
  // "Rem" and 600.
  const isSplit = bill.partialPayments.length > 0
  // Takes effect at once, without asking, so the toast is what tells the cashier that the press
  // removed something.
  function removeDiscount() {
    changeBill(till, withoutDiscount)
    showTillToast('Discount removed')
  }
  return (
    <>
      {/* Pressed, it frees the selected line: the next command is for the whole bill. */}
      <button
        type="button"
        className="till-total"
        title="Click to deselect items"
        onClick={() => selectLine(till, null)}
      >
        {isSplit ? (
          <small>{surplusCents > 0 ? 'Give back ' : 'Rem '}</small>
        ) : (
          <span className="sr-only">TOTAL: </span>
        )}
        <small>Rs. </small>
        {money(isSplit ? Math.max(remainingCents, surplusCents) : totalCents)}
      </button>
      <div className="till-facts">
        {subtotalCents !== totalCents && <Fact name="Sub" value={money(subtotalCents)} isMinor />}
        {lineDiscountsCents > 0 && <Fact name="Item disc" value={`−${money(lineDiscountsCents)}`} isMinor />}
        {hasDiscount && (
          <Fact
            key={newDiscount}
            name="Disc"
            value={`−${money(bill.discountCents)}`}
            hint="Click to remove discount"
            onPress={removeDiscount}
          />
        )}
        {bill.taxCents > 0 && (
          <Fact
            name="Tax"
            value={money(bill.taxCents)}
            hint="Click to set tax and charges"
            onPress={() => openLayer(till, 'charges', { field: 'tax' })}
          />
        )}
        {isSplit && (
          <>
            <Fact name="Total" value={money(totalCents)} />
            <Fact
              name="Paid"
              value={money(paidCents)}
              hint="Click to take back the last payment"
              onPress={() => takeBackPayment(till)}
            />
          </>
        )}
        <Fact name="Items" value={formatQuantity(bill.lines.length)} />
      </div>
    </>
  )
}

interface FactProps {
  name: string
  /**
   * Already formatted, with its minus sign where it has one; it is shown as it is.
   */
  value: string
  /** Left out where there is little room. */
  isMinor?: boolean
  /**
   * Shown only together with onPress, as a fact that cannot be pressed gets no title.
   */
  hint?: string
  onPress?: () => void
}

function Fact({ name, value, isMinor, hint, onPress }: FactProps) {
  const content = (
    <>
      <span>{name}</span> <b>{value}</b>
    </>
  )
  // Without an action it is a plain block, so the keyboard does not stop at it. The minor mark is
  // set only in this form; a fact that can be pressed ignores it.
  if (!onPress)
    return (
      <div className="till-fact" data-minor={isMinor}>
        {content}
      </div>
    )
  return (
    <button type="button" className="till-fact" title={hint} onClick={onPress}>
      {content}
    </button>
  )
}

/**
 * Drawn only while the bill has lines. Tokens and Close also need an open register, because both
 * belong to the register and not to the bill.
 */
function BillActions({ till }: { till: Till }) {
  // The key hints depend on the kind of pointer: a device without a precise one is taken to have
  // no keyboard, and its buttons show no keys.
  const hasKeyboard = useMediaQuery(PRECISE_POINTER)
  const isRegisterOpen = useStore(till, state => state.register.isOpen)
  // Changes only the look and the title of the Close button; a press does the same with or without
  // the reminder.
  const remindsCashOut = useStore(till, state => state.remindCashOut)
  // The Recheck button is offered when there is no hold, or when the hold is that a recheck is
  // required. Any other hold hides it.
  const hold = useStore(till, recheckHold)
  return (
    <div className="till-acts">
      <button
        type="button"
        title="Add discount to the bill (%)"
        onClick={() => openLayer(till, 'billDiscount')}
      >
        Discount {hasKeyboard && <Kbd>%</Kbd>}
      </button>
      <button
        type="button"
        title="Add charges (delivery, packing, etc.)"
        onClick={() => openLayer(till, 'charges', { field: 'name' })}
      >
        Charges
      </button>
      <button
        type="button"
        title="Hold current bill (F3) — open held list when cart is empty"
        onClick={() => handleHoldBill(till)}
      >
        Hold bill {hasKeyboard && <Kbd>F3</Kbd>}
      </button>
      {isRegisterOpen && (
        <button type="button" title="Exchange tokens (F4)" onClick={() => openBillHistory(till, 'tokens')}>
          Tokens {hasKeyboard && <Kbd>F4</Kbd>}
        </button>
      )}
      <button
        type="button"
        title="Add warranty to the selected item (or last added item)"
        onClick={() => openWarranty(till)}
      >
        Warranty
      </button>
      {(!hold || hold === 'required') && (
        <button type="button" onClick={() => startRecheck(till)}>
          Recheck
        </button>
      )}
      <button type="button" title="Add a new customer" onClick={() => openCustomerForm(till)}>
        New customer
      </button>
      <AddStockKey till={till} />
      {/* It ends the day, not the bill. */}
      {isRegisterOpen && (
        <button
          type="button"
          className="ml-auto"
          data-reminder={remindsCashOut}
          title={
            remindsCashOut
              ? 'Cash sales are above Rs. 50,000 — take a cash out, then close (F5)'
              : 'Close cash register (F5)'
          }
          onClick={() => openLayer(till, 'cashRegister', { mode: 'close' })}
        >
          <Icon of={lock} size={16} />
          Close {hasKeyboard && <Kbd>F5</Kbd>}
        </button>
      )}
    </div>
  )
}

/**
 * Tells the cashier that paying will change an existing sale. The number comes as text because the
 * caller converts it, and a sale without a number does not get this bar.
 */
function EditingSale({ till, number }: { till: Till; number: string }) {
  return (
    <div
      className="till-editing"
      title="Completing payment will update this sale instead of creating a new one"
    >
      <Icon of={edit} size={16} />
      <span>Editing sale #{number}</span>
      <button type="button" title="Cancel edit and clear cart" onClick={() => cancelEdit(till)}>
        Cancel
      </button>
    </div>
  )
}
