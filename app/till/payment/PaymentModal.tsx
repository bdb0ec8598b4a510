import { CreditScreen } from '../customer/CreditScreen'
import { CREDIT_METHOD, canOwe } from '../customer/creditSale'
import './payment.css'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { formatRupeesCompact, readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { RARE_METHODS } from '../../../common/register/methodAccounts'
import { settle } from '../../../common/sale/newSale'
import { applyPayments } from '../../../common/sale/payments'
import { Button } from '../../ui/controls/Button'
import { type Bill, computeBillTotals } from '../cart/bill'
import { describeHandBack } from '../cart/handBack'
import { FigureField } from '../entry/FigureField'
import { TillSheet } from '../entry/TillSheet'
import { usePress } from '../keypad/usePress'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { changeOf, describeOwed, paidBackBeside, splitTokenRest, type TokenRest } from '../tokens/tokenRest'
import { asPaidHere } from './confirmMethod'
import { MethodIcon } from './MethodIcon'
import { payBill } from './payBill'
import { isCode, opensDrawer } from './paymentKeys'
import { openCashDrawer } from './printing'

const TOO_LITTLE =
  'Paid amount must be greater than or equal to total amount. To pay in parts, type a part in the search bar and press its payment key.'

const BARCODE = 'This is a bar code, not an amount. Nothing was paid.'

const CASH = { method_code: 'cash', method_name: 'Cash', method_icon: '💵' }

type DialogMethod = typeof CASH

/** Whatever keys the shop has set up: here a customer can also pay in a way that is rarely asked for. */
const PAYMENT_DIALOG_METHODS: readonly DialogMethod[] = [
  CASH,
  { method_code: 'card', method_name: 'Card', method_icon: '💳' },
  { method_code: 'credit_card', method_name: 'Credit Card', method_icon: '💳' },
  CREDIT_METHOD,
  ...RARE_METHODS,
]

const money = (cents: number) => formatRupeesCompact(toRupees(cents))

/** Takes the payment step by step, for whoever doesn't use the keys. Enter alone takes the exact amount in cash. */
export function PaymentModal({ till }: { till: Till }) {
  const bill = useStore(till, state => state.bill)
  const [paid, setPaid] = useState<number | null>(null)
  const [isAskingWhoOwes, setAskingWhoOwes] = useState(false)
  const paidHere = asPaidHere(bill)
  const { totalCents, remainingCents: dueCents } = computeBillTotals(paidHere)
  const paidCents = paid === null ? dueCents : toCents(paid)
  const isShort = paidCents < dueCents
  const isBarcode = paid !== null && paidCents !== dueCents && isCode(String(paid))
  // Goods that came back can be worth more than the new ones.
  const back = useTokenRest(till, bill, -totalCents)
  const inCash = { method: CASH.method_code, amount: toRupees(paidCents) }
  const payments = applyPayments([...paidHere.partialPayments, inCash], totalCents)
  const change = totalCents < 0 ? back.change : readCents(settle({ payments }, totalCents).change_amount)
  const changeCents = isBarcode ? 0 : change
  const isRefused = isShort || isBarcode
  const close = () => closeLayer(till, 'payment')

  // The keys beside it can hold the bill or clear it.
  const isGone = bill.lines.length === 0
  useEffect(() => {
    if (isGone) closeLayer(till, 'payment')
  }, [till, isGone])

  function pay(method: DialogMethod, withReceipt: boolean) {
    // A second key may come up after the first has paid.
    if (!till.getState().layers.some(({ name }) => name === 'payment')) return
    // The field says that it is too little: the drawer must not be booked with more than it got.
    if (method === CASH && isRefused) return
    const isOwed = computeBillTotals(bill).remainingCents > 0
    if (method === CREDIT_METHOD && isOwed && !canOwe(till.getState().bill.customer))
      return setAskingWhoOwes(true)
    close()
    void payBill(till, {
      method,
      // Whether an online order is paid here at all is asked after this form.
      ...(method === CASH && paid !== null && { tenderCents: paidCents }),
      withReceipt,
    })
  }

  function confirm() {
    if (isRefused) return
    void openCashDrawer({ isQuiet: true })
    pay(CASH, true)
  }

  if (isAskingWhoOwes)
    return <CreditScreen till={till} onClose={close} onChosen={() => pay(CREDIT_METHOD, true)} />
  return (
    <TillSheet
      till={till}
      title="Process Payment"
      onClose={close}
      onSubmit={confirm}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button type="submit" size="lg">
            Confirm Payment
          </Button>
        </>
      }
    >
      <div className="till-paid__change">
        Total Amount <strong>{money(totalCents < 0 ? -back.total : Math.min(totalCents, dueCents))}</strong>
      </div>
      <FigureField
        autoFocus
        label="Paid Amount"
        placeholder={toRupees(dueCents).toLocaleString('en-US', { minimumFractionDigits: 2 })}
        value={paid}
        onChange={setPaid}
        fault={isBarcode ? BARCODE : isShort && TOO_LITTLE}
        help={[changeCents > 0 && `Change: ${money(changeCents)}`, back.others].filter(Boolean).join(' · ')}
      />
      <fieldset className="ui-field">
        <legend className="ui-field__label mb-1.25">Payment method</legend>
        <div className="grid grid-cols-3 gap-2">
          {PAYMENT_DIALOG_METHODS.map(method => (
            <DialogKey
              key={method.method_code}
              method={method}
              isRefused={method === CASH && isRefused}
              pay={pay}
            />
          ))}
        </div>
      </fieldset>
    </TillSheet>
  )
}

/** Of tokens that are worth more than the new goods: what leaves the drawer, goes back otherwise, and is settled in all. */
function useTokenRest(till: Till, bill: Bill, restCents: number) {
  const [rest, setRest] = useState<TokenRest | null>(null)
  const hasToken = restCents > 0 && bill.lines.some(line => line.exchange_token_id)
  useEffect(() => {
    let isOver = false
    const show = (found: TokenRest) => !isOver && setRest(found)
    // Why it cannot be told is said once somebody pays.
    if (hasToken) splitTokenRest(bill, restCents, CASH.method_code).then(show, () => {})
    return () => {
      isOver = true
    }
  }, [bill, restCents, hasToken])
  if (!hasToken) return { change: restCents, total: restCents, others: '' }
  if (!rest) return { change: 0, total: restCents, others: '' }
  return {
    change: changeOf(rest, bill),
    total: sumOf([...rest.money.values()], share => share) + rest.owedCents,
    others: [describeHandBack(till, paidBackBeside(rest, bill), bill), describeOwed(rest)]
      .filter(Boolean)
      .join(' · '),
  }
}

interface DialogKeyProps {
  method: DialogMethod
  /** The drawer stays closed. */
  isRefused: boolean
  pay: (method: DialogMethod, withReceipt: boolean) => void
}

/** Tapped it pays and prints, held it pays without paper, like the keys beside the bill. */
function DialogKey({ method, isRefused, pay }: DialogKeyProps) {
  const press = usePress({
    onDown: () => !isRefused && opensDrawer(method) && void openCashDrawer({ isQuiet: true }),
    // The end of a touch clicks whatever lies there by then, so the next dialog comes after it.
    onPress: () => setTimeout(pay, 0, method, true),
    onHold: () => pay(method, false),
  })
  return (
    <Button
      variant={method === CASH ? 'accent-soft' : 'quiet'}
      size="lg"
      className="till-pay__method"
      {...press}
    >
      <MethodIcon method={method} />
      {method.method_name}
    </Button>
  )
}
