import type { CSSProperties } from 'react'
import { useStore } from 'zustand'
import type { Till } from '../screen/tillStore'
import { paymentKeyHeight } from './keyHeight'

/** Of more than these nobody could read the names. */
const MOST_IN_A_ROW = 4
/** Where a shop takes so many kinds of money, at least a finger finds its key. */
const MOST_IN_TWO_ROWS = 20

/** By these variables the payment keys are laid out, and whatever takes their place. */
export function useKeyGrid(till: Till): CSSProperties {
  const height = paymentKeyHeight.use()
  const count = useStore(till, ({ paymentMethods }) => paymentMethods.length)
  const rows = count > MOST_IN_A_ROW ? Math.max(2, Math.ceil((2 * count) / MOST_IN_TWO_ROWS)) : 1
  const variables = {
    '--pay-height': height / 100,
    '--pay-rows': rows,
    '--pay-columns': Math.ceil(count / rows) || 1,
  }
  return variables as CSSProperties // React's type of a style knows no variables.
}
