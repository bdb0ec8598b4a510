// Pay is rounded in plain floating point with halves going up, unlike a bill: every slip that was handed out was
// worked out so, and a recalculation must give the same cent.

export const roundTo = (value: number, decimals: number) =>
  Math.round(value * 10 ** decimals) / 10 ** decimals

export const roundToCents = (rupees: unknown) => roundTo(Number(rupees) || 0, 2)

/** What is no number counts 0. */
export const sumToCents = <Row>(rows: readonly Row[], amountOf: (row: Row) => unknown) =>
  roundToCents(rows.reduce((sum, row) => sum + (Number(amountOf(row)) || 0), 0))
