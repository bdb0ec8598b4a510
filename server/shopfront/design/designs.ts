import type { ShopDesign, ShopDesignRecord } from '../../../common/shop/design/design'
import { prepared, type Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'

const RECORD = 'draft, published, revision, saved_at, published_at'
const UNDESIGNED = { draft: null, published: null, revision: 0, saved_at: null, published_at: null }

export async function readDesignRecord(queries: Queries, businessId: number): Promise<ShopDesignRecord> {
  const [record] = await queries.query<ShopDesignRecord>(
    `select ${RECORD} from shop_designs where business_id = $1`,
    [businessId],
  )
  return record ?? UNDESIGNED
}

/** For shoppers: without the sections that the owner has hidden. */
export async function readPublishedDesign(queries: Queries, businessId: number): Promise<ShopDesign | null> {
  const [row] = await queries.query<{ published: ShopDesign | null }>(
    prepared('select published from shop_designs where business_id = $1'),
    [businessId],
  )
  const design = row?.published
  return design ? { ...design, sections: design.sections.filter(section => !section.hidden) } : null
}

/**
 * Publishing also replaces the draft, which is what the studio opens. A design that equals the stored draft overwrites
 * nobody's work, whatever revision it names: so a save whose answer was lost can be sent again.
 */
export async function saveDesign(
  queries: Queries,
  businessId: number,
  design: ShopDesign,
  { publishes, expectedRevision }: { publishes: boolean; expectedRevision: number },
): Promise<ShopDesignRecord> {
  const [record] = await queries.query<ShopDesignRecord>(
    `insert into shop_designs as stored (business_id, draft, published, published_at)
     values ($1, $2::jsonb, case when $3 then $2::jsonb end, case when $3 then now() end)
     on conflict (business_id) do update
       set draft = excluded.draft, revision = stored.revision + 1, saved_at = excluded.saved_at,
           published = coalesce(excluded.published, stored.published),
           published_at = coalesce(excluded.published_at, stored.published_at)
       where stored.revision = $4 or stored.draft = excluded.draft
     returning ${RECORD}`,
    [businessId, JSON.stringify(design), publishes, expectedRevision],
  )
  // The studio offers to rescue the edits when it reads "another session".
  if (!record) throw new Refusal(409, 'This design was changed in another session. Nothing was saved.')
  return record
}
