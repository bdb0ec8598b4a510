/*
 * Draws the two kinds of row in a customer's account list. A bill is one button that hands over to
 * onOpen, while a payment unfolds in place to show its reference, notes, people and actions.
 * Neither row holds state: the parent decides which payment is open and supplies the callbacks.
 * Text is put together before the markup, and parts that are missing drop out of it, so a sparse
 * record still gives a tidy line.
 */
import { normalizeCustomerPaymentStatus } from '../../../../common/customers/balance'
import { getCreditAmountOnSale } from '../../../../common/customers/credit'
import { formatPaymentMethodLabel, isChequePaymentMethod } from '../../../../common/ledger/vocabulary'
import { formatRupeesCompact as money, readCents } from '../../../../common/money'
import { methodName } from '../../../../common/receipt/payments'
import type { StoredSale } from '../../../../common/sale/records'
import { formatNumericDate } from '../../../../common/time/dateDisplay'
import { collectAttachmentUrls } from '../../../data/ledger/attachments'
import { firstSumText } from '../../../data/records/firstSum'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { receipt, wallet } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { ListRow } from '../../../ui/lists/List'
import { TransactionAttachmentIcon, TransactionCardActions } from '../../ledger/TransactionCardActions'
import type { ListedPayment } from './activity'
import type { PaymentActions } from './usePaymentActions'

/**
 * Falsy parts are dropped, so callers can write `x && text` for optional ones: joined('1/2', '',
 * 'Cash') gives '1/2 · Cash'. With nothing left the result is an empty string, which renders as
 * nothing.
 */
const joined = (...parts: unknown[]) => parts.filter(Boolean).join(' · ')

export function BillRow({ sale, onOpen }: { sale: StoredSale; onOpen: () => void }) {
  const date = formatNumericDate(sale.created_at ?? sale.updated_at) || '-'
  // The note puts its own '#' in front, so leading ones are stripped first: '##12' and '12' both
  // show as '#12'. A sale without a number gives '' and the part is left out.
  const number = String(sale.sale_number ?? '').replace(/^#+/, '')
  const [totalCents, credit] = [readCents(sale.total_amount), getCreditAmountOnSale(sale)]
  // Both sides are compared in cents, so a tiny difference between two rupee fractions does not
  // matter. A bill of 500 with 500 on credit reads 'On credit'; with 200 on credit the amount is
  // named. At zero credit the text is built but not shown.
  const onCredit = readCents(credit) === totalCents ? 'On credit' : `${money(credit)} on credit`
  return (
    <ListRow
      start={<Icon of={receipt} />}
      title={totalCents < 0 ? 'Refund' : 'Bill'}
      note={joined(date, number && `#${number}`)}
      end={money(sale.total_amount)}
      endNote={credit !== 0 && <span className="text-accent-ink">{onCredit}</span>}
      onClick={onOpen}
    />
  )
}

/**
 * Keyed by the normalized status: `tone` colours the badge and `look` the amount. The row reads an
 * entry without a fallback, so a new status needs one here.
 */
const STATUSES = {
  Completed: { tone: 'good', look: 'text-good' },
  Pending: { tone: 'warn', look: '' },
  Cancelled: { tone: 'bad', look: 'text-muted line-through' },
} as const

interface PaymentRowProps {
  listed: ListedPayment
  isOpen: boolean
  actions: PaymentActions
  onToggle: () => void
  /**
   * Passed on to the actions when the payment has at least one image, otherwise left undefined.
   */
  onViewImages: () => void
}

export function PaymentRow({ listed, isOpen, actions, onToggle, onViewImages }: PaymentRowProps) {
  const { payment, accountName, addedBy, updatedBy } = listed
  const { payment_method, bank_name, check_number, reference_number, notes } = payment
  const status = normalizeCustomerPaymentStatus(payment)
  const method = formatPaymentMethodLabel(methodName(payment_method))
  // `||` rather than `??`, so an empty payment_date also falls back to the day the record was
  // created.
  const date = formatNumericDate(payment.payment_date || payment.created_at) || '-'
  const imageCount = collectAttachmentUrls(payment).length
  // False for other methods, which React renders as nothing, so a stray bank name on a cash
  // payment stays hidden.
  const cheque =
    isChequePaymentMethod(payment_method) && joined(bank_name, check_number && `Cheque #${check_number}`)
  // A text from firstSumText takes the place of the 'Updated by' part. Without it, the updater is
  // named only when it is someone other than the one who added the payment: added and updated by
  // the same person gives just 'Added by'.
  const people = joined(
    addedBy && `Added by ${addedBy}`,
    firstSumText(payment) || (updatedBy && updatedBy !== addedBy && `Updated by ${updatedBy}`),
  )
  return (
    <div className="border-t border-line/55 first:border-t-0">
      <button type="button" className="ui-row border-t-0" aria-expanded={isOpen} onClick={onToggle}>
        <Icon of={wallet} className="text-muted" />
        <span className="wrap-anywhere min-w-0 flex-1">
          <span className="flex items-center gap-2">
            <span className="ui-row__title">Payment</span>
            <TransactionAttachmentIcon count={imageCount} />
          </span>
          <span className="block text-xs text-muted">
            {joined(date, method, accountName && `To account ${accountName}`)}
          </span>
          <span className="block text-xs text-muted">{cheque}</span>
        </span>
        <span className="ui-row__end gap-1">
          <span className={classes('font-semibold', STATUSES[status].look)}>
            {status === 'Completed' && '− '}
            {money(payment.amount)}
          </span>
          <State tone={STATUSES[status].tone}>{status}</State>
        </span>
      </button>
      {isOpen && (
        <div className="flex flex-wrap items-end justify-end gap-3 px-4 pt-1 pb-3">
          <div className="wrap-anywhere min-w-0 grow basis-56 text-sm">
            {reference_number && <p>Reference: {reference_number}</p>}
            {notes && <p className="whitespace-pre-line">Notes: {notes}</p>}
            <p className="text-muted">{people}</p>
          </div>
          <TransactionCardActions
            {...actions.offeredFor(payment)}
            onViewImages={imageCount > 0 ? onViewImages : undefined}
            editLabel="Edit payment"
            deleteLabel="Delete payment"
          />
        </div>
      )}
    </div>
  )
}
