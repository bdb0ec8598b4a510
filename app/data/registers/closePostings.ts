/*
 * Turns the figures of a closing register into ledger rows. `readCloseFacts` gathers methods,
 * accounts, payments and takings, `planClose` makes postings of them and the counted cash, and
 * `prepareCloseBooking` returns the register's fields and a `book` function. The caller saves the
 * fields and calls `book` within the transaction it passed in, so the reads go through that
 * transaction as well. What was booked stays on the register, so that a close after a recall can
 * take it into account.
 */
import { readCents } from '../../../common/money'
import { bookedAfter, type CloseFacts, hasAccounts, planClose } from '../../../common/register/planClose'
import { type Posting, stretchOf, transactionOf } from '../../../common/register/posting'
import { type RegisterFigures, summarizeRegister } from '../../../common/register/registerSummary'
import { extractRegisterNumber } from '../../../common/register/registers'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { bookTransactions, type TransactionFields } from '../ledger/transactions'
import { linkTo } from '../records/links'
import { readShopRows } from '../records/shopRows'
import { localDayKey } from './days'
import { readDrawerPayments } from './drawerPayments'
import { listMethods } from './methodRules'
import type { RegisterSession } from './session'
import { readRegisterRecords } from './summary'

/**
 * The one read that a write transaction and the plain queries share, so the preview needs no
 * transaction.
 */
type Source = Pick<WriteTransaction, 'getAllByIndex'>

/** For the preview, and from within the transaction of the close. */
export async function readCloseFacts(
  register: RegisterSession,
  figures: RegisterFigures,
  context: UserContext,
  source: Source = { getAllByIndex },
) {
  const fromMs = getApiDateTimeMs(bookedFrom(register))
  const [methods, rows, payments] = await Promise.all([
    readShopRows('pos_v3_payment_methods', context, source),
    readShopRows('accounts', context, source),
    readDrawerPayments(register, fromMs, context, source),
  ])
  // Ledger rows link accounts by server id, so one that is inactive or not yet synced is left out
  // here, and postings to it are dropped later.
  const accounts = rows.filter(account => account.status === 'active' && serverIdOf(account))
  // Only the takings are cut off at the starting time. The expected cash below still comes from
  // the figures of the whole register.
  const { paymentMethodsBreakdown } = fromMs ? await figuresSince(register, fromMs, source) : figures
  const facts: CloseFacts = {
    register: { ...register },
    methods: listMethods(methods, Number(context.branch_id)),
    accountNames: new Map(accounts.map(one => [serverIdOf(one), String(one.account_name ?? '').trim()])),
    expectedCents: readCents(figures.expectedBalance),
    takings: paymentMethodsBreakdown,
    ...payments,
  }
  return { facts, accounts }
}

/** What a register took before a close that knew no ledger stays out of it, also when the register is recalled. */
function bookedFrom({ close_postings, booked_from, recalled_at }: RegisterSession): string | null {
  // A register recalled without `close_postings` starts at its recall. That time is saved as
  // `booked_from` and outlives later recalls. Null means that everything counts.
  const from = close_postings ? booked_from : recalled_at
  return from ? String(from) : null
}

async function figuresSince(register: RegisterSession, fromMs: number, source: Source) {
  const { sales } = await readRegisterRecords(register, source)
  const later = sales.filter(sale => getApiDateTimeMs(sale.created_at) >= fromMs)
  // Only sales go in, so of this summary just the breakdown by payment method is fit for use.
  return summarizeRegister({ ...register }, { sales: later })
}

interface RegisterClose {
  /** Still open. */
  register: RegisterSession
  figures: RegisterFigures
  /** In rupees. */
  countedCash: number
  closedAt: string
}

/**
 * Plans what a close books. `fields` go on the closed register, and `book` writes the rows behind it, in the same
 * transaction: takings can be neither missing nor there twice.
 */
export async function prepareCloseBooking(tx: WriteTransaction, close: RegisterClose, context: UserContext) {
  const { register, figures, countedCash, closedAt } = close
  const { facts, accounts } = await readCloseFacts(register, figures, context, tx)
  // Dropping happens before `bookedAfter` sees the list, so the register does not record a posting
  // as booked that gets no row.
  const postings = planClose(facts, readCents(countedCash)).filter(posting => {
    if (hasAccounts(posting, facts)) return true
    console.warn(`[RegisterClose] Skipping ${posting.type} — account not found for`, posting.key)
    return false
  })

  const closed_stretch = stretchOf(facts.register)
  const mark = {
    register_number: extractRegisterNumber(register),
    closed_stretch,
    register_closed_at: closedAt,
  }
  const date = localDayKey(closedAt) ?? ''
  const accountOf = (id?: number) => accounts.find(account => serverIdOf(account) === id)
  // `payeeFields` comes last, so a payee's name would replace a `reference` set before it. An
  // account id that is absent adds no link at all.
  const rowOf = (posting: Posting): TransactionFields => ({
    ...transactionOf(posting, date, mark),
    ...(posting.fromAccountId && linkTo('from_account_id', accountOf(posting.fromAccountId))),
    ...(posting.toAccountId && linkTo('to_account_id', accountOf(posting.toAccountId))),
    ...(posting.type === 'Transfer' && { reference: facts.accountNames.get(posting.fromAccountId ?? 0) }),
    ...payeeFields(posting),
  })
  return {
    fields: {
      closed_stretch,
      close_postings: bookedAfter(facts.register, postings),
      booked_from: bookedFrom(register),
    },
    // Nothing is written until this is called, which leaves the caller free to save the register
    // first.
    book: () => bookTransactions(tx, postings.map(rowOf), context),
  }
}

function payeeFields({ type, payee }: Posting): TransactionFields {
  if (!payee) return {}
  const ids = { id: payee.id, local_id: payee.localId }
  const reference = payee.name || null
  // Any payee outside a salary is linked as a supplier. An empty name becomes null, while the link
  // still goes by the ids.
  return type === 'Salary'
    ? { reference, employee_name: reference, ...linkTo('employee_id', ids) }
    : { reference, supplier_name: reference, ...linkTo('supplier_id', ids) }
}
