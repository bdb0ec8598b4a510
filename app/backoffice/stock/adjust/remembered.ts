/*
 * Works out what the stock dialog starts with and stores what the next one should start with.
 * Values passed by the caller come first, then what the device remembers, then plain defaults.
 * Ticks and notes have settings of their own, while supplier and bill are kept in the form memory
 * that the product form uses too.
 */
import { readNumber } from '../../../../common/text/numbers'
import { getLastSelections, saveLastSelections } from '../../../data/products/form/formMemory'
import { entityRefId } from '../../../data/records/shopRows'
import { deviceSetting } from '../../../foundation/deviceSetting'
import { ONE } from './quantity'
import type { Source, Wanted } from './source'
import { NEW_REMOVAL, type Values } from './values'

type Given = number | string | null

export interface Prefilled {
  initialQuantity?: Given
  initialCost?: Given
  initialSupplierId?: Given
  initialBillId?: Given
  initialNotes?: string | null
}

/**
 * Anything stored other than true, or nothing at all, reads as not ticked.
 */
const tick = (key: string) => deviceSetting(key, stored => stored === true)
const TICKS = {
  editsCost: tick('sam_showCostField'),
  hasNotes: tick('sam_showNotesField'),
  skipsSticker: tick('sam_skipSticker'),
}
const NOTES = deviceSetting('sam_notes', stored => String(stored ?? ''))

/** What the dialog begins with: what it was given, else what was ticked and noted for the item before. */
export function startValues({
  initialQuantity,
  initialCost,
  initialNotes,
}: Prefilled): Omit<Values, 'action'> {
  // Compared with null and not by truthiness, so a cost that reads as 0 still counts as given and
  // opens the cost field.
  const cost = readNumber(initialCost)
  return {
    quantity: Number(initialQuantity) > 0 ? { text: String(initialQuantity), isTyped: false } : ONE,
    editsCost: cost !== null || TICKS.editsCost.read(),
    cost: cost === null ? null : String(cost),
    hasNotes: initialNotes != null || TICKS.hasNotes.read(),
    notes: initialNotes ?? NOTES.read(),
    skipsSticker: TICKS.skipsSticker.read(),
    ...NEW_REMOVAL,
  }
}

export function rememberValues(change: Partial<Values>): void {
  // Only names present in the change are written. Testing for undefined lets false through, so
  // that unticking is remembered, too.
  for (const name of ['editsCost', 'hasNotes', 'skipsSticker'] as const) {
    if (change[name] !== undefined) TICKS[name].write(change[name])
  }
  if (change.notes !== undefined) NOTES.write(change.notes)
}

const text = (reference: unknown) => String(reference ?? '').trim()

/**
 * A delivery is booked item by item, here and in the product form: supplier and bill stay from one to the next. An
 * empty one is given for goods that came without.
 */
export function startSource({ initialSupplierId, initialBillId }: Prefilled): Wanted {
  // An empty string is a given supplier, meaning none, and keeps the remembered one from stepping
  // in. Only null or undefined falls through to that. An empty bill becomes undefined, which later
  // picks the usual bill.
  if (initialSupplierId != null)
    return { supplier: text(initialSupplierId), bill: text(initialBillId) || undefined }
  const last = getLastSelections()
  return {
    supplier: text(last.supplier_id),
    bill: text(last.supplier_bill_numeric_id) || text(last.bill_id) || undefined,
  }
}

export function rememberSource({ supplier, bill }: Pick<Source, 'supplier' | 'bill'>): void {
  // Runs after the booking has gone through and before the dialog closes. An error that got out
  // would report saved stock as failed and leave the dialog open.
  try {
    // Spread first, so that selections kept under other names are not lost.
    saveLastSelections({
      ...getLastSelections(),
      supplier_id: entityRefId(supplier),
      supplier_name: supplier?.supplier_name ?? '',
      bill_id: entityRefId(bill),
      supplier_bill_numeric_id: entityRefId(bill),
      supplier_bill_id: bill?.bill_id ?? '',
    })
  } catch (error) {
    console.warn('The chosen supplier and bill could not be remembered:', error)
  }
}
