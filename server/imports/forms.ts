/*
 * Describes what the import requests may contain and turns query strings and JSON into typed
 * values. Small shared pieces such as ids and short texts are built up into the forms for places,
 * receipts, changes, claims and row searches. Unknown keys are dropped, except on receipts, which
 * keep theirs.
 */
import { z } from 'zod'
import type { SharedState } from '../../common/imports/fileSettings'
import type { CalculatorSettings } from '../../common/imports/landedCosts'
import { COLUMN_MAPPING_FIELDS } from '../../common/imports/mappingFields'
import { type ImportProgressEntry, INVALID_RECEIPT } from '../../common/imports/receipts'
import type { FormFields } from '../http/formFields'
import { listOf, mapOf } from '../http/longLists'

/**
 * Query strings arrive as text, so "12" becomes 12. An empty string becomes 0 and is refused.
 */
const id = z.coerce.number().int().positive()
const text = z.string().max(400)
/**
 * A rate may come as a number or as typed text and is kept as text: 60 becomes "60".
 */
const typed = z.union([z.string().max(40), z.number()]).transform(String)
const columns = Object.fromEntries(
  COLUMN_MAPPING_FIELDS.map(({ field }) => [field, z.string().max(3).optional()]),
)

export const placeForm = z.object({ business_id: id, branch_id: id })

/** It comes out of a workbook, so anybody may have written it. */
export const fileParams = z.object({
  fileId: z.string().regex(/^[\w-]{1,80}$/, 'This is not the id of an uploaded file.'),
})

/**
 * A loose object lets unknown keys through, so a receipt can carry more than is checked here.
 */
const receiptForm = z.looseObject({
  id: z.string(INVALID_RECEIPT).min(1, INVALID_RECEIPT).max(400),
  quantity: z.coerce.number(INVALID_RECEIPT).min(1e-9, INVALID_RECEIPT).max(1e15, INVALID_RECEIPT),
  business_id: id.nullish(),
  product_local_id: text.nullish(),
  shared_claim: text.optional(),
})

const entryForm = z.object({
  receipts: listOf(receiptForm).optional(),
  removed: z.boolean().optional(),
  useOriginalCost: z.boolean().optional(),
} satisfies FormFields<Omit<ImportProgressEntry, 'fileId' | 'removed_at'>>)

/** All else is dropped: devices lay whatever a state holds over their own record. */
export const changeForm = z.object({
  progress: mapOf(entryForm).optional(),
  exchangeRate: typed.optional(),
  calculator: z
    .object({
      originalRate: typed,
      clearanceRate: typed,
      clearanceKgRate: typed,
      clearanceBasis: z.enum(['cbm', 'kg']),
    } satisfies FormFields<CalculatorSettings>)
    .partial()
    .optional(),
  columnMapping: z.object({ ...columns, __confirmed: z.object(columns).optional() }).optional(),
} satisfies FormFields<Omit<SharedState, 'sourceQuantities' | 'resetHistory'>>)
export type StateChange = z.infer<typeof changeForm>

/**
 * Takes progress and receipts away and looks whether a key is left. An entry with just receipts
 * passes, one with `removed: true` does not, and an empty change passes too.
 */
export const hasOnlyReceipts = ({ progress = {}, ...settings }: StateChange) =>
  [settings, ...Object.values(progress).map(({ receipts, ...rest }) => rest)].every(
    one => Object.keys(one).length === 0,
  )

export const releaseForm = z.object({ row_id: text, token: text.min(1) })

export const claimForm = releaseForm.extend({
  quantity: z.number().positive('Enter a quantity greater than zero.'),
  revision: z.number().int().optional(),
  destination: placeForm,
  mode: z.enum(['create', 'stock']),
})

/**
 * A request without parameters gets the first page of items, since missing values fall back to
 * their defaults.
 */
export const rowsForm = z.object({
  q: z.string().trim().max(200).default(''),
  view: z.enum(['items', 'history']).default('items'),
  cursor: z.coerce.number().int().min(0).default(0),
  source_business: id.optional(),
  file_keys: z.string().optional(),
})
