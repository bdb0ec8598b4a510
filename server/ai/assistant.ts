/*
 * Binds a request to one branch and gives back what that branch may ask of the AI providers. The
 * inner function settles branch, membership and right, then opens the branch's settings and
 * returns `read` and `paint` closed over them. Both build their question in `questionFor`, where
 * key, pictures and limits are checked, and pass it to the provider's port. Token counts come back
 * in one common form, which `withCost` can price.
 */
import type { FastifyInstance, FastifyReply } from 'fastify'
import {
  keyField,
  missingKey,
  PICTURE_PROVIDERS,
  type PictureProvider,
  PROVIDER_NAMES,
  PROVIDERS,
  type Provider,
} from '../../common/ai/aiSettings'
import type { AiTokenUsage } from '../../common/ai/extraction'
import { NO_PICTURE, pictureTypeOf } from '../../common/pictures/pictureType'
import { type Action, hasPermission } from '../../common/staff/permissions'
import { requireSession } from '../accounts/gate'
import { type Member, requireMember, requireRight } from '../accounts/rights'
import { answererOf, limitPerMinute } from '../http/addressLimit'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { createVault } from '../secrets/vault'
import { askedBranch } from '../sync/reads'
import { readAiSettings } from './branchSettings'
import { claude } from './providers/claude'
import { gemini } from './providers/gemini'
import { openai } from './providers/openai'
import type { Picture, Used } from './providers/port'

/**
 * `claude` has no `paint`. `PORTS[provider].paint` compiles because `PictureProvider` is narrower
 * than `Provider`.
 */
const PORTS = { claude, openai, gemini }

/** List prices in US dollars for a million tokens. Another model gets no estimate. */
const PRICES: Record<string, Required<Used>> = {
  'claude-sonnet-4-5': { input: 3, output: 15 },
  'gemini-2.5-flash': { input: 0.3, output: 2.5 },
  'gpt-4.1-mini': { input: 0.4, output: 1.6 },
  'gemini-2.5-flash-image': { input: 0.3, output: 30 },
  'gpt-image-1': { input: 10, output: 40 },
}

const RUPEES_PER_DOLLAR = 350

const KEEP_PRODUCT =
  'Keep the product itself exactly as it is: shape, colours, label and every printed word. Add no text and no other product.'

export const PLAIN_BACKGROUND = `Cut the product out of this photo and centre it on a plain, light, opaque studio background that matches it. ${KEEP_PRODUCT}`

/**
 * An empty name leaves out the brackets too.
 */
export const suitingBackground = (name: string) =>
  `Remove the background of this product photo and arrange the product${name && ` (${name})`} in the middle of a tasteful, opaque, square background that suits it. ${KEEP_PRODUCT}`

/** Any one of these rights is enough. */
export function requireProductRight(
  member: Member,
  first: Action<'products'>,
  ...others: Action<'products'>[]
) {
  // The other rights are tried silently. Only when none is held does `requireRight` decide, so a
  // refusal is about `first`.
  if (!others.some(action => hasPermission(member.role, member.grants, 'products', action)))
    requireRight(member, 'products', first)
}

/** A day, for all shops of one founder: the platform pays for them. */
const MOST_WITH_OUR_KEY = 500

/** Gives, for a request, the providers as its branch may use them. No key ever leaves it. */
export function createAssistants(
  app: FastifyInstance,
  { database, config }: Ground,
  {
    requireUse = (member: Member) => requireProductRight(member, 'view', 'add', 'edit'),
    timeoutInMs = config.ai.timeoutInMs,
  } = {},
) {
  const vault = createVault(config)
  // Made once per `createAssistants` call, not per request, so that the limits span requests.
  const mayAsk = limitPerMinute(app, 20)
  const mayUseOurKey = limitPerMinute(app, MOST_WITH_OUR_KEY, { minutes: 24 * 60 })

  return async function assistantFor(reply: FastifyReply) {
    const branch = askedBranch(reply.request)
    const member = await requireMember(
      database,
      requireSession(reply.request),
      branch.businessId,
      branch.branchId,
    )
    // Must come before the settings are read: from there on the keys are in memory in the clear.
    requireUse(member)
    const settings = await readAiSettings(database, vault, branch)
    // A key of the branch's own wins. Only claude falls back on the platform's key; without either
    // the result is falsy.
    const keyOf = (provider: Provider) =>
      settings[keyField(provider)] || (provider === 'claude' && config.ai.claudeKey)

    // The order matters: a missing key (400) or an unreadable picture (415) is refused before
    // either limiter is called.
    function questionFor(provider: Provider, prompt: string, photos: Uint8Array[]) {
      const key = keyOf(provider)
      if (!key) throw new Refusal(400, missingKey(provider))
      const pictures = photos.map(toPicture)
      if (!mayAsk(`${branch.businessId}:${branch.branchId}`))
        throw new Refusal(429, 'This branch has asked the AI very often. Please try again in a minute.')
      const founder = String(answererOf(requireSession(reply.request).person))
      // A branch with its own key never reaches the daily limiter, as `&&` stops before it.
      if (!settings[keyField(provider)] && !mayUseOurKey(founder))
        throw new Refusal(
          429,
          'Your shops have asked the AI very often today. Please go on tomorrow, or enter a key of your own in its settings.',
        )
      // `key` follows the spread, so nothing in the config can replace it. The time limit starts
      // here, after all checks have passed.
      return {
        provider,
        ...config.ai[provider],
        key,
        prompt,
        pictures,
        signal: whileAwaited(reply, timeoutInMs),
      }
    }

    return {
      ...branch,
      member,
      botType: settings.botType,
      readers: PROVIDERS.filter(keyOf),
      painters: PICTURE_PROVIDERS.filter(provider => settings[keyField(provider)]),
      async read(provider: Provider, prompt: string, photos: Uint8Array[]) {
        const { text, used } = await PORTS[provider].read(questionFor(provider, prompt, photos))
        return { text, tokens: toTokens(used) }
      },
      async paint(provider: PictureProvider, prompt: string, photo: Uint8Array) {
        // Replaces the reading model that `questionFor` took from the config, and is also the
        // model the cost is worked out for.
        const model = config.ai[provider].pictureModel
        const { data = '', used } = await PORTS[provider].paint({
          ...questionFor(provider, prompt, [photo]),
          model,
        })
        // The type is found in the bytes themselves, not taken from the provider. An answer
        // without a picture becomes zero bytes here.
        const bytes = Buffer.from(data, 'base64')
        const type = pictureTypeOf(bytes)?.type
        if (!type)
          throw new Refusal(502, `${PROVIDER_NAMES[provider]} returned no image. Please try another photo.`)
        return { bytes, type, tokens: withCost(toTokens(used), model) }
      },
    }
  }
}

function toPicture(bytes: Uint8Array): Picture {
  const type = pictureTypeOf(bytes)?.type
  if (!type) throw new Refusal(415, NO_PICTURE)
  return { type, data: Buffer.from(bytes).toString('base64') }
}

/** Ends with the time limit, or when the device no longer waits: a provider's work is paid for. */
function whileAwaited(reply: FastifyReply, timeoutInMs: number): AbortSignal {
  const end = new AbortController()
  // `unref` keeps a waiting timer from holding up the end of the process.
  const timer = setTimeout(() => end.abort(), timeoutInMs).unref()
  // Also fires after an ordinary answer; the provider's call is over by then, and the abort
  // changes nothing.
  reply.raw.once('close', () => {
    clearTimeout(timer)
    end.abort()
  })
  // A connection closed before the listener was added sends no second event.
  if (reply.raw.destroyed) end.abort()
  return end.signal
}

/**
 * Counts a provider leaves out become 0, and the total is summed here: an input of 1200 alone
 * gives 1200, 0 and 1200.
 */
function toTokens({ input = 0, output = 0 }: Used): AiTokenUsage {
  return { prompt_tokens: input, completion_tokens: output, total_tokens: input + output }
}

export function withCost(tokens: AiTokenUsage, model: string): AiTokenUsage {
  const price = PRICES[model]
  // No tokens means nothing was measured, so the cost is left out instead of given as 0.
  if (!price || tokens.total_tokens === 0) return { ...tokens, pricing_model: model }
  // For claude-sonnet-4-5, 1000 tokens in and 500 out give (3000 + 7500) / 1e6 = 0.0105 dollars,
  // or 3.675 rupees at 350.
  const dollars = (tokens.prompt_tokens * price.input + tokens.completion_tokens * price.output) / 1e6
  return {
    ...tokens,
    estimated_cost_usd: dollars,
    estimated_cost_lkr: dollars * RUPEES_PER_DOLLAR,
    pricing_model: model,
    pricing_note: `An estimate by the list price of ${model}`,
  }
}
