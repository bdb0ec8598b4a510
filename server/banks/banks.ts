/*
 * Reads the platform's banks from the database, either with their default cheque layout alone or
 * with a person's own layout beside it. The readers share one select, so a list and a single bank
 * have the same fields, and deleted banks are in neither.
 */
import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import type { ChequeBankRow } from '../../common/cheques/layout'
import { requireSession } from '../accounts/gate'
import type { Queries } from '../database/database'
import { Refusal } from '../http/refusal'

const bankAddress = z.object({ id: z.coerce.number().int().positive() })

const DEFAULTS = 'bank.id, name, country, is_active, bank.cheque_settings, bank.cheque_image_url'

/**
 * Ends inside the where clause, so that callers can add further conditions; $1 is the person.
 * Without an own row the comparisons give null, which the outer coalesce turns into false.
 */
const WITH_OWN = `
  select ${DEFAULTS}, coalesce(own.cheque_settings, '{}') as cheque_user_settings,
         own.cheque_image_url as cheque_user_image_url,
         coalesce(own.cheque_settings <> '{}' or own.cheque_image_url is not null, false) as has_user_override
    from platform_banks bank left join own_cheque_layouts own on own.bank_id = bank.id and own.person_id = $1
   where deleted_at is null`

export const listPublicBanks = (queries: Queries) =>
  queries.query(
    `select ${DEFAULTS} from platform_banks bank where is_active and deleted_at is null order by id`,
  )

export const listBanks = (queries: Queries, personId: number, isActiveOnly: boolean) =>
  queries.query(`${WITH_OWN} and (is_active or not $2) order by bank.id`, [personId, isActiveOnly])

export async function readBank(
  queries: Queries,
  personId: number,
  id: number | null,
): Promise<ChequeBankRow> {
  // A null id equals nothing in SQL, so an unreadable address ends in the same 404 as an unknown
  // bank.
  const [bank] = await queries.query<ChequeBankRow>(`${WITH_OWN} and bank.id = $2`, [personId, id])
  if (!bank) throw new Refusal(404, 'The server has no such bank.')
  return bank
}

/** The bank that the address names, as the person who asks sees it. */
export const askedBank = (queries: Queries, request: FastifyRequest) =>
  readBank(queries, requireSession(request).person.id, bankAddress.safeParse(request.params).data?.id ?? null)

export function requirePlatformOwner(request: FastifyRequest): void {
  if (!requireSession(request).isPlatformOwner)
    throw new Refusal(403, 'Only the platform owner can change the banks and their default layouts.')
}
