/*
 * Offers tools to an AI app over an MCP server, on behalf of one grant. createToolbox closes over
 * the server, the grant and the call, and its offer registers tools whose calls wait for a turn,
 * settle on a branch, check the person's rights there, run and answer with JSON text. Tools that
 * only read pass a further queue that pauses after each answer. The queues are made once for the
 * module, so all toolboxes share them.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { z } from 'zod'
import { OF_A_FOUNDER, OF_A_PERSON } from '../../accounts/gate'
import { listManagedBranches } from '../../accounts/managedBranches'
import { requireMember } from '../../accounts/rights'
import { answererOf } from '../../http/addressLimit'
import type { Ground } from '../../http/ground'
import { Refusal, refusalOf } from '../../http/refusal'
import { fairTurns, turnsOfEach } from '../../http/turns'
import { describePlace, type Grant, type Place } from '../grants'
import type { Workplace } from './workplace'

export const id = z.number().int().positive()
export const rupees = z.number().min(0).max(1e9).describe('In rupees')
export const quantity = z.number().min(0).max(1e9)
export const words = z.string().trim().max(200)
export const request_key = z
  .string()
  .min(8)
  .max(100)
  .describe(
    'A new random text for each action. Send the same one when you repeat a call: nothing is then booked twice.',
  )

const target = z.object({
  business_id: id.optional().describe('With branch_id, for another branch than the connected one'),
  branch_id: id.optional(),
})

interface Tool<Shape extends z.ZodRawShape> {
  about: string
  /** Tells which permission opens other branches to it; a tool that `changes` is not read-only. */
  does: 'looks up' | 'changes' | 'analyses'
  takes: Shape
  run(given: z.infer<z.ZodObject<Shape>>, at: Workplace & { timezone: string }): Promise<unknown>
}

const takeTurn = fairTurns(2)
const LETTERS_A_MS = 2000

/** Apps read on and on, and everybody's sales wait meanwhile: so after each answer come four times as long for others. */
const leaveTime = ({ person }: Grant, ask: () => Promise<string>) =>
  takeTurn(String(answererOf(person)), async () => {
    // The pause lies inside the turn, so the turn is given back only after it: an answer of
    // 200,000 letters holds it 100 ms longer.
    const text = await ask()
    await sleep(text.length / LETTERS_A_MS)
    return text
  })

const takeTurnOfPerson = turnsOfEach(OF_A_PERSON)
const takeTurnOfFounder = turnsOfEach(OF_A_FOUNDER)

/** Whoever hangs up without an answer may send thousands meanwhile. */
const inTurn = <Result>({ person }: Grant, work: () => Promise<Result>) =>
  takeTurnOfPerson(String(person.id), () => takeTurnOfFounder(String(answererOf(person)), work))

export type Toolbox = ReturnType<typeof createToolbox>

interface Call {
  origin: string
  hasGone(): boolean
  /** Counts so many bytes until the answer was read. */
  hold(bytes: number): void
}

const BYTES_OF_A_LETTER = 2

/** Every tool passes here: its branch must be one that was granted and that the person may still enter. */
export function createToolbox(
  server: McpServer,
  ground: Ground,
  grant: Grant,
  { origin, hasGone, hold }: Call,
) {
  const { database } = ground

  async function enter(place: Place, does: Tool<z.ZodRawShape>['does']) {
    const isHere = (one: Place) => one.business_id === place.business_id && one.branch_id === place.branch_id
    // Looking up and changing elsewhere hang on the same permission. The managed branches are
    // queried only for another branch, and only when that permission is there.
    const mayLeave = does === 'analyses' ? grant.allow_multi_analysis : grant.allow_multi_manage
    if (!isHere(grant) && !(mayLeave && (await listManagedBranches(database, grant)).some(isHere)))
      throw new Refusal(403, 'This connection was not allowed to do this in that branch.')
    // Asked for the connected branch too: the grant alone does not open it.
    const member = await requireMember(database, grant, place.business_id, place.branch_id)
    const { timezone } = await describePlace(database, place)
    return { ...ground, place, member, personId: grant.person.id, timezone }
  }

  function offer<Shape extends z.ZodRawShape>(name: string, { about, does, takes, run }: Tool<Shape>): void {
    const inputSchema: z.ZodRawShape = { ...takes, ...target.shape }
    const annotations = { readOnlyHint: does !== 'changes' }
    server.registerTool(name, { description: about, inputSchema, annotations }, async given => {
      try {
        // What is left out comes from the grant. With a grant for business 3, branch 7, a call
        // that gives only branch_id 9 goes to business 3, branch 9, and enter decides whether it
        // may.
        const { business_id = grant.business_id, branch_id = grant.branch_id } = target.parse(given)
        const text = await inTurn(grant, async () => {
          // The caller may have hung up while the call waited for its turn. Then nothing is read
          // or booked, and the empty text counts as 0 bytes.
          if (hasGone()) return ''
          const at = await enter({ business_id, branch_id }, does)
          const ask = async () => JSON.stringify(await run(z.object(takes).parse(given), at))
          return does === 'changes' ? ask() : leaveTime(grant, ask)
        })
        hold(text.length * BYTES_OF_A_LETTER)
        return { content: [{ type: 'text', text }] }
      } catch (error) {
        const refusal = refusalOf(error)
        // A refusal is an expected answer and stays out of the log. Other errors are logged in
        // full here, while the app gets only the general sentence.
        if (!refusal) console.error(`AI app tool ${name}`, error)
        const text = refusal?.detail ?? 'The server could not finish this. Please try again.'
        return { isError: true, content: [{ type: 'text', text }] }
      }
    })
  }

  // The grant's id keeps equal keys of two grants apart: under grant 5 the key abcdefgh becomes
  // ai-5-abcdefgh.
  return { grant, origin, offer, localId: (requestKey: string) => `ai-${grant.id}-${requestKey}` }
}
