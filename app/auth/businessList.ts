import { setCachedBusinessTimeZone } from '../../common/time/time'
import { callServer } from '../foundation/api'
import { bulkUpsert } from '../storage/database/bulk'
import { getAllFromTablesByTableMulti } from '../storage/reads/rows'
import { authService } from './authService'
import { type RawRecord, toBranch, toBusiness, toRow } from './businessRecords'
import { openBranchesOf } from './openBranches'
import { isPlatformOwner } from './platformOwner'
import type { Branch, Business, SessionUser } from './types'

const FRESH_MS = 120_000
const SERVER_PATIENCE_MS = 10_000

/** What one person in one business may see. Another scope starts with a new, empty list. */
interface KnownList {
  scope: string
  businesses: Business[]
  branches: Branch[]
  fetchedAt: number | null
  /** Counts own changes: an answer that was under way meanwhile does not know them yet. */
  changes: number
  fetching?: Promise<boolean>
}

const emptyList = (scope: string): KnownList => ({
  scope,
  businesses: [],
  branches: [],
  fetchedAt: null,
  changes: 0,
})

let known = emptyList('')

const scopeOf = (user: SessionUser | null) =>
  JSON.stringify([user?.id ?? null, user?.business_id ?? null, isPlatformOwner(user)])

async function listOfUser(): Promise<KnownList> {
  const scope = scopeOf(await authService.getUser())
  if (known.scope !== scope) known = emptyList(scope)
  return known
}

/** True when the server's list has been taken over. Callers that come meanwhile share the running request. */
export async function refreshList(): Promise<boolean> {
  if (!navigator.onLine) return false
  const list = await listOfUser()
  list.fetching ??= fetchList(list).finally(() => {
    list.fetching = undefined
  })
  return list.fetching
}

async function fetchList(list: KnownList): Promise<boolean> {
  const { changes } = list
  const user = await authService.getUser()
  const answer = await callServer<{ businesses?: RawRecord[]; branches?: RawRecord[] }>(
    isPlatformOwner(user)
      ? '/api/v1/branches/admin/all-businesses-branches'
      : '/api/v1/branches/businesses-and-branches',
    { timeoutInMs: SERVER_PATIENCE_MS },
  )
  if (!answer.ok || !Array.isArray(answer.data?.businesses) || !Array.isArray(answer.data.branches))
    return false
  if ((await listOfUser()) !== list) return false
  if (list.changes !== changes) return fetchList(list)

  const now = new Date().toISOString()
  const businesses = answer.data.businesses.filter(raw => raw.id).map(raw => toBusiness(raw, now))
  const branches = answer.data.branches.filter(raw => raw.id).map(raw => toBranch(raw, now))
  const rows = [
    ...businesses.map(record => toRow('businesses', record)),
    ...branches.map(record => toRow('branches', record)),
  ]
  await bulkUpsert('tables', rows)
  Object.assign(list, { businesses, branches, fetchedAt: Date.now() })

  const own = user?.business_id ? businesses.find(({ id }) => id === user.business_id) : businesses[0]
  if (own) setCachedBusinessTimeZone(own)
  return true
}

/** The list, asked for again after two minutes. Without an answer the last known one serves. */
export async function freshList(): Promise<Readonly<KnownList>> {
  const list = await listOfUser()
  const isFresh = list.fetchedAt !== null && Date.now() - list.fetchedAt <= FRESH_MS
  if (!isFresh) {
    await refreshList().catch(error => console.warn('The business list could not be refreshed:', error))
  }
  return listOfUser()
}

/** Takes over what a write has answered, so that no screen waits for the next list. */
export async function remember(kind: 'businesses' | 'branches', record: { id: number }): Promise<void> {
  const list = await listOfUser()
  const records: { id: number }[] = list[kind]
  const index = records.findIndex(({ id }) => id === record.id)
  if (index < 0) records.push(record)
  else records[index] = { ...records[index], ...record }
}

export async function forgetBranch(branchId: number): Promise<void> {
  const list = await listOfUser()
  list.branches = list.branches.filter(({ id }) => id !== branchId)
}

/** True when the list named a branch that the device has since heard is deleted, and was taken anew. */
export async function refreshIfBranchIsGone(): Promise<boolean> {
  const list = await listOfUser()
  const held = new Set((await localBranches()).map(({ id }) => id))
  if (list.branches.every(({ id }) => held.has(id))) return false
  list.changes += 1
  return refreshList()
}

/** After a write of our own: what is being fetched at this moment may be older. */
export async function refreshAfterChange(): Promise<void> {
  const list = await listOfUser()
  list.changes += 1
  refreshList().catch(error => console.warn('The business list could not be refreshed:', error))
}

async function localRows(tables: string[]): Promise<RawRecord[]> {
  const rows = await getAllFromTablesByTableMulti(tables)
  return rows
    .filter(row => !row.deleted_at)
    .map(({ pk, table, entity, _local_updated_at, ...record }) => ({
      ...record,
      id: record.id ?? record.server_id,
    }))
}

export async function localBusinesses(): Promise<Business[]> {
  return (await localRows(['businesses', 'business', 'business_list'])).map(row => toBusiness(row))
}

export async function localBranches(): Promise<Branch[]> {
  return (await localRows(['branches', 'branch'])).map(row => toBranch(row))
}

/** Where the signed-in person may work, as far as this device can know it without the server. */
export async function localOpenList(): Promise<Pick<KnownList, 'businesses' | 'branches'>> {
  const user = await authService.getUser()
  if (!user) return { businesses: [], branches: [] }
  const [businesses, branches, isOpen] = await Promise.all([
    localBusinesses(),
    localBranches(),
    openBranchesOf(user),
  ])
  const open = branches.filter(isOpen)
  const places = new Set([user.business_id, ...open.map(({ business_id }) => business_id)])
  return { businesses: businesses.filter(({ id }) => places.has(id)), branches: open }
}
