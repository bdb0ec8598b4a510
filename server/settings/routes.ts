/*
 * Reads and partly changes the till settings of one branch. They stand in two kinds of record: one
 * holds the switches that the branch shares, the other one person's receipt method, and both
 * routes answer with the two merged. A change is parsed, checked against the role and written;
 * then the branch switches are read again and compared with those from before to decide whether a
 * deed is announced.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { POS_PAGE_SWITCHES, posPageToApiBody, SALE_RECEIPT_METHODS } from '../../common/sale/posPageSettings'
import { firstText } from '../../common/text/cleanText'
import { requireSession } from '../accounts/gate'
import { requireFullRole, requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { announceDeed } from '../push/deeds'
import { findRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { askedBranch } from '../sync/reads'
import { findSettings, keyOf, readBranchSwitches } from './switches'

const PATH = '/api/v1/general-settings/pos-page'
const METHODS = SALE_RECEIPT_METHODS.map(({ value }) => value)

const flag = z.boolean({ error: 'This setting is either on or off.' })
/**
 * Each field may be missing, so a device can send just the one it changed. Names that are not
 * listed are dropped by the parse and so neither ask for the full role nor reach a record.
 */
const settingsForm = z
  .object({
    ...Object.fromEntries(POS_PAGE_SWITCHES.map(name => [name, flag])),
    sale_receipt_method: z.enum(METHODS, { error: 'Please choose one of the offered receipt methods.' }),
  })
  .partial()

/** How the tills of a branch work. */
export async function settingsRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  async function answer(businessId: number, branchId: number, personId: number) {
    const [branch, own] = await Promise.all([
      findSettings(database, businessId, keyOf(branchId)),
      findSettings(database, businessId, keyOf(branchId, personId)),
    ])
    // The person's method replaces whatever the branch record may hold under that name, even when
    // he has no record yet and the value is undefined.
    const pos_page = posPageToApiBody({ ...branch, sale_receipt_method: own?.sale_receipt_method })
    return { pos_page, business_id: businessId, branch_id: branchId }
  }

  app.get(PATH, async request => {
    const { businessId, branchId } = askedBranch(request)
    return answer(businessId, branchId, requireSession(request).person.id)
  })

  app.put(PATH, async request => {
    const { businessId, branchId } = askedBranch(request)
    const session = requireSession(request)
    const { sale_receipt_method, ...switches } = settingsForm.parse(request.body)
    const hasSwitches = Object.keys(switches).length > 0
    // A body with nothing but sale_receipt_method skips this check, because it changes only the
    // asker's own record.
    if (hasSwitches) requireFullRole(await requireMember(database, session, businessId, branchId))
    // Must come before the write, or the comparison below would have no old value.
    const before = await readBranchSwitches(database, businessId, branchId)
    await writeRecords(database, businessId, async records => {
      // Only what was changed is written: another device may be changing the rest.
      async function save(local_id: string, fields: object) {
        const stored = await findSettings(records, businessId, local_id)
        if (stored) await records.update('general_settings', stored, fields)
        else
          await records.create('general_settings', {
            business_id: businessId,
            branch_id: branchId,
            local_id,
            ...fields,
          })
      }
      if (hasSwitches) await save(keyOf(branchId), switches)
      if (sale_receipt_method) await save(keyOf(branchId, session.person.id), { sale_receipt_method })
    })
    // Nobody looks for money that is missing in a drawer as long as none is counted.
    const after = await readBranchSwitches(database, businessId, branchId)
    // Sending true where true is stored leaves both readings equal and announces nothing.
    if (after.skip_cash_registry !== before.skip_cash_registry) {
      const title = `Counting of drawers switched ${after.skip_cash_registry ? 'off' : 'on'}`
      const branch = await findRecord(database, 'branches', businessId, branchId)
      announceDeed(ground, businessId, session.person.id, title, [firstText(branch?.branch_name)], 'settings')
    }
    return answer(businessId, branchId, session.person.id)
  })
}
