/*
 * Shows the sales or the expenses of one register session in a dialog. Both dialogs follow the
 * same path: `useLive` runs the reading for the register and hands back its rows together with
 * `forms`, which are spread into the `List` to stand for its state. Choosing a sale puts it in
 * `bill`, and that opens the bill's detail on top of the list; expense rows open nothing. The
 * small helpers build the title, the time and the lines of note that both lists share.
 */
import { lazy, Suspense, useState } from 'react'
import { formatRupees } from '../../../../common/money'
import { methodName } from '../../../../common/receipt/payments'
import { splitPaymentAmount } from '../../../../common/sale/classification'
import type { StoredSale } from '../../../../common/sale/records'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { expenseCategoryLabel, listRegisterExpenses } from '../../../data/expenses/expenses'
import { firstSumText } from '../../../data/records/firstSum'
import { keyOf } from '../../../data/records/links'
import { getSalesForRegister } from '../../../data/registers/registry'
import type { RegisterSession } from '../../../data/registers/session'
import { useLive } from '../../../storage/live/useLive'
import { Dialog } from '../../../ui/layers/Dialog'
import { List, ListRow } from '../../../ui/lists/List'

/**
 * `lazy` wants a module with a `default` export, so the named export is wrapped as one. The import
 * starts when a bill is first shown, not with the list.
 */
const SaleBillDetailModal = lazy(async () => ({
  default: (await import('../../sales/SaleBillDetailModal')).SaleBillDetailModal,
}))

interface ListProps {
  register: RegisterSession
  onClose: () => void
}

export const toTheSecond = (time: unknown) => formatApiDateTime(time, { hour12: true, second: '2-digit' })

/**
 * `??` falls back on the id only for a null or undefined number, so a register numbered 0 keeps
 * its number.
 */
const nameOf = (register: RegisterSession) => `Register #${register.register_number ?? register.id}`
/**
 * Empty, null and false texts drop out before the join, so an absent customer or vendor leaves no
 * blank line. `whitespace-pre-line` is what turns each `\n` into a visible break.
 */
const inLines = (...texts: unknown[]) => (
  <span className="whitespace-pre-line">{texts.filter(Boolean).join('\n')}</span>
)

/**
 * The keys of the split are the methods a sale was paid by; the amounts are ignored here. Keys
 * `cash` and `card` give their two names joined by ` + `, and a split without keys gives `N/A`.
 */
function paidBy({ payment_method, total_amount }: StoredSale): string {
  return Object.keys(splitPaymentAmount(payment_method, total_amount)).map(methodName).join(' + ') || 'N/A'
}

export function RegisterSales({ register, onClose }: ListProps) {
  const { data = [], forms } = useLive(['sales'], () => getSalesForRegister(register), nameOf(register))
  const [bill, setBill] = useState<StoredSale | null>(null)
  return (
    <>
      <Dialog title={`Sales for ${nameOf(register)}`} size="lg" closeName="Close sales" onClose={onClose}>
        <List
          {...forms}
          items={data}
          getKey={(sale, position) => sale.local_id ?? position}
          empty={{ title: 'No sales found for this register session.' }}
          renderItem={sale => (
            <ListRow
              title={sale.sale_number || 'N/A'}
              note={inLines(
                toTheSecond(sale.created_at),
                `Payment: ${paidBy(sale)}`,
                sale.customer_name && `Customer: ${sale.customer_name}`,
              )}
              end={formatRupees(sale.total_amount)}
              onClick={() => setBill(sale)}
            />
          )}
        />
      </Dialog>
      <Suspense>{bill && <SaleBillDetailModal bill={bill} onClose={() => setBill(null)} />}</Suspense>
    </>
  )
}

/**
 * The amount is negated for display, so an expense of 250 reads as -250. A row without
 * `expense_date` shows when it was created instead.
 */
export function RegisterExpenses({ register, onClose }: ListProps) {
  const { data = [], forms } = useLive(['expenses'], () => listRegisterExpenses(register), nameOf(register))
  return (
    <Dialog title={`Expenses for ${nameOf(register)}`} size="lg" closeName="Close expenses" onClose={onClose}>
      <List
        {...forms}
        items={data}
        getKey={keyOf}
        empty={{ title: 'No expenses found for this register session.' }}
        renderItem={expense => (
          <ListRow
            title={expenseCategoryLabel(expense)}
            note={inLines(
              expense.expense_number || 'N/A',
              toTheSecond(expense.expense_date ?? expense.created_at),
              expense.description,
              expense.vendor_name && `Vendor: ${expense.vendor_name}`,
              expense.notes,
              firstSumText(expense),
            )}
            end={formatRupees(-expense.amount)}
          />
        )}
      />
    </Dialog>
  )
}
