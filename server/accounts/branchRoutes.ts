/*
 * Lets members read a branch, and those with the full role create, change and delete branches.
 * Input passes through the zod forms first, and the membership is checked before anything is
 * written. Changes run inside writeRecords, and the lists they are judged by are read through the
 * same writer. A new branch also gets its first records, and a deleted one hands its members over
 * to the main branch.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import type { Branch, RecordBase } from '../../common/records/kinds'
import { isSocialLink, SOCIAL_LINKS, type SocialLink } from '../../common/text/socialLinks'
import type { Queries } from '../database/database'
import type { FormFields } from '../http/formFields'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { announceDeed } from '../push/deeds'
import { findRecord, listRecords, type RecordRow, toRecord } from '../records/read'
import { type RecordWriter, writeRecords } from '../records/write'
import { giveFirstRecords } from './firstRecords'
import { emailField, idParams, isSame, isSameName, requiredField, textField } from './forms'
import { requireSession } from './gate'
import { listMembers } from './people'
import { changePlaces } from './places'
import { requireFullRole, requireMember } from './rights'
import type { Session } from './sessions'

/** Unknown links are dropped, empty ones hide their button. */
const socialLinks = z
  .record(z.string(), z.string().trim().max(500, 'This link is too long.'))
  .transform((links, context) => {
    // Goes through the known names and not the sent ones, so a foreign key never reaches the
    // result.
    const known = Object.keys(SOCIAL_LINKS) as SocialLink[]
    const filled = known.flatMap(key => (links[key] ? [[key, links[key]] as const] : []))
    // An issue makes the whole parse fail although the transform still returns. The loop goes on,
    // so all wrong links are reported together.
    for (const [key, value] of filled)
      if (!isSocialLink(key, value))
        context.addIssue({
          code: 'custom',
          message: `The ${SOCIAL_LINKS[key]} link must begin with https:// or http://.`,
        })
    return Object.fromEntries(filled)
  })

/**
 * What no request may set: z.object drops these keys when they are sent, and the form is held
 * against the remaining fields of Branch.
 */
type ServersOwn = 'branch_code' | 'is_main_branch' | 'is_active' | 'is_wiped' | 'created_by'
const branchForm = z.object({
  branch_name: requiredField('The branch name', 120),
  email: z.union(
    [textField('The email', 255).length(0), emailField()],
    'Please enter a valid email address.',
  ),
  phone: textField('The phone number', 40),
  address: textField('The address', 300),
  city: textField('The city', 120),
  state: textField('The state', 120),
  social_media_links: socialLinks,
} satisfies FormFields<Omit<Branch, keyof RecordBase | ServersOwn>>)
type BranchForm = z.infer<typeof branchForm>

/**
 * Only the name is required. {branch_name: 'North'} becomes a full form with an empty email, phone
 * and so on, which createBranch needs both for storing and for comparing with earlier branches.
 * EMPTY_BRANCH may stand below, because the transform first reads it when a request is parsed.
 */
const newBranchForm = branchForm
  .partial()
  .required({ branch_name: true })
  .transform(form => ({ ...EMPTY_BRANCH, ...form }))
export const EMPTY_BRANCH = { email: '', phone: '', address: '', city: '', state: '', social_media_links: {} }

export async function branchRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  app.post('/api/v1/branches/branches', async request => {
    const { business_id } = z.object({ business_id: z.coerce.number().int().positive() }).parse(request.body)
    const form = newBranchForm.parse(request.body)
    const session = requireSession(request)
    // The business number comes from the request, so it counts for nothing until this check has
    // passed.
    requireFullRole(await requireMember(database, session, business_id))
    const data = await writeRecords(database, business_id, records =>
      createBranch(records, business_id, form, session.person.id),
    )
    return { success: true, data }
  })

  app.get('/api/v1/branches/branches/:id', async request => {
    const branch = await findBranch(database, request.params)
    // Reading needs no full role; instead the membership is asked for this very branch.
    await requireMember(database, requireSession(request), branch.business_id, branch.id)
    return { success: true, data: branch }
  })

  app.put('/api/v1/branches/branches/:id', async request => {
    // Fields that were not sent stay absent. The defaults of newBranchForm would empty a phone
    // number that the request never mentioned.
    const form = branchForm.partial().parse(request.body)
    const branch = await findManagedBranch(database, requireSession(request), request.params)
    const data = await writeRecords(database, branch.business_id, async records => {
      const branches = await listRecords(records, 'branches', branch.business_id)
      // The branch itself is left out, or saving it under its unchanged name would be refused.
      refuseTakenName(
        branches.filter(({ id }) => id !== branch.id),
        form.branch_name,
      )
      return records.update('branches', branch, form)
    })
    return { success: true, data }
  })

  app.delete('/api/v1/branches/branches/:id', async request => {
    const session = requireSession(request)
    const branch = await findManagedBranch(database, session, request.params)
    // deleteBranch moves members to the main branch, so that one has to remain.
    if (branch.is_main_branch) throw new Refusal(400, 'The main branch cannot be deleted.')
    await writeRecords(database, branch.business_id, records => deleteBranch(records, branch))
    const { business_id, branch_name } = branch
    // Comes after the awaited write, so a deletion that failed is not announced.
    announceDeed(ground, business_id, session.person.id, 'Branch deleted', [branch_name], 'businessBranch')
    return { success: true, message: 'Branch deleted successfully' }
  })
}

/** The branch of the address. Whether the person may see it is the caller's question. */
async function findBranch(queries: Queries, params: unknown): Promise<Branch> {
  const { id } = idParams.parse(params)
  // A deleted branch keeps its row, and counts as missing here.
  const [row] = await queries.query<RecordRow>(
    'select * from branches where id = $1 and deleted_at is null',
    [id],
  )
  // The same answer as for a branch of others, which nobody can find out this way.
  if (!row) throw new Refusal(403, 'You do not have access to this business.')
  return toRecord<'branches'>(row)
}

/** The branch of the address, when its person may change, share and delete it. */
export async function findManagedBranch(
  queries: Queries,
  session: Session,
  params: unknown,
): Promise<Branch> {
  // The branch has to be read first, since only its row tells which business the person must
  // belong to.
  const branch = await findBranch(queries, params)
  requireFullRole(await requireMember(queries, session, branch.business_id))
  return branch
}

/** Each request of somebody who may enter them all reads them all. */
const MOST_BRANCHES = 500

async function createBranch(
  records: RecordWriter,
  business_id: number,
  form: BranchForm,
  personId: number,
): Promise<Branch> {
  const branches = await listRecords(records, 'branches', business_id)
  // Sent again because the first answer was lost.
  const earlier = branches.find(branch => isSame(branch, form))
  // Has to come before the name check, which would refuse the repeated request because of the
  // branch that it made itself. The limits and the first records are skipped as well.
  if (earlier) return earlier
  refuseTakenName(branches, form.branch_name)
  if (branches.length >= MOST_BRANCHES)
    throw new Refusal(409, `A business can have at most ${MOST_BRANCHES} branches.`)
  const business = await findRecord(records, 'businesses', business_id, business_id)
  // Counts deleted rows too, so that a code is not given twice. After three branches, one of them
  // deleted, the next code ends in 4; counting the two that are left would give 3 again. The
  // second number limits how many are added within 24 hours, which deleting would otherwise get
  // around.
  const [{ count, today } = { count: 0, today: 0 }] = await records.query<{ count: number; today: number }>(
    `select count(*), count(*) filter (where created_at > now() - interval '1 day') as today
       from branches where business_id = $1`,
    [business_id],
  )
  // Deleted ones stay in the database.
  if (today >= MOST_BRANCHES) throw new Refusal(429, 'Too many branches were added today.')
  // A business without branches gets its main one here, whatever the request says.
  const { record } = await records.create('branches', {
    ...form,
    business_id,
    branch_code: `${business?.business_code}-${count + 1}`,
    is_main_branch: branches.length === 0,
    is_active: true,
    created_by: personId,
  })
  // Uses the same writer, so these records belong to the same write as the branch.
  await giveFirstRecords(records, record)
  return record
}

/**
 * The name is undefined when a change leaves it out.
 */
function refuseTakenName(others: Branch[], name: string | undefined): void {
  if (others.some(branch => isSameName(branch.branch_name, name)))
    throw new Refusal(409, 'This business already has a branch of this name. Please choose another name.')
}

/** Those who were at home there go on in the main branch; a branch that was shared with them is taken off their list. */
export async function deleteBranch(records: RecordWriter, branch: Branch): Promise<void> {
  await records.delete('branches', branch)
  const [main] = await listRecords(records, 'branches', branch.business_id, { is_main_branch: true })
  // Say branch 5 is deleted and the main one is 1. A member at home in 5 with the list [5, 7]
  // moves to 1 and keeps [7]; one at home in 2 with [5] stays there with an empty list. Members
  // that have nothing to do with 5 yield no update.
  const updates = (await listMembers(records, branch.business_id)).flatMap(member => {
    const { branch_ids = [], ...others } = member.permissions
    const isHome = member.branch_id === branch.id
    if (!isHome && !branch_ids.includes(branch.id)) return []
    // Without a main branch the home becomes null. The other permissions are carried over, because
    // `permissions` is given as a whole.
    const changes = {
      branch_id: isHome ? (main?.id ?? null) : member.branch_id,
      permissions: { ...others, branch_ids: branch_ids.filter(id => id !== branch.id) },
    }
    return [{ record: member, changes }]
  })
  await changePlaces(records, branch.business_id, updates)
}
