import { isServerId } from '../../common/records/ids'
import { KINDS, type Kind, type ShopRecord } from '../../common/records/kinds'
import { firstText, plainText } from '../../common/text/cleanText'
import type { Queries } from '../database/database'
import { findDebtor } from '../records/effects/debtors'
import { isListed } from '../records/effects/listed'
import { resolveReferences } from '../records/localIds'
import { findRecord } from '../records/read'
import type { Names } from './moneyRecords'
import { cashierOf, type Happening, kindOf } from './notices'

interface Account {
  /** Null for staff who have none, and work with a PIN under that of somebody else. */
  id: number | null
  name: string
  is_employee: boolean
}

/** Longer ones differ in what nobody reads. */
const LETTERS_OF_A_NAME = 200
const comparedName = (name: unknown) => plainText(name).slice(0, LETTERS_OF_A_NAME)

const makersOf = ({ cashier_id, created_by }: ShopRecord) => [cashier_id, created_by].map(Number)

/** Whom these records name of a business, which may have tens of thousands, by each name that tills may print of them. */
export async function readStaff(
  queries: Queries,
  businessId: number,
  senderId: number,
  news: readonly Happening[],
) {
  const records = news.map(({ record }) => record)
  const accounts = await queries.query<Account>(
    `with accounts as (
       select people.id, left(lower(trim(name)), $2) as name, false as is_employee
         from people, unnest(array[full_name, username]) as name
        where people.id in (select (data->>'user_id')::bigint from business_users where business_id = $1)
        union
       select case when data->>'linked_user_id' ~ '^[1-9][0-9]{0,15}$' then (data->>'linked_user_id')::bigint end,
              left(lower(trim(coalesce(data->>'full_name', data->>'name'))), $2), true
         from employees where business_id = $1 and deleted_at is null)
     select * from accounts where id in (select unnest($3::bigint[])) or name in (select unnest($4::text[]))`,
    [
      businessId,
      LETTERS_OF_A_NAME,
      [...new Set([senderId, ...records.flatMap(makersOf).filter(isServerId)])],
      [...new Set(records.map(record => comparedName(cashierOf(record))))],
    ],
  )
  const own = accounts.filter(({ id }) => id === senderId)
  // An account that several share is nobody's name.
  const isShared = own.filter(one => one.is_employee).length > 1
  const senders = new Set(own.filter(one => !(isShared && one.is_employee)).map(({ name }) => name))
  return {
    isSenders: (name: string) => senders.has(comparedName(name)),
    ownNames: new Set(own.map(({ name }) => name)),
    names: new Set(accounts.map(({ name }) => name)),
    /** Of those who have no account. */
    pinNames: new Set(accounts.flatMap(({ id, name }) => (id === null ? name : []))),
    ids: new Set(accounts.map(({ id }) => id)),
  }
}

type Staff = Awaited<ReturnType<typeof readStaff>>

/** Or somebody whom nobody knows: only an owner may call his staff as he likes. */
export function namesOther(record: ShopRecord, senderId: number, staff: Staff, isOwner: boolean): boolean {
  const name = comparedName(cashierOf(record))
  if (staff.ownNames.has(name)) return false
  const isFree = staff.pinNames.has(name) || (isOwner && !staff.names.has(name))
  return !isFree || makersOf(record).some(id => id !== senderId && staff.ids.has(id))
}

/** A record is known by the first of these that it refers to. */
export const NAMED_BY = [
  ...['supplier_id', 'employee_id', 'customer_id', 'sale_id'],
  ...['account_id', 'from_account_id', 'to_account_id', 'ledger_account_id'],
]
/** As devices show it. */
const NAMES: Partial<Record<Kind, readonly string[]>> = {
  suppliers: ['supplier_name'],
  employees: ['name', 'full_name'],
  customers: ['customer_name', 'name'],
  sales: ['sale_number'],
  accounts: ['account_name'],
}
const ARE_PAID: readonly Kind[] = ['accounts', 'suppliers', 'employees']
const nameOf = (kind: Kind, record: ShopRecord) => firstText(...(NAMES[kind] ?? []).map(name => record[name]))

/** By what the server knows them, whatever the record says itself; and on whom of them it is booked. */
export async function readNames(queries: Queries, kind: Kind, stored: ShopRecord): Promise<Names> {
  const names: Record<string, string> = {}
  const record = { ...stored }
  // What it names by a local id may have come behind it.
  await resolveReferences(queries, record.business_id, [{ kind, fields: record }])
  for (const field of NAMED_BY) {
    const [referred, id] = [KINDS[kind].refersTo?.[field], record[field]]
    if (!referred || !isServerId(id)) continue
    // These are all records of a shop, which have this form.
    const found = await findRecord(queries, referred as 'customers', record.business_id, Number(id))
    if (!found) continue
    // Anybody can make a second "Bank" or "Lanka Goods" that no list shows.
    const isHidden = ARE_PAID.includes(referred) && !isListed(referred, found)
    names[field] = `${nameOf(referred, found)}${isHidden ? ' (on no list)' : ''}`
  }
  const { employee_name, customer_name, category } = record
  const debtor = kind === 'sales' && (await findDebtor(queries, record))
  if (debtor) {
    // No list or total shows what he owes.
    const inactive = !isListed(debtor.kind, debtor) && 'who is inactive'
    names.bookedOn = [nameOf(debtor.kind, debtor), inactive].filter(Boolean).join(' ')
    names.bookedOnId = String(debtor.id)
  }
  if (kindOf({ kind, record }) === 'customer_payments')
    names.bookedOn = firstText(names.customer_id, customer_name)
  if (kind === 'expenses' && plainText(category) === 'salary')
    names.bookedOn = firstText(names.employee_id, employee_name)
  return names
}
