/*
 * Draws a held bill for the dialogs around it: as a row in a list, and as details with its lines
 * and total. The details are headed by the same row, which tells the two uses apart by whether it
 * got `onOpen`. Rows and details only show what they are given; opening, retrieving and deleting
 * belong to the callers.
 */
import type { ReactNode } from 'react'
import { formatQuantity, formatRupeesCompact, readCents, sumOf, toRupees } from '../../../common/money'
import { formatApiDateNumeric, formatApiTimeShort } from '../../../common/time/dateDisplay'
import { type HeldBill, heldAtMs } from '../../data/heldBills/heldBills'
import { resolveHeldBillDisposition } from '../../data/merge/heldBills'
import { serverIdOf } from '../../storage/database/records'
import { State } from '../../ui/controls/State'
import { ListRow } from '../../ui/lists/List'
import { getSavedBillCustomerLabel } from '../bills/savedBills'
import { toCartLine } from '../cart/line'

/**
 * Callers pass the number of lines, not of pieces: one line of 12 eggs is "1 item". Zero gives "0
 * items".
 */
export const itemCount = (count: number) => `${count} ${count === 1 ? 'item' : 'items'}`

/** Whoever deletes a bill gives back what was paid on it. */
function describePaid(bill: HeldBill): string {
  // Added up in cents, so that fractions of a rupee leave no rounding error in the sum.
  const paidCents = sumOf(bill.payments.partial_payments, ({ amount }) => readCents(amount))
  // A retrieved bill has `deleted_at` too, but its payments went along into the cart.
  const isGivenBack = bill.deleted_at && resolveHeldBillDisposition(bill) !== 'retrieved'
  return paidCents > 0
    ? `Paid ${formatRupeesCompact(toRupees(paidCents))}${isGivenBack ? ', given back' : ''}`
    : ''
}

/**
 * `deleted_at` alone does not mean deleted: it is set on retrieved bills as well, so the
 * disposition decides between the two.
 */
function Badge({ bill }: { bill: HeldBill }) {
  if (!bill.deleted_at) return <State tone="warn">Held</State>
  const isRetrieved = resolveHeldBillDisposition(bill) === 'retrieved'
  return <State tone={isRetrieved ? 'good' : 'bad'}>{isRetrieved ? 'Retrieved' : 'Deleted'}</State>
}

/** Without `onOpen` it heads the bill's details. */
export function HeldBillRow({ bill, onOpen }: { bill: HeldBill; onOpen?: () => void }) {
  const heldAt = new Date(heldAtMs(bill))
  // Facts that do not apply are false or empty and are filtered out before joining, so no
  // separator is left over. Tax is told only at the head of the details.
  const facts = [
    `${formatApiTimeShort(heldAt)} · ${formatApiDateNumeric(heldAt)}`,
    itemCount(bill.items.length),
    bill.discount_amount > 0 && `−${formatRupeesCompact(bill.discount_amount)}`,
    !onOpen && bill.tax_amount > 0 && `Tax ${formatRupeesCompact(bill.tax_amount)}`,
    getSavedBillCustomerLabel(bill),
    describePaid(bill),
  ]
  // A bill without a server id is named by the first 12 characters of its local one.
  return (
    <ListRow
      title={`#${serverIdOf(bill) || bill.local_id?.slice(0, 12)}`}
      note={
        <span title={onOpen && 'Tap to view details'}>
          {facts.filter(Boolean).join(' · ')}
          {bill.notes && <span className="block whitespace-pre-line text-sm text-ink">{bill.notes}</span>}
        </span>
      }
      end={formatRupeesCompact(bill.total)}
      endNote={<Badge bill={bill} />}
      onClick={onOpen}
    />
  )
}

/**
 * The lines go through `toCartLine`, as they do when the bill is retrieved, so the cashier sees
 * here what the cart will get.
 */
export function HeldBillDetails({ bill }: { bill: HeldBill }) {
  // Lines are keyed by position, because the same product may stand on two of them.
  return (
    <Rows>
      <HeldBillRow bill={bill} />
      {bill.items.map(toCartLine).map((line, position) => (
        <ListRow
          key={position}
          title={`${formatQuantity(line.quantity)} × ${line.product_name}`}
          note={[line.variant_name, line.unit_price > 0 && `@ ${formatRupeesCompact(line.unit_price)}`]
            .filter(Boolean)
            .join(' · ')}
          end={formatRupeesCompact(line.line_total)}
          endNote={
            line.discount_amount > 0 && (
              <span title={`Discount on this item: ${formatRupeesCompact(line.discount_amount)}`}>
                −{formatRupeesCompact(line.discount_amount)}
              </span>
            )
          }
        />
      ))}
      <ListRow title="Total " end={formatRupeesCompact(bill.total)} />
    </Rows>
  )
}

/** Rows reach the edges of their dialog. */
export function Rows({ children }: { children: ReactNode }) {
  return <div className="ui-list -mx-4">{children}</div>
}
