/*
 * Creates one voucher or a batch through a form and lists the result beside it. The form's values
 * and the created vouchers come from the page through the generation prop, so this tab keeps
 * neither itself. Submitting goes through the browser's own validity check, then form.submit, and
 * then moves the focus to where work goes on. Created shows what was made last and can print it.
 */
import { useRef } from 'react'
import { toCents, toRupees } from '../../../../common/money'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { formatVoucherMoney, type GiftVoucher, NEVER_USED_UP } from '../../../../common/vouchers/voucher'
import { usePermissions } from '../../../auth/permissions'
import { getBatchVouchers, lookupGiftVoucher } from '../../../data/vouchers/vouchers'
import { isHandheldDevice } from '../../../foundation/isHandheldDevice'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Choice } from '../../../ui/controls/Choice'
import { State } from '../../../ui/controls/State'
import { DateField } from '../../../ui/form/DateField'
import { Message } from '../../../ui/form/Message'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { copyCode, type Print } from './actions'
import type { Generation } from './useGeneration'

/**
 * Limits only the rows drawn on screen. The total and printing still cover the whole batch.
 */
const MOST_LISTED = 20

/**
 * The values are booleans so that the choice can be written into isBulk as it is.
 */
const MODES = [
  { value: false, label: 'Single voucher' },
  { value: true, label: 'Bulk generate' },
]

export function GenerateTab({
  generation: { form, created },
  print,
}: {
  generation: Generation
  print: Print
}) {
  const canCreate = usePermissions().hasPermission('gift_vouchers', 'create')
  const { isBulk } = form.values
  // The value field, which gets the focus after a success so that the next voucher can be typed at
  // once.
  const value = useRef<HTMLInputElement>(null)

  // After a success the focus goes to the value field, except on a handheld device. After a
  // failure it goes to the first field marked invalid, which relies on those marks being in the
  // page by the time form.submit resolves.
  async function submit(fields: HTMLFormElement) {
    const isMade = await form.submit()
    // The button lost the focus while it was busy. On a phone, the keyboard would cover the new voucher.
    const next = isMade ? !isHandheldDevice() && value.current : fields.querySelector('[aria-invalid="true"]')
    // On a handheld device next is false after a success, and it is null when a failure marked no
    // field, as when saving itself failed. The test lets both pass without moving the focus.
    if (next instanceof HTMLElement) next.focus()
  }

  // A bulk run swaps the customer field for a quantity and adds a batch name. A discount of
  // exactly 100 shows NEVER_USED_UP as soon as it is entered, without waiting for submit.
  return (
    <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-2">
      <Card>
        <form
          noValidate
          className="grid grid-cols-1 gap-3.5"
          onSubmit={event => {
            // Keeps the browser from sending the form and loading a new page. As noValidate turns
            // off the browser's own check on submit, checkValidity has to be called by hand. The
            // right to create is tested here as well as on the button.
            event.preventDefault()
            // A day that cannot be read says so at its field.
            if (canCreate && event.currentTarget.checkValidity()) void submit(event.currentTarget)
          }}
        >
          <Message isFault>
            {canCreate ? form.fault : 'You do not have permission to generate vouchers.'}
          </Message>
          <Choice
            label="How many"
            hideLabel
            options={MODES}
            value={isBulk}
            onChange={next => form.set({ isBulk: next })}
          />
          <div className="grid grid-cols-1 items-start gap-3.5 sm:grid-cols-2">
            <NumberField label="Value (Rs.)" placeholder="5000" ref={value} {...form.field('value')} />
            {isBulk ? (
              <NumberField label="Quantity (max 5000)" kind="whole" {...form.field('quantity')} />
            ) : (
              <TextField label="Customer / recipient (optional)" {...form.field('customer')} />
            )}
            <DateField
              label="Expiry date (optional)"
              min={formatBusinessDateYmd()}
              {...form.field('expiry')}
            />
            <NumberField
              label="Discount % on use (optional)"
              kind="quantity"
              placeholder="0"
              {...form.field('discount')}
            />
          </div>
          <Message isFault>{form.values.discount === 100 && NEVER_USED_UP}</Message>
          {isBulk && (
            <TextField
              label="Batch name (optional)"
              placeholder="New Year promo"
              {...form.field('batchName')}
            />
          )}
          <TextField label="Note (optional)" {...form.field('note')} />
          <p className="text-sm text-muted">
            Codes always look like <code className="whitespace-nowrap">GV-XXXX-XXXX-XXXX</code>. New vouchers
            are <b className="font-semibold">not sold</b> until the cashier scans one at the POS and completes
            the bill; after that, scanning it again pays with it. A{' '}
            <b className="font-semibold">discount %</b> is taken off the whole bill automatically when the
            sold voucher is scanned to pay (you can change it when selling the voucher).
          </p>
          <Button type="submit" className="sm:justify-self-end" disabled={!canCreate} busy={form.isBusy}>
            {form.isBusy ? 'Generating…' : isBulk ? 'Generate vouchers' : 'Create voucher'}
          </Button>
        </form>
      </Card>
      <Created vouchers={created} print={print} />
    </div>
  )
}

/**
 * Relies on all vouchers in the list coming from one run: the first one stands for the value and
 * the batch of the rest.
 */
function Created({ vouchers, print }: { vouchers: GiftVoucher[]; print: Print }) {
  const [first] = vouchers
  // Before anything has been created the list is empty, and no card is drawn.
  if (!first) return null
  const { length } = vouchers
  // Multiplies in whole cents because fractions of a rupee are not exact in floating point: 1.1 ×
  // 3 gives 3.3000000000000003, while 110 × 3 cents is exactly 330.
  const total = formatVoucherMoney(toRupees(toCents(first.initial_value) * length))
  // As they are now: they may have been printed or cancelled since.
  const read = async () =>
    first.batch_id ? getBatchVouchers(first.batch_id) : [await lookupGiftVoucher(first.code)]
  // Of 50 vouchers, 20 are listed and the line below says "+ 30 more". The button passes read
  // itself, not its result, so the vouchers are fetched when print calls it.
  return (
    <Card>
      <div className="mb-2 flex flex-wrap items-center justify-between gap-2">
        <h2 className="font-semibold">{`${length === 1 ? 'Voucher created' : `${length} vouchers created`} · total ${total}`}</h2>
        <Button variant="accent-soft" onClick={() => print(read)}>
          {length === 1 ? 'Print voucher' : 'Print all'}
        </Button>
      </div>
      <ul className="divide-y divide-line/55">
        {vouchers.slice(0, MOST_LISTED).map(({ code, discount_percent, initial_value }) => (
          <li key={code} className="flex flex-wrap items-center gap-x-2 py-1.5 text-sm">
            <code>{code}</code>
            {discount_percent > 0 && <State tone="info">{discount_percent}% off</State>}
            <span className="ml-auto tabular-nums">{formatVoucherMoney(initial_value)}</span>
            <Button variant="ghost" size="sm" aria-label={`Copy ${code}`} onClick={() => copyCode(code)}>
              Copy
            </Button>
          </li>
        ))}
      </ul>
      {length > MOST_LISTED && (
        <p className="mt-2 text-sm text-muted">
          + {length - MOST_LISTED} more — see the Batches tab to print or export all.
        </p>
      )}
    </Card>
  )
}
