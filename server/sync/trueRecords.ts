import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { KINDS, type Kind, type ShopRecord } from '../../common/records/kinds'
import { goesToEveryBranch } from '../../common/records/tableNames'
import { type AskedRecord, figureHoldersOf, MOST_ASKED_RECORDS } from '../../common/records/trueRecords'
import { hasBranchAccess } from '../../common/staff/permissions'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import { presentAsker } from '../database/askers'
import type { Database, Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { fairTurns } from '../http/turns'
import { findByLocalIds } from '../records/localIds'
import { findRecords, type RecordRow, toRecords } from '../records/read'
import { writeRecords } from '../records/write'
import { sendJson } from './reads'
import { grantChange } from './stream/grants'

const isPushed = (name: unknown) =>
  Object.entries(KINDS).some(([kind, rule]) => kind === name && rule.pushedAs)
const id = z.number().int().positive()
const question = z.object({
  business_id: id,
  records: z
    .array(
      z.object({
        kind: z.custom<Kind>(isPushed, 'Devices do not change this kind.'),
        id: id.nullable(),
        local_id: z.string().nullable(),
        is_cancelled: z.boolean().optional(),
      }),
    )
    .max(MOST_ASKED_RECORDS),
})

/** Large ones would fill the memory, and those that are sent round together reach every device in one piece. */
const READ_AT_ONCE = 10
/** A bill brings its lines, and all that came back of them. */
const takeTurn = fairTurns(4)

type Found = { kind: Kind; record: ShopRecord }

/**
 * Records as they are here, for a device whose change was refused or cancelled, in the form of the change stream. What
 * the change may have moved there comes along: the lines of a bill and what came back of it, stock and balances.
 */
export async function trueRecordRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  app.post('/api/v1/sync/records', async (request, reply) => {
    const { business_id, records: named } = question.parse(request.body)
    const records = [...new Map(named.map(one => [JSON.stringify(one), one])).values()]
    const member = await requireMember(database, requireSession(request), business_id)
    const isOpen = ({ kind, record, record: { branch_id } }: Found) =>
      branch_id === null || goesToEveryBranch(kind, record) || hasBranchAccess(member, branch_id)

    async function* rows() {
      const sent = new Set<string>()
      for (let start = 0; start < records.length; start += READ_AT_ONCE) {
        const portion = new Map<string, { json: string }>()
        for (const one of await findInTurn(records.slice(start, start + READ_AT_ONCE))) {
          const key = `${one.kind}:${one.record.id}`
          if (!sent.has(key)) portion.set(key, { json: JSON.stringify(rowOf(one)) })
        }
        for (const key of portion.keys()) sent.add(key)
        yield [...portion.values()]
      }
    }
    const founder = presentAsker()
    const findInTurn = (portion: typeof records) => takeTurn(founder, () => findAll(portion))
    async function findAll(portion: typeof records): Promise<Found[]> {
      const cancelled = portion.filter(one => one.is_cancelled)
      if (cancelled.length > 0) await sendRound(database, business_id, cancelled, isOpen)
      const asked = (await findAsked(database, business_id, portion)).filter(isOpen)
      const withLines = [...asked, ...(await findLines(database, business_id, asked))]
      const holders = withLines.flatMap(({ kind, record }) => figureHoldersOf(kind, record))
      return [...withLines, ...(await findAsked(database, business_id, holders)).filter(isOpen)]
    }
    return sendJson(reply, 'rows', rows())
  })
}

/** Other devices may have taken a change from a relay that will never arrive here: the true records go to all of them. */
function sendRound(
  database: Database,
  businessId: number,
  asked: AskedRecord[],
  isOpen: (one: Found) => boolean,
): Promise<void> {
  return writeRecords(database, businessId, async records => {
    for (const { kind, record } of (await findAsked(records, businessId, asked)).filter(isOpen))
      await records.updateAll(kind as 'sales', [{ record, changes: {} }], { keepUpdatedAt: true }) // of any kind
  })
}

async function findAsked(queries: Queries, businessId: number, asked: AskedRecord[]): Promise<Found[]> {
  const found: Found[] = []
  for (const kind of new Set(asked.map(one => one.kind))) {
    const ofKind = asked.filter(one => one.kind === kind)
    const ids = ofKind.flatMap(one => one.id ?? [])
    const localIds = ofKind.flatMap(one => (one.id === null && one.local_id) || [])
    const records = [
      // Whatever its kind, a record is only passed on here.
      ...(await findRecords(queries, kind as 'sales', businessId, ids)),
      ...(await findByLocalIds(queries, kind, businessId, localIds)).values(),
    ]
    found.push(...records.map(record => ({ kind, record })))
  }
  return found
}

/** The lines of bills and what came back of them: a till would take it back a second time. */
async function findLines(queries: Queries, businessId: number, found: Found[]): Promise<Found[]> {
  const saleIds = found.flatMap(({ kind, record }) => (kind === 'sales' ? record.id : []))
  if (saleIds.length === 0) return []
  const find = async (kind: Kind, field: string, ids: number[]): Promise<Found[]> => {
    const rows = await queries.query<RecordRow>(
      `select * from ${kind} where business_id = $1 and data->>'${field}' = any($2) order by id`,
      [businessId, ids.map(String)],
    )
    return (await toRecords<'sales'>(rows)).map(record => ({ kind, record })) // of any kind
  }
  const lines = await find('sale_items', 'sale_id', saleIds)
  const tokens = await find('exchange_tokens', 'sale_id', saleIds)
  const lineIds = lines.map(({ record }) => record.id)
  const returned = await find('refund_items', 'sale_item_id', lineIds)
  const refunds = returned.map(({ record }) => ({
    kind: 'refunds' as const,
    id: Number(record.refund_id) || null,
    local_id: null,
  }))
  return [...lines, ...tokens, ...(await findAsked(queries, businessId, refunds)), ...returned]
}

function rowOf({ kind, record }: Found) {
  const data = kind === 'user_permissions' ? grantChange(JSON.stringify(record)) : record
  return { entity: kind, entity_id: record.id, action: 'update', timestamp: record.updated_at, data }
}
