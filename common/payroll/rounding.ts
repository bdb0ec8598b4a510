// Pay is rounded in plain floating point with halves going up, unlike a bill: every slip that was handed out was
// worked out so, and a recalculation must give the same cent.

export const roundTo = (value: number, decimals: number) =>
  Math.round(value * 10 ** decimals) / 10 ** decimals

export const roundToCents = (rupees: unknown) => roundTo(Number(rupees) || 0, 2)
