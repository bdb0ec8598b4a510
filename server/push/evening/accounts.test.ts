/*
 * Checks what the evening tells an owner when a drawer's takings and the accounts do not agree,
 * and that it stays silent where they differ for a harmless reason. A case prepares a shop, sells
 * and closes a drawer, and may then push the transactions that the close is said to have made.
 * What a close claims in `close_postings` and what really arrives as a transaction are set apart
 * from each other, since most cases live on the gap between them. The sums share one pattern: of
 * 86,000 counted, 85,000 are takings and 1,000 stays in the drawer. The last test leaves drawers
 * aside and follows a customer with a debt who is hidden and shown again.
 */
import { expect, test } from 'vitest'
import { hire } from '../../accounts/testing'
import type { Sent } from '../../sync/push/testing'
import { expectOnly, expectTold, inHours, type Shop, shopWithDrawer } from './testing'

/** An account of the owner's. */
async function makeBox({ pushAsOwner }: Shop): Promise<number> {
  // It starts at zero, so that whatever it holds later came from the case itself.
  const data = { account_name: 'Box', account_type: 'Cash', status: 'active', opening_balance: 0 }
  // The server answers with its own number under the local id. That local id is fixed, so a case
  // makes one such account at most.
  const { new_ids } = await pushAsOwner({ entity: 'account', action: 'create', local_id: 'box', data })
  return Number(new_ids.box)
}

/** By the owner. Answers where its money went before. */
async function linkMethod({ storedWithFirst, pushAsOwner }: Shop, code: string, ledger_account_id: unknown) {
  const entity = 'pos_v3_payment_methods'
  // Read before the update, because the former account is the answer. This lets calls be nested:
  // the inner one points the method to a new account, and the outer one puts back what the inner
  // one returned.
  const method = (await storedWithFirst(entity)).find(one => one.method_code === code)
  await pushAsOwner({ entity, action: 'update', entity_id: method?.id, data: { ledger_account_id } })
  return method?.ledger_account_id
}

/** Its cash of 85,000 goes into this account. */
async function closeInto(shop: Shop, to_account_id: unknown, from_account_id?: unknown) {
  // One time for both the close and its entry: the entry names its close by `register_closed_at`,
  // so a second call of `inHours` could give them different times.
  const closed_at = inHours(0)
  // The claim is under `cash:1` whatever account is passed in, while the entry booked below
  // carries the number of the account that really gets the money.
  const sums = { closing_cash: 86_000, total_sales_count: 1, close_postings: { 'cash:1': 85_000 } }
  await shop.close('REG-1', { closed_at, ...sums })
  await bookClose(shop, { to_account_id, from_account_id }, closed_at)
}

/**
 * `accounts` is spread after the defaults, so a caller can replace more than the accounts: `type`,
 * `amount`, `posting_key` and even `closed_stretch` are overridden this way in cases below.
 * Without that it is an income of 85,000 for the stretch since the opening.
 */
async function bookClose({ push }: Shop, accounts: object, closed_at: string) {
  const mark = { register_number: 'REG-1', closed_stretch: 'REG-1@opening', register_closed_at: closed_at }
  const cash = {
    type: 'Income',
    amount: 85_000,
    posting_key: `cash:${Object(accounts).to_account_id}`,
    ...accounts,
  }
  const data = { ...mark, ...cash, date: closed_at.slice(0, 10), status: 'completed' }
  // The posting key is also the local id, so entries of one case need different keys, such as
  // `cash:` with two different account numbers.
  const answer = await push({ entity: 'transaction', action: 'create', local_id: data.posting_key, data })
  // An entry that was refused would look just like one that never came, and a case that expects
  // "Not in the accounts" would pass for the wrong reason.
  expect(answer.errors).toEqual([])
}

// Each row has the words for the test's name, the notice expected, and the deeds that should bring
// it about. The deeds get a shop of their own from the row's function argument, so rows can be
// added or moved freely.
test.each<[string, string, (shop: Shop) => Promise<unknown>]>([
  [
    'takings that no account has got, also where the drawer is taken up again',
    'Not in the accounts',
    async ({ by, close, recount, closeWithTakings }) => {
      await closeWithTakings({ close_postings: undefined })
      await recount(by, '/recall', 86_000)
      // 0.001 hours are 3.6 seconds, enough to put the second close after the first without
      // leaving the day's news.
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000, close_postings: undefined })
    },
  ],
  [
    'takings that no account has got, though the key for cash has another picture since',
    'Not in the accounts',
    async ({ push, storedWithFirst, closeWithTakings }) => {
      // An edit that touches nothing about money, made after the close. It must not make the
      // method look as if it had been without an account when the drawer was closed.
      await closeWithTakings({ close_postings: undefined })
      const [cash] = await storedWithFirst('pos_v3_payment_methods')
      const data = { method_icon: 'x' }
      await push({ entity: 'pos_v3_payment_methods', action: 'update', entity_id: cash?.id, data })
    },
  ],
  [
    'takings that no account has got, whatever ways to pay were added and deleted that day',
    'Not in the accounts',
    async ({ server, businessId, branchId, closeWithTakings }) => {
      // Written straight into the table, as 4,000 separate pushes would be slow. The rows are
      // deleted already and each has a former term, so they add history to look through but no
      // usable way to pay. Their ids start above a billion, to keep clear of those given out
      // normally.
      await server.database.query(
        `insert into records (kind, business_id, id, branch_id, created_at, updated_at, changed_at, created_no, change_no, deleted_at, data)
         select 'pos_v3_payment_methods', $1, 1e9 + n, $2, now(), now(), now(), 1, 1, now(), jsonb_build_object(
                'method_code', n, 'former_terms', jsonb_build_array(jsonb_build_object('no', 2, 'until', now(), 'deleted_at', null)))
           from generate_series(1, 4000) n`,
        [businessId, branchId],
      )
      await closeWithTakings({ close_postings: undefined })
    },
  ],
  [
    'takings that their close has booked into another account',
    'Not in the accounts',
    async shop => {
      await shop.sell('A1')
      // Cash is still linked to its first account, so 85,000 in the box is in the wrong place
      // although the books do contain the sum.
      await closeInto(shop, await makeBox(shop))
    },
  ],
  [
    'takings that their close has taken out of the account which gets them',
    'Not in the accounts',
    async shop => {
      const [account] = await shop.storedWithFirst('accounts')
      await shop.sell('A1')
      // The same account on both sides: 85,000 goes in and 85,000 comes out, which leaves it with
      // nothing.
      await closeInto(shop, account?.id, account?.id)
    },
  ],
  [
    'takings that their close has booked into a former account, which was put to rest',
    'Not in the accounts',
    async shop => {
      const box = await makeBox(shop)
      // The inner call links cash to the box and the outer one links it back, so the box is a
      // former account by the time of the sale. It is then made inactive before anything is sold.
      await linkMethod(shop, 'cash', await linkMethod(shop, 'cash', box))
      const data = { status: 'inactive' }
      await shop.pushAsOwner({ entity: 'account', action: 'update', entity_id: box, data })
      await shop.sell('A1')
      await closeInto(shop, box)
    },
  ],
  [
    'takings that an account has paid to a supplier and never got, though their drawer was taken up again',
    'Not in the accounts',
    async shop => {
      const { by, close, recount, closeWithTakings, storedWithFirst } = shop
      const closed_at = inHours(0)
      await closeWithTakings({ closed_at })
      const [account] = await storedWithFirst('accounts')
      // Replaces the defaults of `bookClose`: a payment out of the account, with no account that
      // receives. An entry that carries the right close must therefore not count as takings merely
      // because it is there.
      const paid = { type: 'Payment', posting_key: 'exp:mills', supplier_id: 7 }
      await bookClose(shop, { ...paid, from_account_id: account?.id }, closed_at)
      await recount(by, '/recall', 86_000)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000 })
    },
  ],
  [
    'takings of a drawer that was taken up again, where another entry says that they were booked before',
    'Not in the accounts',
    async shop => {
      const { close, sell, closeWithTakings, recount, by } = shop
      const box = await makeBox(shop)
      await linkMethod(shop, 'card', (await shop.storedWithFirst('accounts'))[0]?.id)
      await closeWithTakings()
      await recount(by, '/recall', 86_000)
      await sell('C1', { payment_method: 'card' })
      // The entry has the same key and the same 85,000 as the later close claims, but another
      // stretch, a time one hour earlier and the box as its account. Matching by key and sum alone
      // would take it for the booking of this close.
      const earlier = { posting_key: 'income:card', closed_stretch: 'REG-1' }
      await bookClose(shop, { ...earlier, to_account_id: box }, inHours(-1))
      const close_postings = { 'income:card': 85_000 }
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 86_000, close_postings })
    },
  ],
  [
    'cash that its close has booked where the money of cards goes',
    'Not in the accounts',
    async shop => {
      // The box is a proper account for cards, but not for cash. That some method leads to an
      // account is not enough.
      const box = await makeBox(shop)
      await linkMethod(shop, 'card', box)
      await shop.sell('A1')
      await closeInto(shop, box)
    },
  ],
  [
    'takings of a drawer that was taken up again, whose next close books nothing',
    'Not in the accounts',
    async ({ closeWithTakings, sellAgain }) => {
      await closeWithTakings()
      await sellAgain()
    },
  ],
  [
    'takings of a close that says it was made long ago',
    'Not in the accounts',
    async ({ closeWithTakings }) => {
      // 2,000 hours are more than 83 days. The close comes in today all the same, and its own date
      // must not hide it. Its sums agree with each other: 86,000 expected less 85,000 sold leaves
      // 1,000.
      const sums = { expected_balance: 86_000, total_sales_amount: 85_000, close_postings: undefined }
      await closeWithTakings({ closed_at: inHours(-2000), ...sums })
    },
  ],
  [
    'takings of two closes of one time, of which the books have one late',
    'Not in the accounts',
    async shop => {
      const { closeWithTakings, sellAgain, storedWithFirst } = shop
      const closed_at = inHours(0)
      await closeWithTakings({ closed_at })
      await sellAgain({ closed_at })
      const [account] = await storedWithFirst('accounts')
      // One entry of 85,000 for two closes that share a time. The time alone would let it cover
      // both, though only one of them is in the books.
      await bookClose(shop, { to_account_id: account?.id }, closed_at)
    },
  ],
  [
    'takings that the close of an admin brings into no account',
    'Not in the accounts',
    async ({ server, businessId, branchId, pushBy, sell }) => {
      const admin = await hire(server, businessId, branchId, 'admin')
      await sell('A1')
      // Pushed directly and without any `close_postings`, so the close makes no claim at all that
      // could be compared with the books.
      const data = { status: 'closed', closed_at: inHours(0), closing_cash: 86_000 }
      await pushBy(admin, { entity: 'cash_register', action: 'update', local_id: 'REG-1', data })
    },
  ],
  [
    'takings of a drawer that comes closed, at no time',
    'Not in the accounts',
    async ({ sell, open }) => {
      // The sale names a drawer that the server hears of only afterwards. That drawer arrives
      // closed, without ever having been seen open, and has no `closed_at`.
      await sell('A1', { cash_register_id: 'REG-2' })
      await open('REG-2', { status: 'closed', closing_cash: 86_000 })
    },
  ],
  [
    'takings of a second close that names the time of the first',
    'Not in the accounts',
    async ({ closeWithTakings, sellAgain }) => {
      const closed_at = inHours(0)
      await closeWithTakings({ closed_at })
      await sellAgain({ closed_at })
    },
  ],
  [
    'takings between two recalls that no account has got',
    'Not in the accounts',
    async ({ by, recount, closeWithTakings, sellAgain, close }) => {
      await closeWithTakings()
      await sellAgain()
      await recount(by, '/recall', 86_000)
      // 7.2 seconds on, so that this close follows the earlier ones. What was sold between the two
      // recalls must not get lost behind it.
      await close('REG-1', { closed_at: inHours(0.002), closing_cash: 86_000 })
    },
  ],
  [
    'takings of a close that nobody has counted, though it names a small sum',
    'Not in the accounts',
    async ({ sell, change }) => {
      await sell('A1')
      // 1,000 is just what stays in the drawer when the takings are out. Taken for a count, it
      // would mean that there was no cash to book.
      const data = { closed_uncounted: true, closing_cash: 1000, close_postings: undefined }
      await change('REG-1', { status: 'closed', closed_at: inHours(0), ...data })
    },
  ],
  [
    'takings of a close that names another count and no time',
    'Not in the accounts',
    async ({ sell, change }) => {
      await sell('A1')
      // The count is in `actual_cash` instead of `closing_cash`, and the time is left out.
      await change('REG-1', { status: 'closed', actual_cash: 86_000, close_postings: undefined })
    },
  ],
  [
    'takings of a close that names no sum',
    'Not in the accounts',
    async ({ sell, change }) => {
      await sell('A1')
      await change('REG-1', { status: 'closed', closed_at: inHours(0) })
    },
  ],
  [
    'card takings that no account has got, though their drawer comes closed and says that they were booked',
    'Not in the accounts',
    async shop => {
      await linkMethod(shop, 'card', await makeBox(shop))
      await shop.sell('A1', { payment_method: 'card', cash_register_id: 'REG-2' })
      // With 1,000 in the drawer no cash is missing, so the notice can only come from the card
      // sale. `booked_from` lies an hour ahead, and such a claim by the drawer itself must not
      // silence it.
      const closed = { status: 'closed', closed_at: inHours(0), closing_cash: 1000 }
      await shop.open('REG-2', { ...closed, booked_from: inHours(1) })
    },
  ],
])('the evening names %s', (_, told, steal) => expectTold(told, steal))

// The opposite of the table above: each row lists the only notices that may come, and an empty
// list means none. A check that becomes stricter shows here first.
test.each<[string, RegExp[], (shop: Shop) => Promise<unknown>]>([
  [
    'the owner has cash brought to another account after the close',
    [],
    async shop => {
      const box = await makeBox(shop)
      const former = await linkMethod(shop, 'cash', box)
      // Booked while cash belonged to the box. The link is put back only afterwards, so the entry
      // has to be judged by the account of its own time.
      await closeInto(shop, box)
      await linkMethod(shop, 'cash', former)
    },
  ],
  [
    'a till has not heard yet that cash goes to another account',
    [],
    async shop => closeInto(shop, await linkMethod(shop, 'cash', await makeBox(shop))),
  ],
  [
    'a bill by card comes after the owner has had cards brought to another account',
    [],
    async shop => {
      const [cash] = await shop.storedWithFirst('accounts')
      await linkMethod(shop, 'card', await makeBox(shop))
      await shop.close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      await linkMethod(shop, 'card', cash?.id)
      // Sold after the close and after the new link, so this bill is no part of what was closed,
      // and the card's new account owes the close nothing.
      await shop.sell('C1', { payment_method: 'card' })
    },
  ],
  [
    'a way to pay gets another code after the close, and another one is new',
    [],
    async shop => {
      const { pushAsOwner, sell, close } = shop
      const method = { entity: 'pos_v3_payment_methods', local_id: 'qr' }
      const data = { method_code: 'qr', method_name: 'QR', ledger_account_id: await makeBox(shop) }
      await pushAsOwner({ ...method, action: 'create', data })
      await sell('Q1', { payment_method: 'qr' })
      await sell('Q2', { payment_method: 'bank_transfer' })
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 3 })
      // `Q1` was sold under the code `qr`, which no method has after this. The bill has to be
      // matched with the code as it was then.
      await pushAsOwner({ ...method, action: 'update', data: { method_code: 'lanka_qr' } })
      // Shares the box with the first method and differs in its code. `Q2` was sold under that
      // code before this method was pushed.
      const added = { ...data, method_code: 'bank_transfer' }
      await pushAsOwner({ ...method, action: 'create', local_id: 'bank', data: added })
    },
  ],
  [
    'an extra account pays a salary of which the till had not heard',
    [/Expense Salary of somebody$/],
    async shop => {
      const [cash] = await shop.storedWithFirst('accounts')
      const [method] = await shop.storedWithFirst('pos_v3_payment_methods')
      const box = await makeBox(shop)
      const extra = { ledger_account_id: box, fixed_amount: 5000, deduct_salary: true }
      const data = { extra_ledger_accounts: [extra] }
      const entity = 'pos_v3_payment_methods'
      await shop.pushAsOwner({ entity, action: 'update', entity_id: method?.id, data })
      const salary = { category: 'Salary', amount: 3000, payment_method: 'cash', cash_register_id: 'REG-1' }
      await shop.pushAsOwner({ entity: 'expense', action: 'create', local_id: 'salary', data: salary })
      const closed_at = inHours(0)
      // 83,000 counted less the 1,000 that stays makes 82,000, which is 5,000 and 77,000. The till
      // gave the extra account its full 5,000 and took the salary of 3,000 from the rest: 85,000 -
      // 5,000 - 3,000 = 77,000. The split differs from the one the method asks for, but no money
      // is missing.
      const close_postings = { [`cash:${box}`]: 5000, [`cash:${cash?.id}`]: 77_000 }
      await shop.close('REG-1', { closed_at, closing_cash: 83_000, total_sales_count: 1, close_postings })
      await bookClose(shop, { to_account_id: box, amount: 5000 }, closed_at)
      await bookClose(shop, { to_account_id: cash?.id, amount: 77_000 }, closed_at)
    },
  ],
  [
    'a supplier turns out to have got less out of a drawer that was taken up again',
    [/^Rs. 500 · REG-1 · changed after it by shop-owner/],
    async ({ by, push, pushAsOwner, storedWithFirst, close, recount }) => {
      const [method] = await storedWithFirst('pos_v3_payment_methods')
      // `as const` keeps the action a literal type. As a plain string it would not fit what a push
      // accepts once it is spread.
      const pays = { entity: 'pos_v3_payment_methods', action: 'update' as const, entity_id: method?.id }
      await pushAsOwner({ ...pays, data: { primary_deduct_supplier_payment: true } })
      await close('REG-1', { closing_cash: 86_000, total_sales_count: 1 })
      await recount(by, '/recall', 86_000)
      const mills = {
        category: 'Supplier Payment',
        supplier_id: 7,
        vendor_name: 'Mills',
        payment_method: 'cash',
      }
      const paid: Sent = {
        entity: 'expense',
        action: 'create',
        local_id: 'mills',
        data: { ...mills, amount: 2000, cash_register_id: 'REG-1' },
      }
      await push(paid)
      await close('REG-1', { closed_at: inHours(0.001), closing_cash: 84_000, total_sales_count: 1 })
      // The drawer was counted with 2,000 paid out: 86,000 - 2,000 = 84,000. With the payment now
      // at 1,500, 500 are unexplained, and that later change is the one thing to be told. The
      // books themselves are not accused.
      await pushAsOwner({ ...paid, action: 'update', data: { amount: 1500 } })
    },
  ],
])('the evening accuses nobody where %s', (_, told, count) => expectOnly(told, count))

test('a drawer that is taken up again and closed without a count takes nothing out of its account', async () => {
  const { by, recount, closeWithTakings, close, evening, storedWithFirst } = await shopWithDrawer()
  // A function, because the balance has to be read afresh before and after the second close.
  const cash = async () => (await storedWithFirst('accounts'))[0]?.current_balance
  await closeWithTakings()
  expect(await cash()).toBe(85_000)
  await recount(by, '/recall', 1000)
  // The claim of 85,000 is repeated, but there is no count to work out takings from. Reading the
  // missing count as zero would book a difference against the account.
  const data = { closed_uncounted: true, closing_cash: undefined, close_postings: { 'cash:1': 85_000 } }
  await close('REG-1', { closed_at: inHours(0.001), ...data })
  expect([await cash(), await evening()]).toEqual([85_000, []])
})

// `claims` is what the close says it has booked, `rows` is what really arrives, and `missing` is
// the sum in the notice, left out where none may come. The first and the last row have the same
// empty claims and rows: only the deleted account makes the difference.
test.each<[string, claims: Record<string, number>, rows: Record<string, number>, missing?: string]>([
  ['knew of no account', {}, {}],
  [
    'has sent it',
    { cash: 84_000, 'exp:mills': 1000, 'taken:exp:mills': 1000 },
    { cash: 84_000, 'exp:mills': 1000, 'taken:exp:mills': 1000 },
  ],
  [
    'keeps back what its account pays on to a supplier',
    { cash: 84_000, 'exp:mills': 1000, 'taken:exp:mills': 1000 },
    { cash: 84_000, 'exp:mills': 1000 },
    '1,000',
  ],
  ['says so and has sent nothing', { cash: 84_000, 'exp:mills': 1000 }, {}, '85,000'],
  ['says and sends less', { cash: 1, 'exp:mills': 1 }, { cash: 1 }, '84,999'],
  ['finds the account deleted', {}, {}, '85,000'],
])(
  'what a close has booked is in the accounts a day later, or the owner hears of it: its till %s',
  async (name, claims, rows, missing) => {
    const { push, change, close, sell, evening, storedWithFirst, by } = await shopWithDrawer()
    const [account] = await storedWithFirst('accounts')
    // The account's number is known only once the shop exists, so the table says plain `cash` and
    // this adds the number. Other keys pass unchanged.
    const named = (sums: Record<string, number>) =>
      Object.entries(sums).map(([key, sum]): [string, number] => [
        key === 'cash' ? `cash:${account?.id}` : key,
        sum,
      ])
    // Nobody else's close takes it for booked.
    await change('REG-1', { close_postings: { [`cash:${account?.id}`]: 500_000 } })
    await sell('A1')
    const mills = {
      category: 'Supplier Payment',
      supplier_id: 7,
      vendor_name: 'Mills',
      payment_method: 'cash',
    }
    await push({
      ...{ entity: 'expense', action: 'create', local_id: 'mills' },
      data: { ...mills, amount: 1000, cash_register_id: 'REG-1' },
    })
    // Depends on the last word of the row's name, so rewording that row would quietly turn it into
    // the first one. The account has to go before the close.
    if (name.endsWith('deleted')) await push({ entity: 'account', action: 'delete', entity_id: account?.id })
    const closed_at = inHours(0)
    await close('REG-1', {
      closed_at,
      closing_cash: 85_000,
      close_postings: Object.fromEntries(named(claims)),
    })
    const mark = { closed_stretch: 'REG-1@opening', register_number: 'REG-1', register_closed_at: closed_at }
    // Only keys that begin with `exp:` pay out. `taken:exp:mills` is an income, which makes up for
    // that payment: 84,000 + 1,000 - 1,000 = 84,000. Without it the account is left with 83,000,
    // and the notice names the 1,000.
    const entries = named(rows).map(([posting_key, amount]): Sent => {
      const paid = { type: 'Payment', from_account_id: account?.id, supplier_id: 7 }
      const income = { type: 'Income', to_account_id: account?.id }
      const data = { ...mark, posting_key, amount, date: closed_at.slice(0, 10), status: 'Completed' }
      return {
        ...{ entity: 'transaction', action: 'create', local_id: posting_key },
        data: { ...data, ...(posting_key.startsWith('exp:') ? paid : income) },
      }
    })
    expect((await push(...entries)).errors).toEqual([])
    // That the account is gone is told by itself.
    const ofDrawer = (await evening()).filter(({ title }) => !title.startsWith('Please check'))
    // The lists must have the same length, so the empty one demands that there be no notice, and
    // the other that there be exactly one.
    expect(ofDrawer).toMatchObject(
      missing ? [{ body: `Rs. ${missing} · closed by ${by.person.username} · Drawer REG-1` }] : [],
    )
  },
)

test('a debtor who leaves the lists again and again is told, also where he is back for the evening', async () => {
  const { server, businessId, branchId, by, pushAsOwner, pushBy, evening } = await shopWithDrawer()
  const asha = { entity: 'customer', local_id: 'asha' }
  // The opening balance of 5,000 is what makes her a debtor.
  await pushAsOwner({ ...asha, action: 'create', data: { customer_name: 'Asha', opening_balance: 5000 } })
  const show = (is_active: boolean): Sent => ({ ...asha, action: 'update', data: { is_active } })
  // Two earlier departures, far apart, written into the data directly because a push could not be
  // made on a past day.
  const earlier = JSON.stringify([{ day: '2025-05-01' }, { day: '2026-05-01' }])
  await server.database.query(
    `update customers set data = data || jsonb_build_object('departures', $2::jsonb) where business_id = $1`,
    [businessId, earlier],
  )
  const told: number[] = []
  // As three days of one.
  for (const person of [
    by,
    ...(await Promise.all([1, 2].map(() => hire(server, businessId, branchId, 'cashier')))),
  ]) {
    // Hidden and shown in one push, so she is on the lists again before the evening looks.
    await pushBy(person, show(false), show(true))
    told.push((await evening()).length)
  }
  // Notices of each round, not a running total: the first two people cause none, and the third
  // brings the first.
  expect(told).toEqual([0, 0, 1])
})
