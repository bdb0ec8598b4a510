/*
 * Takes a photo of cheques, has a provider read it and answers with values fit for a payment form.
 * `assistantFor` checks the member's right first; then the form is parsed and its branch compared
 * with the request's. The model's text goes through `readCheques`, which turns doubtful values
 * into empty ones, and the token use is returned along with the result.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import {
  CHEQUE_SCAN_PATH,
  type ChequeScanAnswer,
  MAX_CHEQUES_PER_PHOTO,
  type ReadCheque,
} from '../../common/ledger/chequeScan'
import { NO_PICTURE } from '../../common/pictures/pictureType'
import { isCalendarDay } from '../../common/time/time'
import { requireRight } from '../accounts/rights'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { createAssistants, withCost } from './assistant'
import { readAnswerObject, readAnswerText, readPrice } from './packageReading'

/** The device waits a little longer for all its photos, and should hear why one of them failed. */
const READ_WITHIN_MS = 25_000

/**
 * The member names must stay those of `ReadCheque`: `readCheques` looks the values up by them.
 */
const PROMPT = `This photo shows one or more bank cheques. Answer with one JSON object and nothing else:
{"cheques": [{"bank_name": "", "cheque_number": "", "cheque_date": "", "amount_lkr": ""}]}
bank_name: as printed. cheque_number: as text, with its leading zeros; the first group of the code line at the foot.
cheque_date: as YYYY-MM-DD; cheques say the day first. amount_lkr: the amount in figures, as a plain number.
Leave empty what you cannot read; never guess.`

const UNREAD: ReadCheque = { bank_name: '', cheque_number: '', cheque_date: '', amount_lkr: '' }

/**
 * Form values may arrive as text, so the ids are coerced to numbers before they are compared.
 */
const scanForm = z.object(
  {
    photo: z.instanceof(Uint8Array, { error: NO_PICTURE }),
    business_id: z.coerce.number(),
    branch_id: z.coerce.number(),
  },
  { error: NO_PICTURE },
)

/** Reads the cheques on one photo, and keeps no copy of it. */
export function chequeScanRoutes(app: FastifyInstance, ground: Ground): void {
  // 25 seconds is a ceiling: a configured 60 000 ms becomes 25 000, while 10 000 stays.
  const assistantFor = createAssistants(app, ground, {
    requireUse: member => requireRight(member, 'customers', 'add_payment'),
    timeoutInMs: Math.min(READ_WITHIN_MS, ground.config.ai.timeoutInMs),
  })

  app.post(CHEQUE_SCAN_PATH, async (request, reply): Promise<ChequeScanAnswer> => {
    const { businessId, branchId, botType, readers, read } = await assistantFor(reply)
    const asked = scanForm.parse(request.body)
    // The form says which branch the photo was chosen for. If it differs from the request's
    // branch, nothing is sent to a provider.
    if (asked.business_id !== businessId || asked.branch_id !== branchId)
      throw new Refusal(403, 'The branch has changed meanwhile. Please choose the photo again.')
    // The branch's chosen provider, if it has a key; otherwise the first that has one.
    const reader = readers.includes(botType) ? botType : readers[0]
    if (!reader) throw new Refusal(503, 'Cheque reading is not set up. Enter the details manually.')

    const { text, tokens } = await read(reader, PROMPT, [asked.photo])
    const cheques = readCheques(text)
    // `fields` holds the first cheque, or four empty values. `cheques` is present only from two
    // on.
    return {
      fields: cheques[0] ?? UNREAD,
      ...(cheques.length > 1 && { cheques }),
      usage: {
        input_tokens: tokens.prompt_tokens,
        output_tokens: tokens.completion_tokens,
        total_tokens: tokens.total_tokens,
        estimated_cost_usd: withCost(tokens, ground.config.ai[reader].model).estimated_cost_usd,
      },
    }
  })
}

/** A model answers as it pleases: only sound values come through. */
function readCheques(answer: string): ReadCheque[] {
  // An answer without a `cheques` array counts as one cheque itself. Where nothing was readable
  // that gives an entry with four empty values, which the filter drops; it runs before the cut, so
  // empty entries take no places.
  const given = readAnswerObject(answer)
  return (Array.isArray(given.cheques) ? given.cheques : [given])
    .map(entry => {
      // `Object` lets an entry that is null or plain text pass as one without these fields.
      const textOf = (field: keyof ReadCheque) => readAnswerText(Object(entry)[field]).slice(0, 100)
      // "Rs. 12,500" gives 12500 and then "12500.00". An unclear figure gives false, and like 0
      // ends as an empty amount.
      const amount = readPrice(textOf('amount_lkr'))
      return {
        bank_name: textOf('bank_name'),
        cheque_number: textOf('cheque_number'),
        cheque_date: isCalendarDay(textOf('cheque_date')) ? textOf('cheque_date') : '',
        amount_lkr: amount ? amount.toFixed(2) : '',
      }
    })
    .filter(cheque => Object.values(cheque).some(Boolean))
    .slice(0, MAX_CHEQUES_PER_PHOTO)
}
