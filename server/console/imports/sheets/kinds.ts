/*
 * Defines how one sheet row becomes the fields of a transaction or of a supplier bill. Each kind
 * pairs its columns with a `read` function that takes texts from the `RowReader`, looks up
 * accounts and suppliers through the finders and uses the form's defaults. A bad value does not
 * stop the reading: the reader notes a message and returns null, so one pass gathers the row's
 * faults. The returned fields are therefore fit to store only if the reader holds no messages.
 */
import {
  isBlankOrNonPositive,
  isNonPositive,
  type NameKind,
  SUPPLIER_BILL_IMPORT_FIELDS,
  TRANSACTION_IMPORT_FIELDS,
} from '../../../../common/console/sheetImports'
import type { ImportField } from '../../../../common/console/sheets'
import {
  CHEQUE_PRINT_STATUSES,
  needsFromAccount,
  needsToAccount,
  TRANSACTION_STATUSES,
  TRANSACTION_TYPES,
} from '../../../../common/ledger/vocabulary'
import type { Fields } from '../../../records/effects/effects'
import type { ImportForm } from './form'
import type { nameFinder } from './names'
import type { RowReader } from './RowReader'

type Finders = Record<NameKind, ReturnType<typeof nameFinder>>

/**
 * `isOmittable` judges the amount's text alone. The two kinds differ: for bills a blank amount
 * counts as well as one that is not positive.
 */
export interface SheetKind {
  kind: 'transactions' | 'supplier_bills'
  fields: readonly ImportField[]
  idLabel: string
  isOmittable(amount: string): boolean
  /** The record's fields. A `Named` stands for the id that it will have. */
  read(row: RowReader, find: Finders, form: ImportForm): Fields
}

export const TRANSACTIONS: SheetKind = {
  kind: 'transactions',
  fields: TRANSACTION_IMPORT_FIELDS,
  idLabel: 'Source ID',
  isOmittable: isNonPositive,
  read(row, find, form) {
    // An unknown type has already left its message; the empty text lets the rest of the row be
    // read.
    const type = row.oneOf('type', 'Type', TRANSACTION_TYPES) ?? ''
    // A default serves only where the type needs that side: an income must not leave the default account.
    const account = (field: string, label: string, isNeeded: boolean, defaultId: string) =>
      row.named(label, find.accounts(row.text(field), isNeeded ? defaultId : ''), isNeeded)
    const from = account('from_account', 'From account', needsFromAccount(type), form.default_from)
    const to = account('to_account', 'To account', needsToAccount(type), form.default_to)
    // An account that is yet to be created has no id, so its name is compared instead: two new
    // accounts called "Cash" are the same one. If either side is missing, there is nothing to
    // compare.
    if (from && to && (from.id ?? from.name) === (to.id ?? to.name))
      row.fault('From account and To account must differ.')
    // Only a payment must name its supplier. For other types a blank one is allowed, but a name
    // that the finder objects to is still a fault.
    const supplier = row.named('Supplier', find.suppliers(row.text('supplier_name')), type === 'Payment')
    const status = row.oneOf('status', 'Status', TRANSACTION_STATUSES)
    const optional = (field: string) => row.text(field) || null
    // The cheque fields are added only if the row has a cheque print status; spreading null adds
    // nothing. The cheque then counts as 'Cleared' for a completed transaction and as 'Pending'
    // for any other status. A blank last edited date stays null without a fault, while an
    // unreadable one gets a message.
    return {
      type,
      status,
      date: row.day('date', 'Date'),
      amount: row.amount('Amount'),
      from_account_id: from,
      to_account_id: to,
      supplier_id: supplier,
      supplier_name: supplier?.name ?? null,
      notes: optional('notes'),
      bank_name: optional('bank_name'),
      customer_name: optional('customer_name'),
      employee_name: optional('employee_name'),
      pictures: row.pictures(),
      last_edited_date: optional('last_edited_date') && row.day('last_edited_date', 'Last edited date'),
      ...(optional('cheque_print_status') && {
        payment_method: 'Check',
        cheq_status: status === 'Completed' ? 'Cleared' : 'Pending',
        cheque_print_status: row.oneOf('cheque_print_status', 'Cheque print', CHEQUE_PRINT_STATUSES),
      }),
    }
  },
}

export const SUPPLIER_BILLS: SheetKind = {
  kind: 'supplier_bills',
  fields: SUPPLIER_BILL_IMPORT_FIELDS,
  idLabel: 'Bill ID',
  isOmittable: isBlankOrNonPositive,
  read(row, find, form) {
    // The sheet's id serves as both `bill_id` and `bill_number`, and the search for known bills
    // goes by `bill_id`. A blank one is a fault, since the bill could not be recognised later.
    const id = row.text('source_id') || row.fault('Bill ID is required.')
    const day = row.day('date', 'Bill date')
    return {
      bill_id: id,
      bill_number: id,
      supplier_id: row.named(
        'Supplier',
        find.suppliers(row.text('supplier_name'), form.blank_supplier_id),
        true,
      ),
      bill_amount: row.amount('Bill amount'),
      bill_date: day,
      // Shops list their bills by the time of entry: old papers belong below today's. At noon it is that day everywhere.
      created_at: `${day}T12:00:00.000Z`,
      description: row.text('description') || null,
      bill_images: row.pictures(),
    }
  },
}
