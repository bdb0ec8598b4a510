import { isPhoneLike, localDigits, phoneKey } from '../../../common/customers/mobile'
import { plainText } from '../../../common/text/cleanText'
import { normalizeSmsPhone } from '../../../common/text/phone'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { getAllByIndex, getRowsByPkPrefix } from '../../storage/reads/queries'
import { keepRows } from '../records/keptRows'
import type { RecordOf } from '../records/listRecords'
import { idsOf, type RecordRef } from '../records/saveRecords'
import { findShopRow } from '../records/shopRows'

export type Customer = RecordOf<'customers'>

const CUSTOMER_SEARCH_LIMIT = 50

const normalizeSearchText = (text: unknown) => plainText(text).replace(/\s+/g, ' ')

/** The texts that a search compares, made at the first one: the directory needs none of them. */
interface SearchTexts {
  /** With a blank in front, as every later word has. */
  name: string
  phone: string
  code: string
  email: string
}

interface Listed {
  customer: Customer
  texts: SearchTexts | null
}

const textsOf = ({ customer_name, phone, customer_code, email }: Customer): SearchTexts => ({
  name: ` ${normalizeSearchText(customer_name)}`,
  phone: localDigits(phone),
  code: normalizeSearchText(customer_code),
  email: normalizeSearchText(email),
})

/** By their keys, where they lie side by side: an index would look each of them up. */
const readingOf =
  (...names: string[]) =>
  async (take: (rows: TableRow[]) => void) => {
    for (const name of names) take(await getRowsByPkPrefix('tables', `${name}:`))
  }

const readListed = keepRows(
  ['customers'],
  readingOf('customers', 'customer'),
  // Rows are stored without types.
  (row): Listed => ({ customer: row as unknown as Customer, texts: null }),
)

/** Asked for with every letter that is typed. */
const readBranchIds = keepRows(['branches'], readingOf('branches', 'branch'), serverIdOf)

/** All customers of the business, of every branch and also inactive ones, in no order. Quick from the second time on. */
export async function listCustomers(): Promise<Customer[]> {
  const [{ business_id }, listed] = await Promise.all([getCurrentUserContext(), readListed()])
  return listed.map(({ customer }) => customer).filter(customer => matchesScope(customer, business_id, null))
}

/** One customer of the business as he is stored now; null when he is deleted. */
export async function findCustomer(reference: RecordRef): Promise<Customer | null> {
  const [ids, shop] = [idsOf(reference), await getCurrentUserContext()]
  return findShopRow('customers', ids, shop, { getAllByIndex })
}

/** Somebody else of the business who has this number already. */
export async function findOtherHolder(mobile: string, than?: Customer): Promise<Customer | undefined> {
  const key = phoneKey(mobile)
  if (!key) return undefined
  return (await listCustomers()).find(one => phoneKey(one.phone) === key && one.pk !== than?.pk)
}

/** One number, whether it was written with the country's code or without. */
export function hasMobile(customer: Customer, mobile: string): boolean {
  const wanted = normalizeSmsPhone(mobile)
  return wanted !== '' && normalizeSmsPhone(customer.phone) === wanted
}

/** How well a customer answers a search, the best being 1; 0 when he does not. */
type Rank = (texts: SearchTexts) => number

interface Found extends SearchTexts {
  rank: number
  customer: Customer
}

const isBefore = (rank: number, { name, phone }: SearchTexts, other: Found) =>
  rank !== other.rank ? rank < other.rank : name !== other.name ? name < other.name : phone < other.phone

/** The best of the branch's active customers, by rank and name. Only those few are ever put in order. */
async function findBest(rankOf: Rank, limit: number): Promise<Customer[]> {
  const [{ business_id, branch_id }, listed, branchIds] = await Promise.all([
    getCurrentUserContext(),
    readListed(),
    readBranchIds(),
  ])
  // A customer outlives the branch that entered him, and then belongs to all.
  const isOfBranch = (customer: Customer) =>
    matchesScope(customer, business_id, branchIds.includes(Number(customer.branch_id)) ? branch_id : null)
  const best: Found[] = []
  for (const one of listed) {
    one.texts ??= textsOf(one.customer)
    const { customer, texts } = one
    const rank = rankOf(texts)
    const last = best[limit - 1]
    if (rank === 0 || (last && !isBefore(rank, texts, last))) continue
    if (customer.is_active === false || !isOfBranch(customer)) continue
    best.splice(best.findLastIndex(other => !isBefore(rank, texts, other)) + 1, 0, {
      ...texts,
      rank,
      customer,
    })
    if (last) best.pop()
  }
  return best.map(({ customer }) => customer)
}

/** By the beginning of a word of the name, of the code, the e-mail address or the number; everybody for no text. */
export function searchCustomers(typed: string, limit = CUSTOMER_SEARCH_LIMIT): Promise<Customer[]> {
  const text = normalizeSearchText(typed)
  if (!isPhoneLike(text)) {
    const word = ` ${text}`
    return findBest(({ name, code, email }) => {
      // Enter takes the first: "Nimal" must not be "Amal Nimal".
      if (name === word) return 1
      return name.includes(word) || code.startsWith(text) || email.startsWith(text) ? 2 : 0
    }, limit)
  }
  const [digits, key] = [localDigits(text), phoneKey(text)]
  return findBest(({ phone }) => {
    if (phone.startsWith(digits)) return phone === digits ? 1 : 2
    return key && phone.endsWith(key) ? 3 : 0
  }, limit)
}

/** The branch's active customers with this number, with the country's code or without. */
export async function findLocalCustomersByMobile(mobile: string): Promise<Customer[]> {
  const key = phoneKey(mobile)
  return key ? findBest(({ phone }) => Number(phone.endsWith(key)), CUSTOMER_SEARCH_LIMIT) : []
}
