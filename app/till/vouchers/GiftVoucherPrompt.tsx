/*
 * Asks for a gift voucher and the amount to take from it, then hands code and cents to whoever
 * asked. A voucher that comes with the question is shown at once; a typed code goes through a
 * lookup and whyNotPay first. Once a voucher is held, submitting the form checks the amount with
 * whyNotAmount before it answers. Balances and the amount field are in rupees, what the bill needs
 * is in cents, so the two are converted wherever they meet.
 */
import { useId, useState } from 'react'
import { readCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { formatNumericDate } from '../../../common/time/dateDisplay'
import { voucherCodesEqual } from '../../../common/vouchers/codes'
import { type FoundVoucher, formatVoucherMoney } from '../../../common/vouchers/voucher'
import { lookupGiftVoucher } from '../../data/vouchers/vouchers'
import { Button } from '../../ui/controls/Button'
import { NumberField } from '../../ui/form/NumberField'
import { ScannedField } from '../../ui/form/ScannedField'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import type { TenderQuestion } from './questions'

/**
 * Gives the first reason that applies, or null when the voucher can pay. The bill's own codes come
 * first, because a voucher already applied here may still count as usable.
 */
function whyNotPay(
  { code, sellable, usable, status, expiry_date }: FoundVoucher,
  usedCodes: readonly string[],
) {
  if (usedCodes.some(used => voucherCodesEqual(used, code)))
    return 'This voucher is already applied to this bill'
  if (usable) return null
  // From here on the voucher is not usable, and the rest just finds the reason to name.
  if (sellable) return 'This voucher has not been sold yet. Scan it on the bill first to sell it.'
  if (status === 'expired') return `Voucher expired on ${formatNumericDate(expiry_date)}`
  return status === 'cancelled' ? 'Voucher has been cancelled' : 'Voucher has no balance left'
}

/**
 * An empty string means the amount is fine. With a balance of 500 and 30000 cents due, 600 fails
 * on the balance, 400 fails because the bill needs 300, and 300 passes. Zero passes when nothing
 * is due.
 */
function whyNotAmount(cents: number, { balance }: FoundVoucher, remainingCents: number): string {
  if (cents <= 0 && remainingCents > 0) return 'Enter an amount'
  if (cents > readCents(balance)) return `Voucher balance is only ${formatVoucherMoney(balance)}`
  return cents > remainingCents ? `Bill only needs ${formatVoucherMoney(toRupees(remainingCents))}` : ''
}

/** Takes a voucher as payment. After a scan, Enter alone takes as much of it as the bill needs. */
export function GiftVoucherPrompt({ till, data }: { till: Till; data: TenderQuestion }) {
  const { remainingCents, usedCodes } = data
  // The smaller of balance and need, in rupees: a balance of 500 against 32000 cents gives 320.
  const mostOf = ({ balance }: FoundVoucher) => Math.min(balance, toRupees(remainingCents))
  const id = useId()
  const [code, setCode] = useState(data.voucher?.code ?? '')
  const [voucher, setVoucher] = useState(data.voucher)
  // On the first render this is the voucher from the question, so its amount is filled in without
  // a lookup.
  const [amount, setAmount] = useState(voucher ? mostOf(voucher) : null)
  const [amountFault, setAmountFault] = useState('')
  const checking = useTask()
  const close = () => closeLayer(till, 'voucherTender')

  const check = () =>
    checking.run(async () => {
      const found = await lookupGiftVoucher(code)
      const fault = whyNotPay(found, usedCodes)
      // Thrown so that the task ends as failed and its fault shows under the code field. The
      // setters below are then skipped, and the prompt still holds no voucher.
      if (fault) throw new Refusal(fault)
      setVoucher(found)
      // The code as the lookup returned it replaces what was typed.
      setCode(found.code)
      setAmount(mostOf(found))
      setAmountFault('')
    }, 'Lookup failed')

  // A fault stays beside the amount and the prompt remains open for another try. The amount is
  // compared in cents, the unit in which the answer is given.
  function apply(accepted: FoundVoucher) {
    const cents = readCents(amount)
    const fault = whyNotAmount(cents, accepted, remainingCents)
    if (fault) setAmountFault(fault)
    else data.answer({ code: accepted.code, cents })
  }

  return (
    <Dialog
      size="sm"
      title="Gift voucher"
      onClose={close}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button type="submit" form={id} size="lg" disabled={!voucher}>
            Apply voucher
          </Button>
        </>
      }
    >
      <form
        id={id}
        className="grid gap-3.5 tabular-nums"
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          if (voucher) apply(voucher)
        }}
      >
        <p className="text-lg font-semibold">Amount due: {formatVoucherMoney(toRupees(remainingCents))}</p>
        <div className="flex items-start gap-2">
          <ScannedField
            label="Voucher code"
            hideLabel
            data-takes-scans=""
            className="min-w-0 flex-1"
            placeholder="Scan or type code"
            autoFocus={!data.voucher}
            readOnly={checking.isBusy}
            value={code}
            onChange={typed => {
              setCode(typed.toUpperCase())
              // A changed code no longer belongs to the voucher that was found. Dropping it hides
              // the amount and disables Apply until the new code has been checked.
              setVoucher(undefined)
              checking.setFault('')
            }}
            onKeyDown={event => {
              // With a voucher held, Enter is left to the form and applies it; without one, Enter
              // looks the code up.
              if (event.key !== 'Enter' || voucher || !code.trim()) return
              // The next scan takes the place of a code that was refused.
              event.currentTarget.select()
              void check()
            }}
            fault={checking.fault}
          />
          <Button variant="quiet" busy={checking.isBusy} disabled={!code.trim()} onClick={check}>
            Check
          </Button>
        </div>
        {voucher && (
          <>
            <p role="status" className="grid rounded-control bg-good-soft px-3 py-2.5 text-sm">
              <span className="text-good">Valid voucher {voucher.code}</span>
              <strong className="font-semibold">Balance: {formatVoucherMoney(voucher.balance)}</strong>
              {voucher.expiry_date && <span>Expires: {formatNumericDate(voucher.expiry_date)}</span>}
            </p>
            <NumberField
              label="Amount to use"
              autoFocus
              value={amount}
              onChange={typed => {
                setAmount(typed)
                // The old fault was about the previous amount; the new one is judged on the next
                // submit.
                setAmountFault('')
              }}
              fault={amountFault}
            />
          </>
        )}
      </form>
    </Dialog>
  )
}
