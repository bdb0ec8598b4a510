/*
 * Describes the text fields that accompany an uploaded sheet and turns them into typed values.
 * `readingForm` covers what is needed to read the sheet, `importForm` how its rows become records.
 */
import { z } from 'zod'
import { readCleanJson } from '../../../http/cleanJson'
import { destinationForm } from '../destination'

const WHOLE_ROW = 'The heading row must be a whole number from 1 to 100.'

/**
 * Text is made a number first: "3" passes as 3, a missing row means 1, and an empty text becomes 0
 * and is refused.
 */
export const readingForm = z.object({
  sheet: z.string().optional(),
  header_row: z.coerce.number(WHOLE_ROW).int(WHOLE_ROW).min(1, WHOLE_ROW).max(100, WHOLE_ROW).default(1),
})

/** A form carries only texts. One that is no JSON stays a text, which its shape then refuses. */
const json = <Shape extends z.ZodType>(shape: Shape) =>
  z.preprocess(text => {
    try {
      return typeof text === 'string' ? readCleanJson(text) : text
    } catch {
      return text
    }
  }, shape)

const texts = z.record(z.string(), z.string())
/**
 * `{"Cash":"12"}` becomes a Map from "Cash" to "12".
 */
const choices = json(texts.default({})).transform(names => new Map(Object.entries(names)))
const savedId = z.string().default('')

/**
 * `dry_run` has no default, so a form that leaves it out is refused instead of being taken for a
 * real import.
 */
export const importForm = destinationForm.extend({
  mapping: json(texts),
  dry_run: z.stringbool(),
  default_from: savedId,
  default_to: savedId,
  blank_supplier_id: savedId,
  account_aliases: choices,
  supplier_aliases: choices,
  create_missing_accounts: z.stringbool().default(false),
  create_missing_suppliers: z.stringbool().default(false),
  skip_non_positive: z.stringbool().default(false),
  row_overrides: json(z.record(z.string(), texts).default({})),
  skip_rows: json(z.array(z.number()).default([])),
})

export type ImportForm = z.infer<typeof importForm>
