import type { Till } from '../screen/tillStore'

/** Brings back the bill that was left, then writes every change of it. Returns the function that ends this. */
export const keepDraft: (till: Till) => () => void = () => {
  throw new Error('not built yet')
}
