/*
 * Shows how a payment ended, from the moment the bill is being saved until somebody closes it or
 * it has been idle for ten seconds. The offer it gets as data changes while it is open: without a
 * sale it shows the sums and a way to close, and once the sale is there the buttons to print, send
 * or add a customer appear. Printing, sending and the customer form each hold back the timer that
 * closes it. The sums come ready in cents and are only arranged here.
 */
import './payment.css'
import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { formatRupeesCompact, toRupees } from '../../../common/money'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { maskVoucherCodes } from '../../../common/vouchers/codePattern'
import { Button } from '../../ui/controls/Button'
import { Dialog } from '../../ui/layers/Dialog'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { tellOfPrint } from './completeSale'
import { printReceipt } from './printing'
import type { SaleOffer, Sending } from './saleOffer'
import { useOfferMessages } from './useOfferMessages'

/**
 * Counted from the moment nothing is going on any more, not from the opening.
 */
const SALE_COMPLETE_AUTO_CLOSE_MS = 10_000

interface SaleCompleteOfferProps {
  till: Till
  data: SaleOffer
}

/** What came of the payment: the change, and how the customer gets the receipt. The next scan closes it. */
export function SaleCompleteOffer(props: SaleCompleteOfferProps) {
  // A new bill gets a fresh component, so a print or message still running for the former bill
  // doesn't show on this one.
  return <OfferOfBill key={props.data.billId} {...props} />
}

function OfferOfBill({ till, data }: SaleCompleteOfferProps) {
  // sale is undefined until the bill is saved, and much below depends on that.
  const { billId, sale, saveError, printing, note, toHandBack } = data
  const [isPrinting, setIsPrinting] = useState(false)
  const { canSend, running, send } = useOfferMessages(till, data)
  const isFormOpen = useStore(till, ({ layers }) => layers.some(({ name }) => name === 'saleCustomer'))
  // Keeps the number as it was written, but only if it can be read as a mobile number. Otherwise
  // this is empty and the customer can still be added below.
  const mobile = normalizeSmsPhone(sale?.customer_phone) && sale?.customer_phone
  // A customer who gave no name is known by the number.
  const contact = [...new Set([sale?.customer_name, mobile])].filter(Boolean).join(' · ')
  const done = data.isToCome ? '✓ Bill saved, not paid yet' : '✓ Payment Complete'
  const isNarrow = useMediaQuery('(max-width: 599px)')
  const close = () => closeLayer(till, 'saleComplete')

  // Both the print that came with the payment and one asked for by the button go through here, so
  // either keeps the dialog open and the button busy.
  async function follow(print: Promise<unknown>) {
    setIsPrinting(true)
    await print
    setIsPrinting(false)
  }
  // As an effect event it stays out of the dependencies, so one print is followed once and not
  // again at each render.
  const onPrinting = useEffectEvent(follow)
  useEffect(() => {
    if (printing) void onPrinting(printing)
  }, [printing])

  const onIdle = useEffectEvent(close)
  // While there is no sale, because it is still being saved or could not be, the dialog doesn't
  // close by itself and the message stays readable.
  const isIdle = sale !== undefined && !isPrinting && !running && !isFormOpen
  useEffect(() => {
    if (!isIdle) return
    // Each return to idle starts the full time anew: if the print takes 4 seconds and nothing
    // follows, the dialog closes 14 seconds after that print began.
    const timer = setTimeout(() => onIdle(), SALE_COMPLETE_AUTO_CLOSE_MS)
    return () => clearTimeout(timer)
  }, [isIdle])

  // running names the way that is being sent, so only the button of that way shows that it works.
  const sendButton = (way: Sending['way'], label: string) => (
    <Button variant="quiet" size="lg" busy={running === way} onClick={() => void send({ way })}>
      {running === way ? 'Working…' : label}
    </Button>
  )

  return (
    <Dialog
      size="sm"
      // The next customer's goods may be entered on the keypad beside it. On a phone the change would have no room there.
      place={isNarrow ? 'center' : 'inside'}
      title={saveError ? 'Bill status' : sale ? done : 'Saving bill…'}
      onClose={close}
      takesScans
      footer={
        // Two columns; a last button without a neighbour fills its row.
        <fieldset
          aria-label="Bill actions"
          className="grid w-full min-w-0 grid-cols-2 gap-2 [&>:last-child:nth-child(odd)]:col-span-2"
        >
          {sale && (
            <Button
              variant="quiet"
              size="lg"
              busy={isPrinting}
              onClick={() =>
                void follow(
                  printReceipt(sale, { isAsked: true, isFirst: true }).then(result =>
                    tellOfPrint(till, billId, sale, result),
                  ),
                )
              }
            >
              {isPrinting ? 'Printing…' : 'Print'}
            </Button>
          )}
          {sale && canSend && sendButton('message', 'Message')}
          {sale && sendButton('whatsapp', 'WhatsApp')}
          {/* What an employee owes must not land on a customer's account. */}
          {sale && !mobile && !sale.employee_id && (
            <Button
              variant="quiet"
              size="lg"
              onClick={() => openLayer(till, 'saleCustomer', { billId, sale })}
            >
              Add customer
            </Button>
          )}
          <Button size="lg" autoFocus onClick={close}>
            Close
          </Button>
        </fieldset>
      }
    >
      <div className="till-paid">
        <Figures offer={data} />
        {toHandBack && <p className="font-semibold">{toHandBack}</p>}
        {contact && <p className="[overflow-wrap:anywhere]">{contact}</p>}
        <p className="till-paid__note" role="status">
          {sale && `Bill #${sale.sale_number}`}
          <br />
          {saveError || note}
        </p>
      </div>
    </Dialog>
  )
}

const money = (cents: number) => formatRupeesCompact(toRupees(cents))

/**
 * Picks the one sum that the cashier has to act on as the large figure, and lists the others below
 * it only where they say something.
 */
function Figures({ offer }: { offer: SaleOffer }) {
  const {
    itemCount,
    discountCents,
    totalCents,
    paidCents,
    earlierCents,
    changeCents,
    creditCents,
    vouchersLeft = [],
  } = offer
  const hasChange = changeCents > 0
  // Something was paid before and more is due now. With a total of 1000, 600 paid before, 400 now
  // and 100 of that on account, the large figure is 'To collect' 300.
  const isRaised = earlierCents > 0 && !hasChange && paidCents > creditCents
  const [name, cents] = hasChange
    ? ['Change', changeCents]
    : isRaised
      ? ['To collect', paidCents - creditCents]
      : ['Total', totalCents]
  // Rounds what adding weights leaves behind and drops idle zeros: 0.1 + 0.2 is shown as 0.3, and
  // 2 stays 2.
  const rows: [string, string | number][] = [['Items (qty)', Number(itemCount.toFixed(3))]]
  if (discountCents > 0) rows.push(['Discount', money(discountCents)])
  // Otherwise the total is the large figure already.
  if (hasChange || isRaised) rows.push(['Total', money(totalCents)])
  if (earlierCents > 0) rows.push(['Paid before', money(earlierCents)])
  // Left out when the change comes from an earlier payment alone, where it would read as Rs. 0.
  if (hasChange && (paidCents > 0 || earlierCents === 0)) rows.push(['Paid', money(paidCents)])
  if (creditCents > 0) rows.push(['On account', money(creditCents)])
  // The code is masked because the customer's screen side may be seen by others, while the rest of
  // its value is shown in full.
  for (const { code, cents } of vouchersLeft) rows.push([`Left on ${maskVoucherCodes(code)}`, money(cents)])
  return (
    <>
      <div className="till-paid__change">
        {name} <strong>{money(cents)}</strong>
      </div>
      <dl className="till-paid__rows">
        {rows.map(([name, value]) => (
          <div key={name} className="contents">
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </>
  )
}
