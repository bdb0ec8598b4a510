import './payment.css'
import { useState } from 'react'
import { useStore } from 'zustand'
import { formatRupeesCompact, toCents, toRupees } from '../../../common/money'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { computeBillTotals } from '../cart/bill'
import { FigureField } from '../entry/FigureField'
import { TillSheet } from '../entry/TillSheet'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { payBill } from './payBill'
import { openCashDrawer } from './printing'

const TOO_LITTLE =
  'Paid amount must be greater than or equal to total amount. To pay in parts, type a part in the search bar and press its payment key.'

const money = (cents: number) => formatRupeesCompact(toRupees(cents))

/** Takes the payment step by step, for whoever doesn't use the keys. Enter alone takes the exact amount in cash. */
export function PaymentModal({ till }: { till: Till }) {
  const bill = useStore(till, state => state.bill)
  const methods = useStore(till, state => state.paymentMethods)
  const [code, setCode] = useState('cash')
  const [paid, setPaid] = useState<number | null>(null)
  const method = methods.find(({ method_code }) => method_code === code) ?? methods[0]
  const dueCents = computeBillTotals(bill).remainingCents
  const isCash = method?.method_code === 'cash'
  const paidCents = isCash && paid !== null ? toCents(paid) : dueCents
  const isShort = paidCents < dueCents
  const close = () => closeLayer(till, 'payment')

  function confirm() {
    if (!method || isShort) return
    close()
    void openCashDrawer({ isQuiet: true })
    void payBill(till, { method, tenderCents: paidCents, withReceipt: true })
  }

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
        Total Amount <strong>{money(dueCents)}</strong>
      </div>
      <Choice
        label="Payment method"
        options={methods.map(({ method_code: value, method_name: label }) => ({ value, label }))}
        value={method?.method_code ?? null}
        onChange={setCode}
      />
      {isCash && (
        <FigureField
          till={till}
          autoFocus
          label="Paid Amount"
          placeholder={toRupees(dueCents).toLocaleString('en-US', { minimumFractionDigits: 2 })}
          value={paid}
          onChange={setPaid}
          fault={isShort && TOO_LITTLE}
          help={paidCents > dueCents ? `Change: ${money(paidCents - dueCents)}` : undefined}
        />
      )}
    </TillSheet>
  )
}
