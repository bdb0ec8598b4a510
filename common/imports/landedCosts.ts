/*
 * Works out what one unit of a load list row costs, from the cells of its source rows and the
 * rates somebody set. The settings of the file and the row are first merged into one set; the
 * computation then takes a row that already carries its column mapping and returns the costs
 * together with the figures behind them. The choice between the original cost and the converted
 * price comes last, since it needs that result. A figure that cannot be worked out is null, not
 * zero.
 */
import { cellOf, columnOf, packingRows, sumColumn } from './columnMapping'
import { type LoadListRow, plainNumber } from './loadList'
import type { MappingField } from './mappingFields'
import type { ImportProgressEntry } from './receipts'

/** Rupees per cubic metre. */
const DEFAULT_CLEARANCE_RATE = 90000

/** As they were typed. */
export interface CalculatorSettings {
  originalRate: string
  clearanceRate: string
  /**
   * Left out, the sheet's own charge is used where it has one. Once set, even to 'cbm', the charge
   * is estimated from the measure and the rate instead.
   */
  clearanceBasis?: 'cbm' | 'kg'
  clearanceKgRate?: string
}

export interface RowRateSettings {
  exchangeRate: string
  calculator: CalculatorSettings
}

/** What a file or a single row has set for itself. */
export interface RatePatch {
  /**
   * Only a missing value falls through to the file's. An empty text on the row counts as set and
   * leaves the row without a rate.
   */
  exchangeRate?: string
  calculator?: Partial<CalculatorSettings>
}

export type LandedCostBreakdown = ReturnType<typeof computeLandedCosts>

const isPositive = (value: unknown) => (plainNumber(value) ?? 0) > 0
/**
 * Unlike `isPositive`, this lets zero through: clearance may be free, but a currency rate of zero
 * would wipe out the price.
 */
const isRate = (value: unknown) => (plainNumber(value) ?? -1) >= 0

/**
 * Values that cannot be used give way to defaults, except for the basis and the weight rate, which
 * are left out because their absence has a meaning of its own.
 */
export function normalizeCalculatorSettings(given?: Partial<CalculatorSettings> | null): CalculatorSettings {
  const { originalRate, clearanceRate, clearanceBasis, clearanceKgRate } = given ?? {}
  return {
    originalRate: isPositive(originalRate) ? String(originalRate) : '52',
    clearanceRate: String(isRate(clearanceRate) ? clearanceRate : DEFAULT_CLEARANCE_RATE),
    ...((clearanceBasis === 'kg' || clearanceBasis === 'cbm') && { clearanceBasis }),
    ...(isRate(clearanceKgRate) && { clearanceKgRate: String(clearanceKgRate) }),
  }
}

export function resolveRowRateSettings(file?: RatePatch | null, row?: RatePatch | null): RowRateSettings {
  // The row's calculator values are laid over the file's field by field, without being normalized
  // here.
  return {
    exchangeRate: row?.exchangeRate ?? file?.exchangeRate ?? '',
    calculator: { ...normalizeCalculatorSettings(file?.calculator), ...row?.calculator },
  }
}

export function shouldUseOriginalCost(
  entry: ImportProgressEntry | null | undefined,
  exchangeRate: unknown,
  { originalUnitCost }: { originalUnitCost: number | null },
): boolean {
  // A stored choice wins either way, so `false` has to be told apart from no choice.
  if (typeof entry?.useOriginalCost === 'boolean') return entry.useOriginalCost
  return !isPositive(exchangeRate) && originalUnitCost !== null
}

/** Of a mapped row. Nothing is rounded. */
export function computeLandedCosts(
  row: LoadListRow,
  exchangeRate: unknown,
  calculator: Partial<CalculatorSettings>,
) {
  const sources = packingRows(row)
  const column = (field: MappingField) => columnOf(field, row.columnMapping)
  const sum = (field: MappingField) => sumColumn(sources, column(field))
  // Cells without a plain number are dropped, so an empty list means that the column gives nothing
  // to use.
  const numbers = (field: MappingField) =>
    sources.flatMap(source => plainNumber(cellOf(source, column(field))?.value) ?? [])

  const isByWeight = calculator.clearanceBasis === 'kg'
  const clearanceBasis: 'kg' | 'cbm' = isByWeight ? 'kg' : 'cbm'
  const clearanceUnit = isByWeight ? 'P/KG' : 'P/CBM'
  const clearanceMeasure = sum(isByWeight ? 'totalGrossWeight' : 'totalCbm')
  const fallbackRate = isByWeight
    ? plainNumber(calculator.clearanceKgRate)
    : (plainNumber(calculator.clearanceRate) ?? DEFAULT_CLEARANCE_RATE)
  // A kettle with a charge of 1000 keeps it while no basis is set. With 'kg' chosen, 50 kg at 100
  // make 5000 instead.
  const estimatedClearance =
    calculator.clearanceBasis === clearanceBasis || numbers('clearanceTotal').length === 0
  // Without a measure or a rate there is no estimate; zero for either is a valid one.
  const estimate =
    isRate(clearanceMeasure) && isRate(fallbackRate) ? Number(clearanceMeasure) * Number(fallbackRate) : null
  const clearanceTotal = estimatedClearance ? estimate : sum('clearanceTotal')

  // Units that arrived beyond the list were cleared with it: they do not make each one cheaper.
  const totalQuantity = row.originalSheetQuantity ?? row.quantity
  // A quantity of zero gives null here instead of an infinite cost.
  const clearancePerUnit =
    clearanceTotal !== null && totalQuantity > 0 ? clearanceTotal / totalQuantity : null
  const price = row.costs.foreign
  // A price of zero stays zero, while a missing price or an unusable rate gives null.
  const priceAt = (rate: unknown) => (price !== null && isPositive(rate) ? price * Number(rate) : null)
  const originalPrice = priceAt(calculator.originalRate)

  // These texts are only for showing; the sheet's rate never enters the computation. Each rate is
  // paired with the basis from its own source row.
  const sheetRates = sources.flatMap(source => {
    const rate = plainNumber(cellOf(source, column('clearanceRate'))?.value)
    const basis = cellOf(source, column('clearanceBasis'))?.value.trim() ?? ''
    return rate === null
      ? []
      : `${rate.toLocaleString(undefined, { maximumFractionDigits: 6 })} ${basis}`.trim()
  })
  // The sheet's rates are shown only beside the sheet's own charge; an estimate shows the rate it
  // was made with.
  const clearanceUsesDefault = estimatedClearance || sheetRates.length === 0

  return {
    totalCbm: sum('totalCbm'),
    totalGrossWeight: sum('totalGrossWeight'),
    clearanceBasis,
    clearanceUnit,
    cartons: sum('cartons'),
    perCarton: [...new Set(numbers('perCarton'))],
    price,
    convertedPrice: priceAt(exchangeRate),
    clearanceColumn: column('clearanceTotal'),
    clearanceTotal,
    originalUnitCost:
      clearancePerUnit !== null && originalPrice !== null ? clearancePerUnit + originalPrice : null,
    clearancePerUnit,
    clearanceRates: clearanceUsesDefault
      ? [`${fallbackRate?.toLocaleString('en-US') ?? '—'} ${clearanceUnit}`]
      : [...new Set(sheetRates)],
    clearanceUsesDefault,
    fallbackRate,
    estimatedClearance,
  }
}
