/*
 * Shows and changes the AI settings of a branch, giving keys out only in masked form. Both routes
 * settle the branch and the member through askerOf before anything is read. A change gathers what
 * differs from the present masks, stores it in one call and answers with the masks read anew.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { z } from 'zod'
import { type AiSettings, keyField, maskApiKey, PROVIDERS } from '../../common/ai/aiSettings'
import { requireSession } from '../accounts/gate'
import { requireFullRole, requireMember } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { createVault } from '../secrets/vault'
import { askedBranch } from '../sync/reads'
import { requireProductRight } from './assistant'
import { type Branch, changeAiSettings, mapKeys, readAiSettings } from './branchSettings'

const PATH = '/api/v1/ai-settings'
const NO_KEY = 'This is not an API key. Please paste the whole key.'

const key = z.string({ error: NO_KEY }).trim().max(500, NO_KEY)
/**
 * An unknown botType becomes 'gemini' instead of failing the form, while a bad key fails it.
 */
const settingsForm = z.object({
  settings: z
    .object({
      botType: z.enum(PROVIDERS).catch('gemini'),
      openaiApiKey: key,
      claudeApiKey: key,
      geminiApiKey: key,
    })
    .partial(),
})

export async function aiSettingsRoutes(app: FastifyInstance, { database, config }: Ground): Promise<void> {
  const vault = createVault(config)
  const readMasked = async (branch: Branch) =>
    mapKeys(await readAiSettings(database, vault, branch), maskApiKey)

  async function askerOf(request: FastifyRequest) {
    const branch = askedBranch(request)
    return {
      branch,
      member: await requireMember(database, requireSession(request), branch.businessId, branch.branchId),
    }
  }

  app.get(PATH, async request => {
    const { branch } = await askerOf(request)
    return { settings: await readMasked(branch), branch_id: branch.branchId }
  })

  app.put(PATH, async request => {
    const { branch, member } = await askerOf(request)
    requireProductRight(member, 'add', 'edit')
    const { settings } = settingsForm.parse(request.body)
    const masked = await readMasked(branch)
    const changes: Partial<AiSettings> = { botType: settings.botType }
    // An empty text is not taken for a mask, so it counts as a change even where no key is stored.
    for (const field of PROVIDERS.map(keyField)) {
      const sent = settings[field]
      // A mask that comes back stands for the key that is stored.
      if (sent === undefined || (sent !== '' && sent === masked[field])) continue
      // Asked only once a key really changes, so a member with mere product rights can still
      // switch botType. Nothing is stored before the loop ends, so a refusal leaves all settings
      // as they were.
      requireFullRole(member)
      // It has to travel in a header.
      if (/[^!-~]/.test(sent)) throw new Refusal(422, NO_KEY)
      // 'ab-1' gets this far, 'ab 1' fails for its space, and '' passes as it holds no character
      // to object to.
      changes[field] = sent
    }
    await changeAiSettings(database, vault, branch, changes)
    return { settings: await readMasked(branch), branch_id: branch.branchId }
  })
}
