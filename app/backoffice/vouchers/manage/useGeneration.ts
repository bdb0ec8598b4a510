/*
 * Holds the state behind the form that generates vouchers: its values, their checks, the request
 * and the vouchers made last. One form serves both a single voucher and a batch, with `isBulk`
 * choosing the request. A request id is kept across failed attempts, so that repeating the same
 * request can be recognised as a repeat.
 */
import { useRef, useState } from 'react'
import { newLocalId } from '../../../../common/records/ids'
import { formatBusinessDateYmd } from '../../../../common/time/time'
import { type GiftVoucher, MOST_VOUCHERS_IN_BATCH } from '../../../../common/vouchers/voucher'
import { bulkCreateGiftVouchers, createGiftVoucher } from '../../../data/vouchers/vouchers'
import { showToast } from '../../../foundation/events'
import { useForm } from '../../../ui/form/useForm'

interface Values {
  isBulk: boolean
  value: number | null
  quantity: number | null
  expiry: string
  discount: number | null
  customer: string
  batchName: string
  note: string
}

export type Generation = ReturnType<typeof useGeneration>

/** The form that generates vouchers, and those that it made last. */
export function useGeneration() {
  const [created, setCreated] = useState<GiftVoucher[]>([])
  // A ref, since it must survive renders but never needs to cause one.
  const unanswered = useRef<{ asked: string; request_id: string }>(null)
  const form = useForm<Values>({
    initial: {
      isBulk: false,
      value: null,
      quantity: 10,
      expiry: '',
      discount: null,
      customer: '',
      batchName: '',
      note: '',
    },
    // A field is in order when its entry is false. Expiry dates are compared as text, which sorts
    // year-month-day strings by date, and today still passes. An empty discount counts as 0, and
    // the quantity matters in bulk mode alone.
    check: ({ isBulk, value, quantity, expiry, discount }) => ({
      value: !value && 'Enter a voucher value greater than zero',
      expiry: expiry !== '' && expiry < formatBusinessDateYmd() && 'Expiry date cannot be in the past',
      discount: (discount ?? 0) > 100 && 'Discount % must be between 0 and 100',
      quantity:
        isBulk && (!quantity || quantity > MOST_VOUCHERS_IN_BATCH) && 'Quantity must be between 1 and 5000',
    }),
    async save(values) {
      const { isBulk, value, quantity, expiry, discount, customer, batchName, note } = values
      // The same once more, after an answer that was lost, are the same vouchers.
      const asked = JSON.stringify(values)
      // If a request for 10 vouchers fails and is sent again unchanged, the id stays the same.
      // With the quantity changed to 12 the text differs, so a new id is made.
      if (unanswered.current?.asked !== asked) unanswered.current = { asked, request_id: newLocalId() }
      const { request_id } = unanswered.current
      const terms = {
        value: value ?? 0,
        expiry_date: expiry || null,
        discount_percent: discount,
        note,
        request_id,
      }
      const made = isBulk
        ? await bulkCreateGiftVouchers({ ...terms, quantity: quantity ?? 0, batch_name: batchName })
        : [await createGiftVoucher({ ...terms, customer_name: customer })]
      // Reached only on success, because a failed request throws above. From here on, identical
      // values are a new order and get a new id.
      unanswered.current = null
      setCreated(made)
      // A second press must not make the same voucher once more.
      form.reset({ isBulk })
      showToast(isBulk ? `${made.length} vouchers generated` : `Voucher ${made[0]?.code} created`, {
        type: 'success',
      })
    },
    failure: 'Could not generate vouchers',
  })
  return { form, created }
}
