/*
 * Keeps the label designs of a branch as JSON, with id, default mark and times in columns of their
 * own. Every route first finds the branch and checks that the asker is a member of it. Saving and
 * choosing a default then take the lock of the branch inside a transaction, since both depend on
 * its other designs. Answers merge the stored design with the columns of its row.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { newTemplateId } from '../../common/labels/factories'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Transaction } from '../database/database'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { askedBranch, sendList } from '../sync/reads'

const PATH = '/api/v1/barcode/templates-v2'
/** Pictures whose upload failed travel inside their template. */
const LIMIT = { bodyLimit: 8 * 1024 * 1024 }
/** Far more than a shop designs. Label screens ask for all designs of their branch. */
const MOST_DESIGNS = 500
const MOST_BYTES = 16_000_000
const NO_ROOM = 'This branch has no room for another label design. Delete one that you no longer need first.'
const OF_BRANCH = 'business_id = $1 and branch_id = $2'

const templateId = z.string().min(1).max(100)
const idIn = (request: FastifyRequest) => z.object({ id: templateId }).parse(request.params).id

const elementForm = z.looseObject({
  type: z.string(),
  content: z.string().nullish(),
  // A getter, because the form refers to itself: elements may hold elements to any depth, and the
  // constant does not exist yet while its own object is being built.
  get elements() {
    return z.array(elementForm).nullish()
  },
})

/** Only what would stop the label screens of the whole branch; all else is kept as it comes. */
const templateForm = z.looseObject({
  id: templateId.nullish(),
  template_name: z.string().default('Untitled'),
  elements: z.array(elementForm).optional(),
})

interface Row {
  id: string
  design: object
  is_default: boolean
  created_at: unknown
  updated_at: unknown
}

const COLUMNS = 'id, design, is_default, created_at, updated_at'
/**
 * The columns come last and so win over fields of the same name inside the design, such as an old
 * `is_default` or `created_at` that a device sent along.
 */
const toAnswer = ({ design, ...own }: Row) => ({ ...design, ...own })

type Branch = [businessId: number, branchId: number]

/** One writer of a branch at a time, or two would both find no default to clear, and room for both. */
const lockBranch = (tx: Transaction, branch: Branch) =>
  tx.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [`label templates ${branch}`])

const clearDefault = (tx: Transaction, branch: Branch) =>
  tx.query(`update label_templates set is_default = false where ${OF_BRANCH} and is_default`, branch)

/**
 * Call it only under the lock of the branch, or two saves could both count the same free place.
 * The design's own former version is left out of the count: with 500 designs an edit sees 499
 * others and passes, while a new one sees 500 and is refused.
 */
async function requireRoom(tx: Transaction, branch: Branch, id: string, design: string): Promise<void> {
  const [others] = await tx.query<{ designs: number; bytes: number }>(
    `select count(*) as designs, coalesce(sum(octet_length(design::text)), 0) as bytes
       from label_templates where ${OF_BRANCH} and id <> $3`,
    [...branch, id],
  )
  if (!others || others.designs >= MOST_DESIGNS || others.bytes + Buffer.byteLength(design) > MOST_BYTES)
    throw new Refusal(409, NO_ROOM)
}

/** Everybody who works in a branch may design its labels. Every request may be sent twice. */
export async function labelTemplateRoutes(app: FastifyInstance, { database }: Ground): Promise<void> {
  async function branchOf(request: FastifyRequest): Promise<Branch> {
    const { businessId, branchId } = askedBranch(request)
    await requireMember(database, requireSession(request), businessId, branchId)
    // In the order of $1 and $2 in `OF_BRANCH`; further parameters are appended after these two.
    return [businessId, branchId]
  }

  async function save(request: FastifyRequest, givenId?: string) {
    const branch = await branchOf(request)
    const { id: sentId, is_default, template_name } = templateForm.parse(request.body)
    // The id in the path goes before the one in the body; a new one is made only if both are
    // missing.
    const id = givenId ?? sentId ?? newTemplateId()
    // As sent: the checked copy has its fields in another order.
    const sent = Object(request.body)
    const elements = sent.elements ?? []
    // `JSON.stringify` drops a field that is undefined, so the device's own mark is not stored.
    // Fields that were sent keep their place, and a missing name or missing elements are added at
    // the end.
    const design = JSON.stringify({ ...sent, template_name, elements, _local_pending: undefined })
    const rows = await database.transaction(async tx => {
      await lockBranch(tx, branch)
      await requireRoom(tx, branch, id, design)
      if (is_default === true) await clearDefault(tx, branch)
      // On a conflict `created_at` is not touched, so an edited design keeps its place in the
      // list. The default mark is replaced too: a save that does not say `is_default: true` takes
      // it away.
      return tx.query<Row>(
        `insert into label_templates (business_id, branch_id, id, design, is_default) values ($1, $2, $3, $4, $5)
         on conflict (business_id, branch_id, id)
         do update set design = excluded.design, is_default = excluded.is_default, updated_at = excluded.updated_at
         returning ${COLUMNS}`,
        [...branch, id, design, is_default === true],
      )
    })
    return rows.map(toAnswer)[0]
  }

  async function findTemplate(branch: Branch, id: string) {
    const sql = `select ${COLUMNS} from label_templates where ${OF_BRANCH} and id = $3`
    return (await database.query<Row>(sql, [...branch, id])).map(toAnswer)
  }

  /** One by one: each may have megabytes. */
  async function* readTemplates(branch: Branch) {
    // Reads only the ids at first, then one design per step. One that is deleted in the meantime
    // gives an empty portion instead of an error.
    const sql = `select id from label_templates where ${OF_BRANCH} order by created_at`
    for (const { id } of await database.query<{ id: string }>(sql, branch))
      yield (await findTemplate(branch, id)).map(template => ({ json: JSON.stringify(template) }))
  }

  app.get(PATH, async (request, reply) => sendList(reply, readTemplates(await branchOf(request))))

  app.get(`${PATH}/:id`, async (request, reply) => {
    const [template] = await findTemplate(await branchOf(request), idIn(request))
    return template ?? reply.code(204).send()
  })

  app.post(PATH, LIMIT, request => save(request))

  // Also creates: a template that was first saved without a network has its id already.
  app.put(`${PATH}/:id`, LIMIT, request => save(request, idIn(request)))

  // Answers 204 whether or not there was a design, so a repeated delete succeeds too.
  app.delete(`${PATH}/:id`, async (request, reply) => {
    const sql = `delete from label_templates where ${OF_BRANCH} and id = $3`
    await database.query(sql, [...(await branchOf(request)), idIn(request)])
    return reply.code(204).send()
  })

  app.post(`${PATH}/:id/set-default`, async (request, reply) => {
    const branch = await branchOf(request)
    // Clearing comes before setting, so there are never two defaults. If the id is not found, the
    // refusal undoes the clearing too, and the former default stays.
    await database.transaction(async tx => {
      await lockBranch(tx, branch)
      await clearDefault(tx, branch)
      const sql = `update label_templates set is_default = true where ${OF_BRANCH} and id = $3 returning id`
      const [found] = await tx.query(sql, [...branch, idIn(request)])
      if (!found) throw new Refusal(404, 'This template was deleted on another device.')
    })
    return reply.code(204).send()
  })
}
