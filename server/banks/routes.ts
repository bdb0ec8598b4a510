/*
 * Serves the list of banks, the platform owner's changes to it, and the saved bank accounts of a
 * branch. The list is open to guests, who get the default layouts, while a session adds the
 * person's own. Banks are never removed from the table: deleting marks the row, and the shared
 * readers leave it out.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { askedBy, requireSession, SESSION_ENDED } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { readPortions } from '../records/portions'
import { askedPlace, sendList } from '../sync/reads'
import { askedBank, listBanks, listPublicBanks, readBank, requirePlatformOwner } from './banks'

/**
 * stringbool reads the text false as false; plain coercion would make any text that is not empty
 * true.
 */
const banksQuery = z.object({ active_only: z.stringbool().default(true) })
const accountsQuery = z.object({
  branch_id: z.coerce.number().int().positive().nullable().default(null),
  include_deleted: z.stringbool().default(false),
})

const name = z.string().trim().min(1, 'Enter the name of the bank.').max(120)
const newBank = z.object({ name, country: z.string().trim().min(1).max(80).default('Sri Lanka') })

export async function bankRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground

  // Cheques are printed without an account too.
  app.get('/api/v1/banks', { config: { public: true } }, async request => {
    const { active_only } = banksQuery.parse(request.query)
    // The route is public, so the session is looked for here and may be missing.
    const session = await askedBy(ground, request)
    if (session) return listBanks(database, session.person.id, active_only)
    // A device whose session has ended must not keep the public list in place of its own.
    if (!active_only) throw new Refusal(401, SESSION_ENDED)
    return listPublicBanks(database)
  })

  app.post('/api/v1/banks', async request => {
    requirePlatformOwner(request)
    const { name, country } = newBank.parse(request.body)
    const [made] = await database.query<{ id: number }>(
      'insert into platform_banks (name, country) values ($1, $2) returning id',
      [name, country],
    )
    return readBank(database, requireSession(request).person.id, made?.id ?? null)
  })

  app.put('/api/v1/banks/:id', async request => {
    requirePlatformOwner(request)
    // The form fills in a country when none is sent, but only the name is stored, so a rename
    // leaves the country as it is.
    const { name } = newBank.parse(request.body)
    const bank = await askedBank(database, request)
    await database.query('update platform_banks set name = $2 where id = $1', [bank.id, name])
    return { ...bank, name }
  })

  app.delete('/api/v1/banks/:id', request => {
    requirePlatformOwner(request)
    return database.transaction(async tx => {
      // Locks all standing banks before counting them. With two left, a second deletion at the
      // same time waits here instead of also counting two and leaving none. The fixed order keeps
      // two deletions from locking each other out.
      const standing = await tx.query(
        'select id from platform_banks where deleted_at is null order by id for no key update',
      )
      // Looked up after the lock, so a bank that was deleted during the wait gives a 404.
      const { id } = await askedBank(tx, request)
      if (standing.length < 2) throw new Refusal(409, 'At least one bank is required')
      await tx.query('update platform_banks set deleted_at = now() where id = $1', [id])
      return { success: true }
    })
  })

  /** The saved accounts of exactly one branch; without a branch, those that belong to none. */
  app.get('/api/v1/bank-account-profiles', async (request, reply) => {
    const { branch_id, include_deleted } = accountsQuery.parse(request.query)
    const { businessId } = askedPlace(request)
    await requireMember(database, requireSession(request), businessId, branch_id)
    // A plain = would never match a null branch; is not distinct from treats two nulls as equal.
    const isAsked = `kind = 'bank_account_profiles' and business_id = $1 and branch_id is not distinct from $2
      and ($3 or deleted_at is null)`
    return sendList(reply, readPortions(database, isAsked, [businessId, branch_id, include_deleted]))
  })
}
