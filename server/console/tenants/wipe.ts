import type { RowCounts } from '../../../common/console/tenants'
import type { Branch } from '../../../common/records/kinds'
import { deleteBranch, EMPTY_BRANCH } from '../../accounts/branchRoutes'
import { recheckSockets } from '../../accounts/deviceSockets'
import type { Database, Queries } from '../../database/database'
import type { Ground } from '../../http/ground'
import { Refusal } from '../../http/refusal'
import { settleCustomers } from '../../records/effects/debts'
import { findRecords, listRecords } from '../../records/read'
import { type RecordWriter, writeRecords } from '../../records/write'
import { countTenantRows, deleteTenantRows, type Tenant } from './tenantRows'

/** An account ends with its business unless another one knows its person, also as a former member. */
async function wholeBusiness(queries: Queries, businessId: number, ownerEmail: string): Promise<Tenant> {
  const own = idsOf(await queries.query('select id from users where business_id = $1', [businessId]))
  const elsewhere = idsOf(
    await queries.query(
      `select (data->>'user_id')::bigint as id from business_users
        where (data->>'user_id')::bigint = any($1) and business_id <> $2`,
      [own, businessId],
    ),
  )
  const people = await queries.query<{ id: number }>(
    'select id from people where id = any($1) and id <> all($2) and lower(email) <> $3',
    [own, elsewhere, ownerEmail],
  )
  return { businessId, branchId: null, personIds: idsOf(people) }
}

const oneBranch = (branch: Branch): Tenant => ({
  businessId: branch.business_id,
  branchId: branch.id,
  personIds: [],
})

export async function previewBusiness({ database, config }: Ground, businessId: number): Promise<RowCounts> {
  return countTenantRows(database, await wholeBusiness(database, businessId, config.platformOwnerEmail))
}

export async function previewBranch(queries: Queries, branch: Branch): Promise<RowCounts> {
  const paid = await Promise.all(PAYMENT_KINDS.map(kind => paymentIdsOf(queries, branch, kind)))
  return withPayments({ branches: 1, ...(await countTenantRows(queries, oneBranch(branch))) }, paid)
}

export async function otherBranches(queries: Queries, branch: Branch): Promise<Branch[]> {
  return (await listRecords(queries, 'branches', branch.business_id)).filter(({ id }) => id !== branch.id)
}

/** The platform owner may be working in what he deletes: he stays signed in, and goes on elsewhere. */
const OWNERS_SESSIONS = 'person_id in (select id from people where lower(email) = $2)'

export async function wipeBusiness({ database, config }: Ground, businessId: number): Promise<RowCounts> {
  const email = config.platformOwnerEmail
  return writeRecords(database, businessId, async records => {
    const tenant = await wholeBusiness(records, businessId, email)
    await records.query(
      `update sessions set business_id = null, branch_id = null where business_id = $1 and ${OWNERS_SESSIONS}`,
      [businessId, email],
    )
    const deleted = await deleteTenantRows(records, tenant)
    await records.query('update people set home_business_id = null where home_business_id = $1', [businessId])
    await recheckSockets(records, businessId)
    return deleted
  })
}

export async function wipeBranch({ database, config }: Ground, branch: Branch): Promise<RowCounts> {
  const requireHeir = async (queries: Queries) => {
    const [heir] = await otherBranches(queries, branch)
    if (heir) return heir
    throw new Refusal(409, 'This is the only branch of the business. Wipe the whole business instead.')
  }
  // Into a branch, since a session without one looks for the main branch at its next request: often this very one.
  const { id: heirId } = await requireHeir(database)
  await database.query(`update sessions set branch_id = $3 where branch_id = $1 and ${OWNERS_SESSIONS}`, [
    branch.id,
    config.platformOwnerEmail,
    heirId,
  ])
  // Its own tills stop first: one that waited for a deleted row would hold the lock that all others need.
  await database.query('update sessions set ended_at = now() where branch_id = $1 and ended_at is null', [
    branch.id,
  ])

  let early: RowCounts = {}
  let afterChangeNo: number | undefined
  const deleted = await writeRecords(
    database,
    // The long part comes before the lock, so that the other branches go on selling.
    {
      id: branch.business_id,
      before: async tx => {
        const [counter] = await tx.query<{ last_no: number }>(
          'select last_no from change_counters where business_id = $1',
          [branch.business_id],
        )
        afterChangeNo = counter?.last_no
        early = await deleteTenantRows(tx, oneBranch(branch))
      },
    },
    async records => {
      const heir = await requireHeir(records)
      const late = await deleteTenantRows(records, { ...oneBranch(branch), afterChangeNo })
      if (branch.is_main_branch) await records.update('branches', heir, { is_main_branch: true })
      // Its name stays behind, marked as deleted: that is how devices learn of it.
      await records.update('branches', branch, { ...EMPTY_BRANCH, is_main_branch: false, is_wiped: true })
      await deleteBranch(records, branch)
      const counts = Object.entries(late).map(([table, count]) => [table, count + (early[table] ?? 0)])
      return { branches: 1, ...Object.fromEntries(counts) }
    },
  )
  return withPayments(deleted, await clearCustomerAccounts(database, branch))
}

const idsOf = (rows: { id: number }[]) => rows.map(({ id }) => id)

/** What customers paid, at a till or into an account. */
const PAYMENT_KINDS = ['customer_payments', 'transactions'] as const

const paymentIdsOf = (queries: Queries, { business_id, id }: Branch, kind: (typeof PAYMENT_KINDS)[number]) =>
  queries
    .query<{ id: number }>(
      `select id from ${kind} where business_id = $1 and branch_id = $2 and deleted_at is null
          and (kind = 'customer_payments' or data->>'customer_id' is not null)`,
      [business_id, id],
    )
    .then(idsOf)

/** Adds the payments, in the order of their kinds. */
const withPayments = (counts: RowCounts, paid: number[][]): RowCounts => ({
  ...counts,
  ...Object.fromEntries(
    PAYMENT_KINDS.map((kind, place) => [kind, (counts[kind] ?? 0) + (paid[place]?.length ?? 0)]),
  ),
})

/** Tills wait for one portion at most. */
const PORTION = 100

/**
 * The branch's payments go with its bills, or whoever had paid his debt would seem to have paid in advance. They are
 * marked as deleted, since the devices of every branch hold them. Gives their ids.
 */
async function clearCustomerAccounts(database: Database, branch: Branch): Promise<number[][]> {
  const businessId = branch.business_id
  async function inPortions(ids: number[], work: (records: RecordWriter, ids: number[]) => Promise<unknown>) {
    for (let start = 0; start < ids.length; start += PORTION)
      await writeRecords(database, businessId, records => work(records, ids.slice(start, start + PORTION)))
  }

  const paid: number[][] = []
  for (const kind of PAYMENT_KINDS) {
    const paymentIds = await paymentIdsOf(database, branch, kind)
    paid.push(paymentIds)
    await inPortions(paymentIds, async (records, ids) => {
      const payments = await findRecords(records, kind, businessId, ids)
      const changes = { deleted_at: records.time.toISOString() }
      await records.updateAll(
        kind,
        payments.map(record => ({ record, changes })),
      )
    })
  }
  const customers = await database.query<{ id: number }>(
    'select id from customers where business_id = $1 and deleted_at is null',
    [businessId],
  )
  await inPortions(idsOf(customers), settleCustomers)
  return paid
}
