/*
 * Finds customers whose opening balance was set or made lower within a span of change numbers, and
 * customers or staff whose record was turned into somebody else while money was owed. One query of
 * customers feeds both lists, and employees join the second. Renames of both kinds go through the
 * same search, which reads the stored changes, oldest first, as former states followed by the
 * present one, and forgives small slips in names and numbers.
 */
import { customerPhoneKey } from '../../../common/customers/balance'
import { readCents, sumOf } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { getEmployeeDisplayName } from '../../../common/staff/employees'
import { firstText, plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { type RecordRow, toRecord } from '../../records/read'
import { owedByEmployee } from './findDeleted'
import { ARE_OWNERS, hasNumberIn, isWithin, owedCents, type Span, type Stray, type Strays } from './strays'

/**
 * What customers are said to have paid ahead, or not to owe any more: no drawer has had it. Nor does anybody owe what
 * another has bought, who has his name and number now.
 */
export async function findOpened(queries: Queries, span: Span): Promise<Strays[]> {
  // A later change may have moved change_no past the span, so it is bounded only from below.
  const rows = await queries.query<RecordRow & { created_no: number; is_of_office: boolean }>(
    `select *, array[coalesce(data->>'sent_by', data->>'created_by', '')] ${ARE_OWNERS} as is_of_office
       from customers
      where business_id = $1 and change_no > $2
        and (created_no > $2 and created_no <= $3
             or ${hasNumberIn(`data->'opening_changes'`, '$[*].no', '$2', '$3')})
      order by id`,
    span,
  )
  const isNew = (no: unknown) => isWithin(span, no)
  const taken: Stray[] = []
  const renamed: Stray[] = []
  for (const row of rows) {
    const customer: ShopRecord = { ...toRecord<'customers'>(row), kind: 'customers', deleted_by: null }
    const changes = readStoredList<Fields>(customer.opening_changes)
    const lowered = sumOf(changes, ({ less }) => readCents(less))
    const lessBy = new Map<unknown, number>()
    // Later reductions are taken out again, so that the creator answers only for the first
    // balance. Created at -500 and lowered by 200, it stands at -700: 700 - 200 leaves 500 for the
    // creator, and the 200 go to whoever lowered it.
    if (isNew(row.created_no) && !row.is_of_office)
      lessBy.set(customer.sent_by ?? customer.created_by, -readCents(customer.opening_balance) - lowered)
    // A raise by the same person counts against their reductions, as its "less" is negative.
    for (const { by: sent_by, less } of changes.filter(({ no }) => isNew(no)))
      lessBy.set(sent_by, (lessBy.get(sent_by) ?? 0) + readCents(less))
    const cents = owedCents(span, customer)
    const rename = cents > 0 && findRename(span, changes, customer)
    if (rename) renamed.push({ ...customer, cents, ...rename })
    for (const [sent_by, cents] of lessBy)
      if (cents > 0) taken.push({ ...customer, cents, sent_by, trouble: 'by the opening balance' })
  }
  return [
    { title: 'Owed less', taken },
    {
      title: 'Please check',
      done: 'renamed',
      taken: [...renamed, ...(await findRenamedStaff(queries, span))],
    },
  ]
}

/** What they have bought on credit comes off the pay of whoever has their name. */
async function findRenamedStaff(queries: Queries, span: Span): Promise<Stray[]> {
  const rows = await queries.query<RecordRow>(
    `select * from employees where business_id = $1 and change_no > $2
        and ${hasNumberIn(`data->'renames'`, '$[*].no', '$2', '$3')} order by id`,
    span,
  )
  const renamed: Stray[] = []
  for (const row of rows) {
    const employee: ShopRecord = { ...toRecord<'employees'>(row), kind: 'employees', deleted_by: null }
    const customer_name = getEmployeeDisplayName(employee)
    // No phone is passed for the present state, so the name has to decide.
    const rename = findRename(span, readStoredList<Fields>(employee.renames), { customer_name })
    const cents = rename ? await owedByEmployee(queries, row) : 0
    if (rename && cents > 0) renamed.push({ ...employee, cents, ...rename })
  }
  return renamed
}

/** Who has made somebody else of a debtor in these days, perhaps by a number long after the name. */
function findRename(
  span: Span,
  changes: Fields[],
  now: Fields,
): Pick<Stray, 'sent_by' | 'trouble'> | undefined {
  // Entry i is the state before change i, and entry i + 1 the state after it. With no change in
  // the span, first is -1, so "before" is undefined and nothing is found.
  const all = [...changes, now]
  const isNew = ({ no }: Fields) => isWithin(span, no)
  const [first, last] = [changes.findIndex(isNew), changes.findLastIndex(isNew)]
  const [before, after = now] = [all[first], all[last + 1]]
  const isOther = (one: Fields) => [after, now].every(later => !isSamePerson(one, later))
  // Looks back beyond the span: if Kamal became Nimal earlier under the same number, and only now
  // the number changes, "before" is already Nimal. Kamal still matches it by number, but no longer
  // matches the present state. Someone who was changed back is not reported, because both later
  // states must differ.
  const former = before && all.slice(0, first + 1).find(one => isSamePerson(one, before) && isOther(one))
  if (!former) return undefined
  // If no change so far altered the name, the first one in the span is named instead.
  const renamer = changes
    .slice(0, last + 1)
    .findLast((one, at) => !isSameName(one.customer_name, all[at + 1]?.customer_name))
  return {
    sent_by: (renamer ?? before).by,
    trouble: `who was ${firstText(former.customer_name, former.phone)}`,
  }
}

/**
 * Marks are kept because scripts such as Sinhala and Tamil write vowels with them.
 */
const lettersOf = (name: unknown) => plainText(name).replace(/[^\p{L}\p{M}\p{N}]/gu, '')

/** "Kamal" may be completed to "Kamal Perera", or have been typed "Kaml". A letter or two stand in anybody's. */
export function isSameName(...names: unknown[]): boolean {
  const [shorter = '', longer = ''] = names.map(lettersOf).sort((one, other) => one.length - other.length)
  if (shorter.length < 3) return shorter !== '' && shorter === longer
  return longer.includes(shorter) || isSlip(shorter, longer)
}

/** One letter is missing or another. */
function isSlip(shorter: string, longer: string): boolean {
  // For "kaml" and "kamal" the first difference is at 3: "l" equals what follows the extra letter.
  // For "kamel" and "kamal" the rest after 3 is equal. Two swapped letters do not pass.
  const at = [...longer].findIndex((letter, place) => letter !== shorter[place])
  return [at, at + 1].some(from => shorter.slice(from) === longer.slice(at + 1))
}

const MOST_MISTYPED = 2

function isSamePerson(one: Fields, other: Fields): boolean {
  const [phone, otherPhone] = [one, other].map(customerPhoneKey)
  // Digits are compared place by place, so one left out early shifts, and may miscount, all that
  // follow.
  const mistyped = [...(phone ?? '')].filter((digit, place) => digit !== otherPhone?.[place])
  const isSameNumber = phone && otherPhone && mistyped.length <= MOST_MISTYPED
  return Boolean(isSameNumber) || isSameName(one.customer_name, other.customer_name)
}
