/*
 * Answers what a session may see of the uploaded load lists: the branches it reaches, the files of
 * their businesses, and the rows that match a search. Reach comes first, because the business ids
 * it gives are what confines the later queries; listRows works it out itself, while listFiles
 * relies on the branches its caller hands over. Counts and pages are built from the same SQL
 * conditions, so that a total speaks of the same rows as the list below it. The SQL here only
 * reads.
 */
import type { z } from 'zod'
import { groupBy } from '../../common/groupBy'
import type { Catalog, CatalogFile, CatalogRow, CatalogRows } from '../../common/imports/catalog'
import type { SharedState } from '../../common/imports/fileSettings'
import { type ImportProgressEntry, QUANTITY_TOLERANCE } from '../../common/imports/receipts'
import { hasBranchAccess, hasPermission } from '../../common/staff/permissions'
import { findMember, type Member } from '../accounts/rights'
import { listMemberships } from '../accounts/scope'
import type { Session } from '../accounts/sessions'
import type { Queries } from '../database/database'
import type { rowsForm } from './forms'
import { type FileKey, linkProducts, OF_FILE, RAISED } from './state'

const PAGE_ROWS = 30
/**
 * A remainder within the tolerance counts as finished.
 */
const IS_OPEN = `not removed and remaining > ${QUANTITY_TOLERANCE}`
/**
 * A row that has come in part is open and has history too, so it stands in both views and the two
 * totals may add up to more than the rows found.
 */
const HAS_HISTORY = '(imported > 0 or imported_before > 0)'

type Reach = Omit<Catalog, 'files'>

/**
 * A load list tells what its business pays. Whoever may see its costs may look at it; from another business only
 * somebody who may import there too.
 */
export const mayReadLists = (session: Session, businessId: number, { role, grants }: Member) =>
  hasPermission(role, grants, 'products', 'add') ||
  (session.businessId === businessId && hasPermission(role, grants, 'products', 'view_supply_summary'))

/**
 * Each membership becomes a list of one place or of none, and flattening drops those whose load
 * lists he may not read.
 */
async function readPlaces(queries: Queries, session: Session) {
  const places = (await listMemberships(queries, session.person)).map(async ({ business_id }) => {
    const member = await findMember(queries, session, business_id)
    return member && mayReadLists(session, business_id, member) ? [{ ...member, business_id }] : []
  })
  return (await Promise.all(places)).flat()
}

/** The branches that he may enter, and their businesses. */
export async function readReach(queries: Queries, session: Session): Promise<Reach> {
  // Null means no limit at all, whereas an empty list, for somebody without a suitable membership,
  // finds nothing. The two must not be confused.
  const places = session.isPlatformOwner ? null : await readPlaces(queries, session)
  // A branch must say that it is active, while a business only must not say the opposite: one
  // without `is_active` is kept.
  const all = await queries.query<Reach['branches'][number] & { business_name: string }>(
    `select branch.id, branch.business_id, branch.data->>'branch_name' as branch_name,
            business.data->>'business_name' as business_name
       from branches branch join businesses business using (business_id)
      where ($1::bigint[] is null or business_id = any($1)) and branch.deleted_at is null and business.deleted_at is null
        and branch.data->'is_active' = 'true' and business.data->'is_active' is distinct from 'false'
      order by business_id, branch.id`,
    [places?.map(place => place.business_id)],
  )
  // The query has narrowed only by business, so access to the single branch is checked here.
  // `some` gives true or false whenever there are places, so the last `true` is reached only by
  // the platform owner.
  const open = all.filter(
    ({ id, business_id }) =>
      places?.some(one => one.business_id === business_id && hasBranchAccess(one, id)) ?? true,
  )
  // Built from the open branches alone: a business in which he can enter no branch is missing
  // here, and listRows then finds none of its rows.
  const names = new Map(open.map(branch => [branch.business_id, branch.business_name]))
  return {
    businesses: Array.from(names, ([id, business_name]) => ({ id, business_name })),
    branches: open.map(({ business_name, ...branch }) => branch),
  }
}

/** The newest first. A file is the whole business's: each member reaches it through one of his own `branches`. */
export async function listFiles(
  queries: Queries,
  branches: { id: number; business_id: number }[],
  fileId?: string,
): Promise<CatalogFile[]> {
  const ofBusiness = groupBy(branches, branch => branch.business_id)
  // Without a `fileId` all files of these businesses are listed. `items` counts removed rows too,
  // and a file without rows stays in the list with zeros, since a count gives a row even for
  // nothing.
  const files = await queries.query<Omit<CatalogFile, 'uploaded_at'> & { uploaded_at: Date }>(
    `select file_id as "fileId", name, business_id as "businessId", file.branch_id as "branchId", revision, uploaded_at,
            rows_digest, business.data->>'business_name' as "businessName", counts.*
       from import_files file join businesses business using (business_id), lateral (
         select count(*) as items, count(*) filter (where ${IS_OPEN}) as "remainingItems" from import_rows
          where business_id = file.business_id and file_id = file.file_id
       ) counts
      where business_id = any($1) and ($2::text is null or file_id = $2) order by uploaded_at desc, file_id`,
    [[...ofBusiness.keys()], fileId],
  )
  const reached = new Set(branches.map(branch => branch.id))
  return files.map(file => {
    // A file of a branch that he cannot enter is shown under the first of his own in that
    // business: with branches 4 and 7, a file of branch 9 gets 4.
    const branchId = reached.has(file.branchId)
      ? file.branchId
      : (ofBusiness.get(file.businessId)?.[0]?.id ?? file.branchId)
    return { ...file, branchId, uploaded_at: file.uploaded_at.toISOString() }
  })
}

/** Items that somebody has taken off a list before all of them had come. */
export async function countRemoved(queries: Queries, key: FileKey): Promise<number> {
  const [removed] = await queries.query<{ count: number }>(
    `select count(*) from import_rows where ${OF_FILE} and removed and remaining > ${QUANTITY_TOLERANCE}`,
    key,
  )
  return removed?.count ?? 0
}

/**
 * Takes the business ids, the wanted files as business:file or null for all, the search text, and
 * the present codes as JSON. The text is looked for with strpos, so a percent sign or underscore
 * stands for itself. `and` binds before `or`, so receipts are searched only for rows of which
 * something was imported, by the product's present code or else the one on the receipt.
 */
const FOUND_ROWS = `
  from import_rows listed join import_files file using (business_id, file_id)
 where business_id = any($1) and ($2::text[] is null or business_id || ':' || file_id = any($2))
   and ($3 = '' or strpos(lower(concat_ws(E'\\n', listed.name, code, file.name)), lower($3)) > 0 or imported > 0 and exists (
     select from jsonb_array_elements(progress->'receipts') receipt
      where strpos(lower(coalesce($4::jsonb->>concat_ws(':', receipt->>'business_id', receipt->>'product_local_id'),
                                  receipt->>'item_code')), lower($3)) > 0
   ))`

/** The codes that imported products have now, by business and local id: another one than the list's may have them. */
async function readItemCodes(queries: Queries, businessIds: number[]): Promise<Record<string, string>> {
  const received = await queries.query<{ business_id: number; local_id: string }>(
    `select distinct (receipt->>'business_id')::bigint as business_id, receipt->>'product_local_id' as local_id
       from import_rows, jsonb_array_elements(progress->'receipts') receipt
      where business_id = any($1) and imported > 0`,
    [businessIds],
  )
  // The key has to look like the one FOUND_ROWS makes from a receipt: business 12 and local id p7
  // give 12:p7. Both arrays come from the same rows in the same order, so unnest pairs them again.
  const products = await queries.query<{ key: string; item_code: string }>(
    `select business_id || ':' || local_id as key, left(data->>'item_code', 200) as item_code from products
      where (business_id, local_id) in (select * from unnest($1::bigint[], $2::text[])) and data->>'item_code' is not null`,
    [received.map(one => one.business_id), received.map(one => one.local_id)],
  )
  return Object.fromEntries(products.map(product => [product.key, product.item_code]))
}

interface FoundRow extends Pick<CatalogRow, 'sourceBusinessId' | 'fileId' | 'remaining' | 'pending'> {
  item: string
  raised: number | null
  progress: ImportProgressEntry | null
  settings: SharedState
}

/** Even below the quantity that was read: another column may be the one that counts. */
const raise = (row: CatalogRow, raised: number | null): CatalogRow =>
  raised === null
    ? row
    : { ...row, originalSheetQuantity: row.quantity, quantity: raised, sourceQuantityOverride: raised }

export async function listRows(
  queries: Queries,
  session: Session,
  { q, view, cursor, source_business, file_keys }: z.infer<typeof rowsForm>,
): Promise<CatalogRows> {
  const { businesses } = await readReach(queries, session)
  // Without a `source_business` each id is compared with itself and stays. One outside his reach
  // leaves no ids, and so an empty list instead of a refusal.
  const businessIds = businesses.map(({ id }) => id).filter(id => id === (source_business ?? id))
  const codes = q ? await readItemCodes(queries, businessIds) : {}
  const filter = [businessIds, file_keys ? file_keys.split(',') : null, q, JSON.stringify(codes)]
  // Both queries number the shared filter alike, and the second adds the cursor and the person
  // behind it. Its order ends with the row's own key, because with ties left open a row could
  // appear on two pages or on none.
  const [[totals = { items: 0, history: 0 }], found] = await Promise.all([
    queries.query<CatalogRows['totals']>(
      `select count(*) filter (where ${IS_OPEN}) as items, count(*) filter (where ${HAS_HISTORY}) as history ${FOUND_ROWS}`,
      filter,
    ),
    // His own claim must not lock the row for him: he has to repeat an import that broke off.
    queries.query<FoundRow>(
      `select business_id as "sourceBusinessId", file_id as "fileId", item, progress, remaining, settings,
              ${RAISED} as raised, coalesce(claimed_until > now() and claimed_by <> $6, false) as pending
       ${FOUND_ROWS} and ${view === 'items' ? IS_OPEN : HAS_HISTORY}
        order by code_order, file.name, row_number, business_id, file_id, row_id limit ${PAGE_ROWS} offset $5`,
      [...filter, cursor, session.person.id],
    ),
  ])
  // What the database holds now is spread after the parsed item and wins over a field of the same
  // name there. `resetHistory` is taken out and not sent.
  const rows = found.map(({ item, raised, progress, settings: { resetHistory, ...settings }, ...rest }) => ({
    ...raise(JSON.parse(item), raised),
    ...rest,
    settings,
    progress: progress ?? { receipts: [] },
  }))
  // Gets the very progress objects that are sent, as nothing it returns is used here.
  await linkProducts(
    queries,
    rows.map(row => row.progress),
  )
  // With 65 rows the cursor goes 0, 30, 60 and then null; with exactly 60 it ends after the second
  // page, without an empty third.
  return { rows, totals, next: cursor + PAGE_ROWS < totals[view] ? cursor + PAGE_ROWS : null }
}
