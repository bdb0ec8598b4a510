/*
 * Builds the state a dialog starts with. A blank entry is made first, then a stored transaction,
 * cheque photos, or a locked supplier and an initial amount are worked into it. Supplier and
 * amount go through reduceEntry, so the same rules on method and day apply as when a user enters
 * them; stored values and the start of a scan are set directly and set off no rule. withDraft
 * takes a fresh entry of this kind as its base and lays a saved draft over it.
 */
import { toLedgerPaymentMethod } from '../../../../../common/ledger/vocabulary'
import { readNumber } from '../../../../../common/text/numbers'
import { addDays } from '../../../../../common/time/time'
import type { LedgerTransaction } from '../../../../data/ledger/transactions'
import { type Identified, isLinked, keyOf } from '../../../../data/records/links'
import { getDueDays } from '../../../../data/suppliers/supplierAccount'
import {
  type DivisionChoices,
  type Entry,
  type Mode,
  NEW_BANK,
  NO_BANK_DETAILS,
  type Surroundings,
  type Values,
} from './entry'
import { reduceEntry } from './reduceEntry'
import { listSavedBanks } from './savedBanks'

export interface Opening {
  today: string
  division: DivisionChoices
  lastAccounts: Pick<Values, 'from_account_id' | 'to_account_id'>
  /**
   * Null, zero and negative amounts leave the field empty.
   */
  initialAmount?: number | null
  /** Of cheques that are to be read. */
  photoCount?: number
}

/**
 * An edited transaction comes before any lock, and a locked customer before a locked supplier.
 * Editing with a locked supplier is therefore plain edit.
 */
function modeOf({ edited, lockedCustomer, lockedSupplier }: Surroundings): Mode {
  if (edited) return lockedCustomer ? 'customerEdit' : 'edit'
  if (lockedCustomer) return 'customer'
  return lockedSupplier ? 'supplier' : 'general'
}

/** What the dialog begins with. */
export function openEntry(around: Surroundings, opening: Opening): Entry {
  const { edited, lockedCustomer, lockedSupplier } = around
  const { today, initialAmount, photoCount } = opening
  const mode = modeOf(around)
  const [account, ...others] = around.accounts
  // A single account is filled in on both sides if none is remembered. In a Transfer that names
  // the same account twice, which findFault turns down.
  const only = account && others.length === 0 ? keyOf(account) : ''
  // In general mode the type reads Payment but does not count as picked, so findFault asks for it
  // until the user chooses.
  let entry: Entry = {
    mode,
    today,
    values: {
      type: lockedCustomer ? 'Income' : 'Payment',
      date: today,
      amount: null,
      from_account_id: opening.lastAccounts.from_account_id || only,
      to_account_id: opening.lastAccounts.to_account_id || only,
      supplier_pick: '',
      payment_method: 'Cash',
      ...NO_BANK_DETAILS,
      cheque_print_status: 'ready_to_print',
      check_number: '',
      status: 'Completed',
      notes: '',
    },
    isTypePicked: mode !== 'general',
    isDateChosen: false,
    dueDays: 0,
    isMethodChosen: false,
    whileSmall: null,
    showsMore: false,
    isAtRegister: null,
    savedBank: '',
    photos: [],
    division: {
      ...opening.division,
      // It was ticked for suppliers and expenses, and a customer pays once.
      isOn: opening.division.isOn && !lockedCustomer,
      dates: {},
      amounts: {},
      locks: {},
      banks: {},
      chequeNumbers: {},
    },
    scan: null,
  }
  // Comes before everything below, so neither photos nor an initial amount can overwrite what was
  // stored.
  if (edited) return withStored(entry, edited, around)
  if (lockedCustomer && photoCount) return withScan(entry, photoCount)
  if (lockedSupplier)
    entry = reduceEntry(entry, {
      do: 'chooseSupplier',
      key: keyOf(lockedSupplier),
      dueDays: getDueDays(lockedSupplier),
    })
  // A large amount can switch the method to Check here, which moves the day to the supplier's due
  // day: from 2024-03-10 with 30 days to 2024-04-09. whileSmall remains set, so a smaller amount
  // entered next takes the switch back.
  if (initialAmount && initialAmount > 0)
    entry = reduceEntry(entry, { do: 'enter', values: { amount: initialAmount } })
  return entry
}

/** A draft comes back. A day that it had by itself is counted from today again, or it would be booked on an old one. */
export function withDraft(fresh: Entry, draft: Partial<Entry> | null, { suppliers }: Surroundings): Entry {
  // The draft's today is the day it was left. It serves to recognise the date below and is not
  // carried over, nor are mode, photos and scan.
  const { values, division, today: leftOn = '', ...left } = draft ?? {}
  if (!values) return fresh
  // A draft that does not say whether its method was chosen counts as chosen, so a later amount
  // does not switch it.
  const { isTypePicked = false, isDateChosen = false, isMethodChosen = true } = left
  const { showsMore = false, savedBank = '' } = left
  const dueDays = getDueDays(suppliers.find(supplier => keyOf(supplier) === values.supplier_pick))
  // Left on 2024-03-10 with 30 due days, a date of 2024-04-09 gives 30; reopened on 2024-03-12 it
  // becomes 2024-04-11. The result may be 0, so it is compared with undefined. A date that fits
  // neither distance stays.
  const own = [0, dueDays].find(days => leftOn && values.date === addDays(leftOn, days))
  const date = own === undefined ? values.date : addDays(fresh.today, own)
  // The fresh entry comes first, so that fields the draft lacks keep a value.
  return {
    ...fresh,
    ...{ isTypePicked, isDateChosen, dueDays, isMethodChosen, showsMore, savedBank },
    values: { ...fresh.values, ...values, date },
    division: { ...fresh.division, ...division },
  }
}

/**
 * One blank per photo holds its place until showPhotos brings the pictures.
 */
function withScan(entry: Entry, photoCount: number): Entry {
  const photos = Array.from({ length: photoCount }, () => '')
  // The date is emptied so that an unread one is asked for instead of being booked on today. Null
  // rows mean that the cheque is still held by the form, and with nothing touched the reading may
  // fill every field.
  return {
    ...entry,
    values: { ...entry.values, payment_method: 'Check', status: 'Pending', date: '', to_account_id: '' },
    showsMore: true,
    scan: { photos, message: '', isIncomplete: false, warnings: [], touched: [], rows: null },
  }
}

/** No rule runs here: a stored transaction looks as it was stored until something is changed. */
function withStored(entry: Entry, stored: LedgerTransaction, around: Surroundings): Entry {
  const { accounts, suppliers } = around
  // A linked record that is gone gives an empty choice; findFault then asks keepsDeleted whether
  // that may stand.
  const pick = (record: Identified | undefined) => (record ? keyOf(record) : '')
  const payment_method = toLedgerPaymentMethod(stored.payment_method || 'Cash')
  // The supplier's link goes before the name, which serves records without a match. An empty name
  // is kept from matching, or it would pick a supplier at random.
  const values: Values = {
    type: entry.mode === 'customerEdit' ? 'Income' : stored.type || 'Payment',
    date: stored.date?.slice(0, 10) || entry.today,
    amount: readNumber(stored.amount),
    from_account_id: pick(accounts.find(account => isLinked(stored, 'from_account_id', account))),
    to_account_id: pick(accounts.find(account => isLinked(stored, 'to_account_id', account))),
    supplier_pick: pick(
      suppliers.find(supplier => isLinked(stored, 'supplier_id', supplier)) ??
        suppliers.find(({ supplier_name }) => supplier_name && supplier_name === stored.supplier_name),
    ),
    payment_method,
    cheque_bank_dropdown: stored.bank_name?.trim() ?? '',
    cheque_bank_other: '',
    paying_account_holder: stored.paying_account_holder?.trim() ?? '',
    cheque_account_number: stored.cheque_account_number?.trim() ?? '',
    cheque_branch: stored.cheque_branch?.trim() ?? '',
    // A cheque that was once written by hand must not go to the printer because its note was corrected.
    cheque_print_status:
      stored.cheque_print_status || (payment_method === 'Cash' ? 'ready_to_print' : 'not_printed'),
    check_number: stored.check_number ?? '',
    status: stored.status || 'Pending',
    notes: stored.notes ?? '',
  }
  const { cheque_bank_dropdown: bank, cheque_account_number: number } = values
  // Without a stored number the first saved account of that bank is taken, in the order of the
  // labels.
  const saved = listSavedBanks(around.profiles).find(
    ({ bankName, accountNumber }) => bankName === bank && (!number || accountNumber === number),
  )
  // Both flags are set so that later changes of amount or supplier leave the stored method and day
  // alone. A bank that matches no saved account, or any bank outside edit mode, opens as a new
  // account and so shows the stored details.
  return {
    ...entry,
    values,
    isDateChosen: true,
    isMethodChosen: true,
    showsMore: Boolean(values.notes.trim() || stored.pictures?.length),
    savedBank: bank && ((entry.mode === 'edit' && saved?.value) || NEW_BANK),
  }
}
