import { isDeepStrictEqual } from 'node:util'
import type { Fields } from './effects'

/** Who pays for a bill, and how. */
const PAYERS = ['customer_id', 'customer_local_id', 'customer_phone', 'employee_id', 'payment_method']

export const isPaidOtherwise = (before: Fields, after: Fields) =>
  PAYERS.some(name => !isDeepStrictEqual(before[name] ?? null, after[name] ?? null))
