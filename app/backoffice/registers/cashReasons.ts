const choices = (...reasons: string[]) => reasons.map(reason => ({ value: reason, label: reason }))

/** Why money usually goes into a drawer, or out of it. */
export const CASH_REASONS = {
  in: choices('Change refill', 'Cash deposit', 'Correction', 'Other'),
  out: choices('Cash pickup', 'Expense', 'Petty cash', 'Bank deposit', 'Correction', 'Other'),
}
