/*
 * Looks up, by kind of record, the steps that run when records of that kind are created, changed,
 * compared for clashes or searched for. A kind without an entry has no such steps here. Most
 * entries are ready-made, while those for sales and cash registers are put together here, because
 * one change to them touches vouchers, tokens, debts and drawers in turn. Their steps share the
 * one writer passed in as `records` and are awaited one after another, so a step that throws keeps
 * the later ones from running.
 */
import type { Kind } from '../../../common/records/kinds'
import { plainText } from '../../../common/text/cleanText'
import { findVoucherConflict } from '../../vouchers/bookVouchers'
import { clashWithVouchers, noteUnpaidVouchers } from '../../vouchers/editedBills'
import { type RecordRow, toRecord } from '../read'
import { afterRefusedEdit, afterSaleChange, changeSale, clashOfEdits } from './billEdits'
import { bookingClosesOnce } from './closePostings'
import { customerPayments } from './customerPayments'
import { findDebtorConflict } from './debtors'
import { customers, withDebts } from './debts'
import type { Effects } from './effects'
import { exchangeTokens, fitWaitingTokens, refitTokens, spendTokens } from './exchangeTokens'
import { expenses } from './expenses'
import { knownBy } from './find'
import { heldBills } from './heldBills'
import { bookCorrectedTakings, bookLateTakings, expectLateMovements } from './lateCash'
import { transactions } from './ledger'
import { balanceHolder } from './money'
import { bookOncePaid } from './oncePaid'
import { completeClose } from './paidAtClose'
import { isPaidOtherwise } from './paidBy'
import { dayOffs, loans, salaryPayments } from './payroll'
import { changeProduct, createProducts } from './products'
import { cashRegisters } from './registers'
import { unlistSold } from './removals'
import { refundItems, saleLines } from './returns'
import { bookSales, readsOfSales } from './sales'
import { categories, paymentMethods, stickerSettings, suppliers } from './settings'
import { employees } from './staff'
import { correctMovement, findSameMovement, moveStocks } from './stock'
import { timecards } from './timecards'
import { findPaidByVouchersOf, noteUnpaid } from './unpaid'

/** What the server does with each kind beside storing it. */
export const EFFECTS: Partial<Record<Kind, Effects>> = {
  sales: withDebts('sales', {
    async create(records, rows) {
      // The later steps need what this returns, such as `sent_by` or `created_by` for the unpaid
      // note, so it has to come first.
      const sales = await bookSales(records, rows)
      for (const sale of sales) await noteUnpaid(records, sale, sale.sent_by ?? sale.created_by)
      // The list is read right here, before any token is spent below. Only `fitWaitingTokens`
      // itself is put off, and it gets that list.
      records.postpone(fitWaitingTokens, await findPaidByVouchersOf(records, sales))
      // Goes through the rows that were handed in, with their `items`, and not through the booked
      // sales as the steps around it do.
      for (const row of rows) await spendTokens(records, row, row.items)
      await bookLateTakings(records, sales)
      return sales
    },
    readsOfCreate: readsOfSales,
    // Gives one result per sale, in the order of the sales. `findDebtorConflict` is asked only
    // where `findVoucherConflict` has found nothing.
    conflictsOf: (queries, sales) =>
      Promise.all(sales.map(sale => findVoucherConflict(sale) ?? findDebtorConflict(queries, sale))),
    change: changeSale,
    // The inner await is needed: a promise is never null, so without it `??` would never get to
    // `clashWithVouchers`.
    clashOf: async (...edit) => (await clashOfEdits(...edit)) ?? clashWithVouchers(...edit),
    async afterChange(records, before, after) {
      await afterSaleChange(records, before, after)
      await unlistSold(records, after)
      await refitTokens(records, after)
      if (isPaidOtherwise(before, after)) records.postpone(bookOncePaid, [after.id])
      await noteUnpaidVouchers(records, before, after)
      await bookCorrectedTakings(records, before, after)
    },
    afterRefusal: afterRefusedEdit,
    // A missing branch searches the whole business, and a missing `local_id` accepts any bill of
    // that number. An empty number becomes null, which equals nothing in SQL, so no bill is found.
    async find(records, { sale_number, local_id }, place) {
      // Numbers are short and random: a bill that another device made under the same one is another bill.
      const [sale, another] = await records.query<RecordRow>(
        `select * from sales where business_id = $1 and ($2::bigint is null or branch_id = $2)
            and deleted_at is null and lower(data->>'sale_number') = $3
            and ($4::text is null or local_id is null or local_id = $4)
          order by id limit 2`,
        [place.business_id, place.branch_id, plainText(sale_number) || null, local_id || null],
      )
      // Two rows suffice to see that a number is not unique. If two branches each have a bill "a7"
      // and no branch is given, neither is returned.
      return sale && !another ? toRecord<'sales'>(sale) : undefined
    },
  }),
  sale_items: saleLines,
  refund_items: refundItems,
  exchange_tokens: exchangeTokens,
  held_bills: heldBills,
  cash_registers: {
    ...cashRegisters,
    // Has to stand after the spread, or an `afterChange` in `cashRegisters` would replace it.
    async afterChange(records, before, after) {
      await completeClose(records, before, after)
      await expectLateMovements(records, before, after)
    },
  },

  products: { create: createProducts, change: changeProduct },
  stock_movements: { create: moveStocks, findTwin: findSameMovement, change: correctMovement },
  categories,
  suppliers,
  customers,
  accounts: balanceHolder,
  transactions: withDebts('transactions', bookingClosesOnce(transactions)),
  customer_payments: withDebts('customer_payments', customerPayments),
  expenses,

  employees,
  timecards,
  salary_payments: salaryPayments,
  employee_loans: loans,
  employee_dayoffs: dayOffs,
  pos_v3_payment_methods: paymentMethods,
  pos_v3_printers: knownBy('pos_v3_printers', 'created_by', 'printer_name'),
  barcode_sticker_settings: stickerSettings,
  print_jobs: knownBy('print_jobs', 'batch_number'),
}
