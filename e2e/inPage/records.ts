/*
 * Puts calls for suppliers, bills, cheques and costs on the window, and a reading of the suppliers
 * to check them by. The calls that add or move a bill take the keys that addSupplier and addBill
 * give back, while payments find their supplier by name. Links are built from the supplier's
 * record and not from its key alone, so the record is read first.
 */
import { createAccount } from '../../app/data/ledger/accounts'
import { createLocalTransactions } from '../../app/data/ledger/transactions'
import { isLinked, keyOf, linkTo } from '../../app/data/records/links'
import { listRecords } from '../../app/data/records/listRecords'
import { saveRecords } from '../../app/data/records/saveRecords'
import { updateStockMovementCost } from '../../app/data/stock/editMovement'
import { loadSupplierBillLedger } from '../../app/data/suppliers/billLedger'

/** What journeys do in the back office without its screens. Records are named by their keys. */
const services = {
  addAccount: createAccount,

  // Gives the key back, which renameSupplier, addBill and moveBill need.
  addSupplier: (supplier_name: string) =>
    saveRecords(async records => keyOf(await records.create('suppliers', { supplier_name }))),

  renameSupplier: (supplier: string, supplier_name: string) =>
    saveRecords(records => records.update('suppliers', supplier, { supplier_name })),

  addBill: (supplier: string, bill_amount: number) =>
    saveRecords(async records => {
      // The supplier is read through the same records as the bill is written with, so both belong
      // to one save.
      const link = linkTo('supplier_id', await records.get('suppliers', supplier))
      return keyOf(await records.create('supplier_bills', { ...link, bill_date: '2026-08-01', bill_amount }))
    }),

  // Only the link to the supplier changes. The amount and date of the bill stay.
  moveBill: (bill: string, supplier: string) =>
    saveRecords(async records =>
      records.update('supplier_bills', bill, linkTo('supplier_id', await records.get('suppliers', supplier))),
    ),

  /** By cheque, to the supplier of this name. */
  async pay(name: string, from_account_id: number, amount: number, status: string) {
    const supplier = (await listRecords('suppliers')).find(({ supplier_name }) => supplier_name === name)
    const payment = {
      type: 'Payment',
      payment_method: 'Check',
      date: '2026-08-02',
      from_account_id,
      amount,
      status,
    }
    await createLocalTransactions([{ ...payment, ...linkTo('supplier_id', supplier) }])
  },

  /** Cheques that wait for the printer, to the supplier of this name. */
  async writeCheques(name: string, cheques: { bank_name: string; amount: number; date: string }[]) {
    const supplier = (await listRecords('suppliers')).find(({ supplier_name }) => supplier_name === name)
    // All cheques are drawn on the first account in the list.
    const [account] = await listRecords('accounts')
    const payment = {
      type: 'Payment',
      payment_method: 'Check',
      status: 'Pending',
      cheque_print_status: 'ready_to_print',
      supplier_name: name,
      ...linkTo('supplier_id', supplier),
      ...linkTo('from_account_id', account),
    }
    // The cheque's own bank, amount and date are laid over the shared fields, and all cheques go
    // to the ledger in one call.
    await createLocalTransactions(cheques.map(cheque => ({ ...payment, ...cheque })))
  },

  /** Of the newest goods on the only bill. */
  async correctCost(cost: number) {
    const [bill = {}] = await listRecords('supplier_bills')
    // Removed lines stay in the ledger of the bill, so the first one that is not removed is taken.
    const line = (await loadSupplierBillLedger(bill))?.items.find(item => !item.is_removed)
    await updateStockMovementCost(line?.movement.pk, cost)
  },

  /** Each supplier with the amounts of his bills, and whether the server knows him. */
  async suppliers() {
    const [suppliers, bills] = await Promise.all([listRecords('suppliers'), listRecords('supplier_bills')])
    // Sorted by name, so that the order does not depend on how the records are stored. The amounts
    // of each supplier are sorted as text: 90 and 1000 come out as 1000, 90. An id of null means
    // that the supplier has not been sent.
    return suppliers
      .sort((a, b) => a.supplier_name.localeCompare(b.supplier_name))
      .map(supplier => ({
        key: keyOf(supplier),
        name: supplier.supplier_name,
        isSent: supplier.id !== null,
        bills: bills
          .filter(bill => isLinked(bill, 'supplier_id', supplier))
          .map(bill => bill.bill_amount)
          .sort(),
      }))
  },
}

Reflect.set(window, 'recordServices', services)
