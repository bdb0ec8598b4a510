import { lazy, Suspense, useState } from 'react'
import { formatRupees } from '../../../../common/money'
import type { StoredSale } from '../../../../common/sale/records'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { expenseCategoryLabel, listRegisterExpenses } from '../../../data/expenses/expenses'
import { keyOf } from '../../../data/records/links'
import { getSalesForRegister } from '../../../data/registers/registry'
import type { RegisterSession } from '../../../data/registers/session'
import { useLive } from '../../../storage/live/useLive'
import { Dialog } from '../../../ui/layers/Dialog'
import { List, ListRow } from '../../../ui/lists/List'
import { formatBillPaymentText } from '../../sales/billDetail'

const SaleBillDetailModal = lazy(async () => ({
  default: (await import('../../sales/SaleBillDetailModal')).SaleBillDetailModal,
}))

interface ListProps {
  register: RegisterSession
  onClose: () => void
}

export const toTheSecond = (time: unknown) => formatApiDateTime(time, { hour12: true, second: '2-digit' })

const nameOf = (register: RegisterSession) => `Register #${register.register_number ?? register.id}`
const inOneLine = (...texts: unknown[]) => texts.filter(Boolean).join(' · ')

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
              title={inOneLine(
                sale.sale_number || 'N/A',
                sale.customer_name && `Customer: ${sale.customer_name}`,
              )}
              note={inOneLine(toTheSecond(sale.created_at), `Payment: ${formatBillPaymentText(sale)}`)}
              end={formatRupees(sale.total_amount)}
              onClick={() => setBill(sale)}
            />
          )}
        />
      </Dialog>
      <Suspense>
        {bill && <SaleBillDetailModal bill={bill} showRefundExchange onClose={() => setBill(null)} />}
      </Suspense>
    </>
  )
}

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
            title={inOneLine(
              expenseCategoryLabel(expense),
              expense.vendor_name && `Vendor: ${expense.vendor_name}`,
            )}
            note={inOneLine(
              toTheSecond(expense.expense_date ?? expense.created_at),
              expense.description,
              expense.notes,
            )}
            end={formatRupees(-expense.amount)}
            endNote={expense.expense_number || 'N/A'}
          />
        )}
      />
    </Dialog>
  )
}
