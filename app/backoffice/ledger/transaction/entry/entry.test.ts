/*
 * Checks the ledger dialog's logic without any rendering: a test opens an entry from a set of
 * records, folds actions over it, and looks at its values, its first fault or the transactions it
 * would store. The small helpers below build those actions, so that a test reads as the steps of a
 * user. Divided payments are read through listParts, and edits through changesTo, which compares
 * the result with the stored record. The same surroundings go to openEntry, findFault and
 * toTransactions, since accounts, suppliers and banks are looked up there by key.
 */
import { describe, expect, test } from 'vitest'
import { isChequeReadyToPrint } from '../../../../../common/ledger/customerIncome'
import type { LedgerMethod } from '../../../../../common/ledger/vocabulary'
import type { KindFields } from '../../../../../common/records/fields/kindFields'
import type { PhotoReading } from '../../../../data/banks/scanCheques'
import { type DivisionAction, listParts, weekBalancesAfter } from './division'
import type { Entry, Surroundings, Values } from './entry'
import { findFault } from './findFault'
import { type Opening, openEntry, withDraft } from './openEntry'
import { type Action, reduceEntry } from './reduceEntry'
import { bankChoiceOf } from './savedBanks'
import { changesTo, toTransactions } from './toTransactions'

/**
 * A Monday, which the weekly limits below rely on: 4 to 10 March is one week. Weekly parts from
 * here fall on the 4th, 11th and 18th.
 */
const TODAY = '2024-03-04'
/**
 * The given fields are spread last, so a test can also replace one of the defaults. Both ids of
 * the server are null, which leaves local_id to link records by.
 */
const record = <Fields>(local_id: string, fields: Fields) => ({
  ...{
    pk: local_id,
    id: null,
    server_id: null,
    local_id,
    business_id: 1,
    branch_id: 1,
    created_at: '',
    updated_at: '',
  },
  ...fields,
})
/**
 * The account number is derived from the key, so an expected value such as second-1 tells which
 * profile was used.
 */
const profile = (key: string, bank_name: string, more = {}) =>
  record(key, {
    account_details: { bank_name, account_number: `${key}-1`, account_holder_name: 'Holder', ...more },
  })

/**
 * Net 30 puts the due day at 2024-04-03 when counted from TODAY, the date that the supplier tests
 * expect.
 */
const soap = record('soap', { supplier_name: 'Lanka Soap', payment_terms: 'Net 30' })
/**
 * Two profiles belong to the shop. The third is tied to the supplier by supplier_local_id, so it
 * can receive a transfer but cannot be used to write a cheque.
 */
const SHOP: Surroundings = {
  accounts: [record('cash', { account_name: 'Cash' }), record('bank', { account_name: 'Bank' })],
  suppliers: [soap],
  profiles: [
    profile('ours', 'DFCC Bank'),
    profile('second', 'NDB Bank'),
    profile('his', 'Amana Bank', { supplier_local_id: 'soap' }),
  ],
}
const SUPPLIER = { ...SHOP, lockedSupplier: soap }
const CUSTOMER = { ...SHOP, lockedCustomer: { id: 7, customer_name: 'Nimal' } }

/**
 * Both accounts are filled in from the last time, so a test about something else meets no missing
 * account. What is passed in replaces a whole default: a test that gives a division has to give it
 * in full.
 */
const open = (around: Surroundings, more: Partial<Opening> = {}) =>
  openEntry(around, {
    today: TODAY,
    division: { isOn: false, count: 3, gap: 'weekly', customDays: 14, anchorEnd: false },
    lastAccounts: { from_account_id: 'cash', to_account_id: 'bank' },
    ...more,
  })
const after = (entry: Entry, ...actions: Action[]) => actions.reduce(reduceEntry, entry)
const enter = (values: Partial<Values>): Action => ({ do: 'enter', values })
const leave: Action = { do: 'leaveAmount' }
const kind = (type: string): Action => ({ do: 'chooseType', type })
const by = (method: Values['payment_method']): Action => ({ do: 'chooseMethod', method })
const bank = (key: string): Action => ({ do: 'chooseSavedBank', key })
const divide = (step: DivisionAction): Action => ({ do: 'divide', step })
const inParts = (choices = {}) => divide({ do: 'choose', choices: { isOn: true, ...choices } })
const partAmount = (part: number, amount: number) => divide({ do: 'setAmount', part, amount })
/**
 * Takes the part as listParts shows it at that moment, so the lock pins the computed date and
 * amount. Calling it again for the same number unlocks the part, and a number that is not listed
 * leaves the entry as it was.
 */
const lock = (entry: Entry, number: number) =>
  listParts(entry)
    .filter(part => part.number === number)
    .reduce((before, part) => after(before, divide({ do: 'toggleLock', part, bank: undefined })), entry)

const expense = after(open(SHOP), kind('Expense'), enter({ amount: 100 }))

describe('by itself', () => {
  test('a large amount makes a pending cheque once it is left, and changes no method that was chosen', () => {
    const large = after(expense, enter({ amount: 100_000 }))
    expect(large.values).toMatchObject({ payment_method: 'Check', status: 'Pending' })
    // Until the amount field is left, the switch to a cheque can be undone: going back to 10,000
    // restores method, status and print status together, so typing a zero too many does no harm.
    expect(after(large, enter({ amount: 10_000 })).values).toEqual({ ...expense.values, amount: 10_000 })
    // Leaving the field settles the cheque. Neither the small nor the second large amount may then
    // touch the method, or the status that was set afterwards.
    const left = after(large, leave, enter({ status: 'Completed' }))
    expect(after(left, enter({ amount: 1 }), enter({ amount: 181_000 })).values).toMatchObject({
      payment_method: 'Check',
      status: 'Completed',
    })
    // Cash was picked by hand here, so 160,000 does not turn it into a cheque again.
    const inCash = after(large, leave, by('Cash'), enter({ amount: 1 }), enter({ amount: 160_000 }))
    expect(inCash.values).toMatchObject({ payment_method: 'Cash', status: 'Completed' })
  })

  test('the only account is chosen, and of several the one of the last time', () => {
    // Empty keys stand for a first use with nothing remembered. One account leaves no choice and
    // is taken, whereas with two the field stays empty.
    const lastAccounts = { from_account_id: '', to_account_id: '' }
    const [cash] = SHOP.accounts
    const shop = { ...SHOP, accounts: cash ? [cash] : [] }
    expect(open(shop, { lastAccounts }).values.from_account_id).toBe('cash')
    expect(open(SHOP, { lastAccounts }).values.from_account_id).toBe('')
  })

  test('the status follows the date, until another one is chosen', () => {
    const later = after(expense, enter({ date: '2024-03-05' }))
    expect(later.values.status).toBe('Pending')
    expect(after(later, enter({ date: '2024-03-01' })).values.status).toBe('Completed')
    // Cancelled is a status chosen by hand, so it has to survive both a new date and a new method.
    // Either of them would otherwise work the status out again.
    const cancelled = after(later, enter({ status: 'Cancelled' }), enter({ date: '2024-03-01' }), by('Check'))
    expect(cancelled.values.status).toBe('Cancelled')
  })

  test("a customer's cheque is pending, whatever its day and in however many parts", () => {
    // The day lies before TODAY, which would make any other payment Completed. Changing to cash
    // below brings that rule back.
    const cheque = after(open(CUSTOMER, { initialAmount: 100 }), by('Check'), enter({ date: '2024-03-01' }))
    expect(cheque.values.status).toBe('Pending')
    expect(listParts(after(cheque, inParts())).map(({ status }) => status)).toEqual(Array(3).fill('Pending'))
    expect(after(cheque, by('Cash')).values.status).toBe('Completed')
    const edited = record('paid', { type: 'Income', date: TODAY, amount: 250, status: 'Completed' })
    // For a stored payment, moving the day ahead makes cash Pending, but a cheque already marked
    // Completed stays so: its status does not follow the date.
    const later = (payment_method: string) =>
      after(open({ ...CUSTOMER, edited: { ...edited, payment_method } }), enter({ date: '2024-03-09' }))
    expect(later('Cash').values.status).toBe('Pending')
    expect(later('Check').values.status).toBe('Completed')
  })

  test('a supplier is paid what is open, in cash today and else when his bills fall due', () => {
    const paid = open(SUPPLIER, { initialAmount: 1250.5 })
    expect(paid.values).toMatchObject({ date: TODAY, status: 'Completed', amount: 1250.5 })
    const due = { date: '2024-04-03', status: 'Pending' }
    expect(after(paid, by('Check')).values).toMatchObject(due)
    // Going back to cash must also take back the due date that the cheque had brought in.
    expect(after(paid, by('Check'), by('Cash')).values).toMatchObject({ date: TODAY, status: 'Completed' })
    // 200,000 is large enough to open as a cheque, so the due date applies without any choice of
    // method. A negative opening amount, as in the next check, leaves the field empty.
    expect(open(SUPPLIER, { initialAmount: 200_000 }).values).toMatchObject(due)
    expect(open(SUPPLIER, { initialAmount: -5 }).values.amount).toBeNull()
  })

  test.each([
    ['2024-03-04', '2024-03-07', 'today'],
    ['2024-04-03', '2024-04-06', "the day when the supplier's bills fall due"],
    ['2024-03-05', '2024-03-05', 'a day chosen by hand'],
  ])('a draft of %s comes back three days later with %s: %s', (date, expected) => {
    // The draft is made on 4 March and reopened on the 7th. A date equal to the draft's own today
    // or due day counts as a default and moves along, the latter to 7 March plus 30 days. The 5th
    // matches neither and stays.
    const draft = after(open(SHOP), kind('Payment'), enter({ supplier_pick: 'soap', date }))
    const { values } = withDraft(open(SHOP, { today: '2024-03-07' }), draft, SHOP)
    expect(values).toMatchObject({ date: expected, supplier_pick: 'soap' })
  })

  test("a transfer goes to the supplier's account, on which no cheque can be written", () => {
    const transfer = after(open(SUPPLIER, { initialAmount: 5 }), by('Bank Transfer'))
    expect(bankChoiceOf(transfer, SUPPLIER).saved?.value).toBe('his')
    expect(findFault(after(transfer, bank('his'), by('Check')), SUPPLIER)?.at).toBe('savedBank')
  })
})

describe('divided payments', () => {
  const divided = after(expense, inParts())

  test('those of suppliers divide no payment of a customer', () => {
    // The remembered choice is switched on for both. It takes effect for the supplier, while a
    // customer's payment starts undivided and is split only after a choice in the dialog itself.
    const division = { isOn: true, count: 3, gap: 'weekly', customDays: 14, anchorEnd: false } as const
    const partsOf = (around: Surroundings) => listParts(open(around, { initialAmount: 500, division }))
    expect([SUPPLIER, CUSTOMER].map(around => partsOf(around).length)).toEqual([3, 0])
  })

  const amounts = (entry: Entry) => listParts(entry).map(({ amount }) => amount)
  const days = (entry: Entry) => listParts(entry).map(({ date }) => date.slice(5))

  test('only the amount typed last stays, and those that are locked', () => {
    const typed = after(divided, partAmount(2, 50))
    // The 50 of part 2 was not locked and goes once part 1 is typed, so the remaining 90 is shared
    // as 45 and 45.
    expect(amounts(after(typed, partAmount(1, 10)))).toEqual([10, 45, 45])
    // A new total also drops the typed 50, which leaves three equal parts of 30.
    expect(amounts(after(typed, enter({ amount: 90 })))).toEqual([30, 30, 30])
    // With part 2 locked at 50 and part 1 typed as 10, part 3 has to take the remaining 40.
    expect(amounts(after(lock(typed, 2), partAmount(1, 10)))).toEqual([10, 50, 40])
    // Locking twice is unlocking, and that gives up the 50 too. 100 does not divide evenly by
    // three, and the spare cent goes to the first part.
    expect(amounts(lock(lock(typed, 2), 2))).toEqual([33.34, 33.33, 33.33])
  })

  test('a moved date follows the schedule again when that changes, unless it is locked', () => {
    const moved = after(divided, divide({ do: 'set', field: 'dates', part: 2, value: '2024-03-13' }))
    // Part 3 is counted from the moved date and not from the first one: a week after the 13th is
    // the 20th.
    expect(days(moved)).toEqual(['03-04', '03-13', '03-20'])
    expect(days(after(moved, inParts({ count: 2 })))).toEqual(['03-04', '03-11'])
    // A new start date counts as a change of schedule as well, so the moved date is dropped here
    // too.
    expect(days(after(moved, enter({ date: '2024-03-05' })))).toEqual(['03-05', '03-12', '03-19'])
    expect(days(after(lock(moved, 2), inParts({ count: 2 })))).toEqual(['03-04', '03-13'])
  })

  test('locked parts that miss the total by a cent are refused', () => {
    // The locks hold 33.34, 33.33 and 33.33, which make 100.00. No unlocked part is left to take
    // up the extra cent of the new total.
    const locked = after([1, 2, 3].reduce(lock, divided), enter({ amount: 100.01 }))
    expect(findFault(locked, SHOP)?.message).toBe('Divided payment amounts must add up to the total amount')
  })

  test("each part shows what its week's limit still allows", () => {
    // Three parts of 10,000 fall on 4, 8 and 12 March, the first two in one week and the last in
    // the next.
    const parts = listParts(
      after(divided, enter({ amount: 30_000 }), inParts({ gap: 'custom', customDays: 4 })),
    )
    // 10 March is the Sunday of the first week, so 20,000 of its 35,000 is gone before any part:
    // 5,000 is left after part 1 and -5,000 after part 2. Part 3 opens a new week and leaves
    // 25,000.
    expect(weekBalancesAfter(parts, 35_000, [{ date: '2024-03-10', amount: 20_000 }])).toEqual([
      5000, -5000, 25_000,
    ])
  })

  test('each is stored with its own day, status, bank and place in the row', () => {
    const otherBank = divide({ do: 'set', field: 'banks', part: 2, value: 'second' })
    // Part 2 names its own bank, while parts 1 and 3 use the one chosen for the whole entry. The
    // blanks around the note must be gone before the place in the row is added to it.
    const entry = after(divided, by('Check'), bank('ours'), otherBank, enter({ notes: ' Rent ' }))
    expect(findFault(entry, SHOP)).toBeNull()
    expect(toTransactions(entry, SHOP, '')).toMatchObject([
      {
        amount: 33.34,
        status: 'Completed',
        bank_name: 'DFCC Bank',
        notes: 'Rent · Payment 1 of 3',
        to_account_local_id: null,
      },
      { date: '2024-03-11', status: 'Pending', bank_name: 'NDB Bank', cheque_account_number: 'second-1' },
      { amount: 33.33, from_account_local_id: 'cash', cheque_print_status: 'ready_to_print' },
    ])
    // Keeps the first profile alone, as if the bank chosen for part 2 had been deleted meanwhile.
    const without = { ...SHOP, profiles: SHOP.profiles.slice(0, 1) }
    expect(findFault(entry, without)?.message).toBe('Select a saved bank for payment 2')
    // Forgetting the bank removes the choice of part 2, which then falls back to the bank of the
    // whole entry. That one still exists, so no fault remains.
    expect(findFault(after(entry, { do: 'forgetSavedBank', key: 'second' }), without)).toBeNull()
  })
})

/**
 * A new account with its bank chosen but holder and number still empty. The cases below add fields
 * to it until the fault they want comes first.
 */
const newBank = [by('Check'), bank('new'), enter({ cheque_bank_dropdown: 'NDB Bank' })]
const hisCheque = [by('Check'), enter({ cheque_bank_dropdown: 'NDB Bank' })]
/**
 * Gives whichever part it is called for the same number, so using it on two parts makes the
 * duplicate that must be refused.
 */
const numbered = (part: number) => divide({ do: 'set', field: 'chequeNumbers', part, value: '17' })

// Only the first fault is reported, so the order of the checks matters: the first case lacks both
// amount and date and must name the amount. Where the bank is changed after the holder was typed,
// the holder is asked for again, since he belonged to the account at the former bank. With 100 in
// total, 100 typed for part 1 leaves nothing for the others, which is refused as an amount of 0.
test.each<[string, Surroundings, Action[]]>([
  ['Amount must be greater than 0', SHOP, [kind('Salary'), enter({ amount: null, date: '' })]],
  ['Date is required (DD.MM.YYYY)', SHOP, [kind('Salary'), enter({ date: '' })]],
  ['From account is required', SHOP, [kind('Salary'), enter({ from_account_id: 'deleted' })]],
  ['Transfer requires both From and To accounts', SHOP, [kind('Income'), kind('Transfer')]],
  ['From and To accounts must be different', SHOP, [kind('Transfer'), enter({ to_account_id: 'cash' })]],
  ['Supplier is required for payment transactions', SHOP, [kind('Payment')]],
  [
    'Bank name is required for bank payments',
    SUPPLIER,
    [...newBank, enter({ cheque_bank_dropdown: '__other__' })],
  ],
  [
    'Account holder is required',
    SUPPLIER,
    [...newBank, enter({ paying_account_holder: 'Us' }), enter({ cheque_bank_dropdown: 'DFCC Bank' })],
  ],
  ['Account number is required', SUPPLIER, [...newBank, enter({ paying_account_holder: 'Us' })]],
  ['Number of payments must be between 2 and 120', SUPPLIER, [inParts({ count: 500 })]],
  ['Enter a valid days gap between payments (1–365)', SUPPLIER, [inParts({ gap: 'custom', customDays: 0 })]],
  ['Amount must be greater than 0', SUPPLIER, [inParts(), partAmount(1, 100)]],
  ['Cheque number is required', CUSTOMER, hisCheque],
  [
    'Each cheque payment needs its own cheque number',
    CUSTOMER,
    [...hisCheque, inParts({ count: 2 }), numbered(1), numbered(2)],
  ],
])('refuses: %s', (message, around, actions) => {
  expect(findFault(after(open(around, { initialAmount: 100 }), ...actions), around)?.message).toBe(message)
})

test('the bank of an account may be chosen after its number and holder were typed', () => {
  // No bank was set when number and holder were typed, so choosing one must not clear them, unlike
  // a change from one bank to another. The bank's name is then typed in a second step.
  const entry = after(
    open(SUPPLIER, { initialAmount: 100 }),
    ...[by('Check'), bank('new'), enter({ cheque_account_number: '8001', paying_account_holder: 'Us' })],
    ...[enter({ cheque_bank_dropdown: '__other__' }), enter({ cheque_bank_other: 'Our Bank' })],
  )
  expect(findFault(entry, SUPPLIER)).toBeNull()
})

describe('photos of cheques', () => {
  const cheque = {
    bank_name: 'HNB',
    cheque_number: '004512',
    cheque_date: '2024-02-01',
    amount_lkr: '150000.00',
  }
  // The order is that of real use: photos appear, the user types while waiting, then the readings
  // arrive. What comes in as meanwhile therefore counts as touched. The account is entered last
  // because no cheque tells where the money goes.
  function scanned(readings: PhotoReading[], ...meanwhile: Action[]) {
    const photos = readings.map((_, index) => `photo ${index}`)
    return after(
      open(CUSTOMER, { photoCount: readings.length }),
      { do: 'review', step: { do: 'showPhotos', photos } },
      ...meanwhile,
      { do: 'review', step: { do: 'takeReadings', readings } },
      enter({ to_account_id: 'bank' }),
    )
  }

  test('one cheque fills in what was not typed meanwhile, and stays pending', () => {
    // The 900 typed while waiting wins over the 150,000 that is read, whereas the date, which
    // nobody touched, comes from the cheque. That day is past, yet the payment stays Pending.
    const entry = scanned([{ cheques: [cheque], warning: '' }], enter({ amount: 900 }))
    expect(entry.scan?.message).toBe('Cheque details filled in. Review them against the photo.')
    expect(toTransactions(entry, CUSTOMER, '')).toMatchObject([
      {
        type: 'Income',
        customer_id: 7,
        from_account_local_id: null,
        amount: 900,
        date: '2024-02-01',
        status: 'Pending',
        bank_name: 'Hatton National Bank (HNB)',
        check_number: '004512',
        pictures: [{ url: 'photo 0' }],
      },
    ])
  })

  test('several become rows, one for a photo that failed too, and each payment keeps its own photo', () => {
    // The first photo yields the same cheque twice and the second yields none, which makes three
    // rows with ids 0, 1 and 2. The empty row is not counted in the message.
    const entry = scanned([
      { cheques: [cheque, cheque], warning: '' },
      { cheques: [], warning: 'Too dark' },
    ])
    expect(entry.scan?.message).toBe('2 cheques found. Check the photos and fill in missing details.')
    expect(findFault(entry, CUSTOMER)?.message).toBe(
      'Cheque 2: this bank and cheque number are already in the list.',
    )
    const changes = { bank: '__other__', otherBank: 'Rural Bank', number: '9', date: TODAY, amount: 5 }
    // Removes the duplicate and completes the row of the failed photo by hand. Rows are addressed
    // by id and not by position, so id 2 still fits after id 1 is gone.
    const mended = after(
      entry,
      { do: 'review', step: { do: 'removeCheque', id: 1 } },
      { do: 'review', step: { do: 'changeCheque', id: 2, changes } },
    )
    expect(findFault(mended, CUSTOMER)).toBeNull()
    // The numbering is of the rows that are left, but the second payment must still carry photo 1,
    // the picture it was typed from.
    expect(toTransactions(mended, CUSTOMER, '')).toMatchObject([
      { amount: 150_000, status: 'Pending', pictures: [{ url: 'photo 0' }] },
      { bank_name: 'Rural Bank', notes: 'Payment 2 of 2', pictures: [{ url: 'photo 1' }] },
    ])
  })
})

describe('an edit', () => {
  // Its day is past although it is Pending, and its amount is a large one. An edit that applied
  // the rules for new payments would therefore change status or method unasked.
  const edited = record<KindFields['transactions']>('paid', {
    ...{
      type: 'Expense',
      date: '2024-01-01',
      amount: 150_000,
      status: 'Pending',
      from_account_local_id: 'cash',
      notes: 'Rent',
    },
    ...{ payment_method: 'Bank Transfer', bank_name: 'DFCC Bank', paying_account_holder: 'Holder' },
    ...{ cheque_account_number: 'ours-1', cheque_print_status: 'printed' },
  })
  const around = { ...SHOP, edited }
  // An edit books a single transaction, so the first result is compared with the stored record.
  // The empty object satisfies the type of an index that may find nothing.
  const changes = (...actions: Action[]) =>
    changesTo(edited, toTransactions(after(open(around), ...actions), around, '')[0] ?? {})

  // Opening and saving without a change must store nothing. An emptied note is stored as null, so
  // that the old text is really cleared. With a new method the status is stored too, even where it
  // is the same as before.
  test.each<[Action[], object]>([
    [[], {}],
    [[enter({ amount: 200_000, notes: '' })], { amount: 200_000, notes: null }],
    [[bank('second')], { bank_name: 'NDB Bank', cheque_account_number: 'second-1' }],
    [[by('Cash')], { payment_method: 'Cash', status: 'Pending', bank_name: null }],
  ])('stores only what was changed: %j', (actions, stored) => expect(changes(...actions)).toEqual(stored))

  test('takings that were booked without a bank are corrected without one', () => {
    const accounts = { from_account_local_id: null, to_account_local_id: 'bank' }
    const takings = { ...edited, ...accounts, type: 'Income', bank_name: null }
    const at = { ...SHOP, edited: takings }
    const entry = after(open(at), enter({ amount: 12_340 }))
    expect(findFault(entry, at)).toBeNull()
    expect(changesTo(takings, toTransactions(entry, at, '')[0] ?? {})).toEqual({ amount: 12_340 })
    // Without a bank the record is accepted only as it was booked. Changing the method to a cheque
    // makes a bank account necessary.
    expect(findFault(after(entry, by('Check')), at)?.at).toBe('savedBank')
  })

  test('an account and a supplier that were deleted since stay on a payment until others are chosen', () => {
    // Neither the account nor the supplier is among the records of SHOP, so both fields open with
    // nothing picked.
    const gone = { type: 'Payment', from_account_local_id: 'old', supplier_id: 7, supplier_name: 'Gone' }
    const at = { ...SHOP, edited: { ...edited, ...gone } }
    const storedOf = (entry: Entry) => changesTo(at.edited, toTransactions(entry, at, '')[0] ?? {})
    const corrected = after(open(at), enter({ notes: 'Rent of May' }))
    expect(findFault(corrected, at)).toBeNull()
    expect(storedOf(corrected)).toEqual({ notes: 'Rent of May' })
    expect(storedOf(after(corrected, enter({ from_account_id: 'bank' })))).toMatchObject({
      from_account_local_id: 'bank',
    })
    // What was deleted is kept only while the type stays the same. As a transfer the payment needs
    // an account that exists.
    expect(findFault(after(corrected, kind('Transfer')), at)?.at).toBe('from_account_id')
  })

  test.each<[string, object]>([
    ['a transfer between two accounts', { type: 'Transfer', to_account_local_id: 'older' }],
    ['a payment whose supplier is known by his id alone', { type: 'Payment', supplier_id: 7 }],
  ])('%s stays whole when all that it names was deleted', (_, gone) => {
    // This supplier has no name, and neither does the payment in the second case. Two missing
    // names must not pass for a match, or the payment would be taken for his.
    const suppliers = [soap, record('nameless', {} as typeof soap)]
    const at = { ...SHOP, suppliers, edited: { ...edited, from_account_local_id: 'old', ...gone } }
    const corrected = after(open(at), enter({ notes: 'Rent of May' }))
    expect(findFault(corrected, at)).toBeNull()
    expect(changesTo(at.edited, toTransactions(corrected, at, '')[0] ?? {})).toEqual({ notes: 'Rent of May' })
  })

  test('a cheque that was written by hand is not printed after a correction', () => {
    // A null print status marks a cheque that was not meant for the printer. Saving a new note
    // must not queue it, as happens with a new cheque.
    const at = { ...SHOP, edited: { ...edited, payment_method: 'Check', cheque_print_status: null } }
    const [corrected] = toTransactions(after(open(at), enter({ notes: 'Rent of May' })), at, '')
    expect(isChequeReadyToPrint(corrected)).toBe(false)
  })

  test.each<[string, LedgerMethod, object, Action[], object]>([
    [
      'a cleared cheque',
      'Check',
      {},
      [enter({ amount: 1 }), enter({ amount: 181_000 })],
      { amount: 181_000 },
    ],
    ['a small transfer', 'Bank Transfer', { amount: 90 }, [enter({ amount: 500_000 })], { amount: 500_000 }],
    [
      'a cancelled cheque',
      'Check',
      { status: 'Cancelled' },
      [enter({ date: '2024-01-02' })],
      { date: '2024-01-02' },
    ],
    [
      'a cheque that was cash',
      'Check',
      { status: 'Pending' },
      [by('Cash')],
      { payment_method: 'Cash', status: 'Completed', bank_name: null },
    ],
  ])('of %s books what was corrected', (_, payment_method, stored, actions, corrected) => {
    // What a case stores is spread last, so it can replace the Completed set here. The method of a
    // stored payment counts as chosen: 181,000 does not reopen the cleared cheque, and 500,000
    // does not turn the transfer into a cheque.
    const at = { ...SHOP, edited: { ...edited, payment_method, status: 'Completed', ...stored } }
    const [saved] = toTransactions(after(open(at), ...actions), at, '')
    expect(changesTo(at.edited, saved ?? {})).toEqual(corrected)
  })

  test.each([
    ['Expense', { type: 'Expense' }],
    ['Income', { type: 'Income', supplier_id: null, supplier_name: null }],
  ])('a payment that becomes %s', (type, stored) => {
    // The new values carry no supplier fields at all. Income must clear the stored supplier with
    // explicit nulls, while an expense leaves him on the record and changes the type alone.
    const payment = { ...edited, type: 'Payment', supplier_id: 7, supplier_name: 'Lanka Soap' }
    expect(changesTo(payment, { ...edited, type })).toEqual(stored)
  })
})
