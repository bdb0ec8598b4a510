/*
 * Switches the till in and out of a mode in which picked goods open a stock window, and explains
 * that mode in the empty cart. Both components read the till store through the selectors of
 * addStock.ts and write it through setAddingStock. They keep no state of their own, so a press on
 * either one redraws both.
 */
import { useStore } from 'zustand'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { box, close } from '../../ui/controls/icons'
import type { Till } from '../screen/tillStore'
import { isAddingStock, mayAddStock, setAddingStock } from './addStock'

/**
 * Off first, then on: the key picks by index, so hints passed in from outside need the same order.
 */
const HINTS = ['Enable Add stock mode', 'Add stock mode is ON'] as const

/** Stands among the actions of the bill, and in the panel of the empty cart. */
export function AddStockKey({
  till,
  hints = HINTS,
}: {
  till: Till
  hints?: readonly [off: string, on: string]
}) {
  const isOffered = useStore(till, mayAddStock)
  const isOn = useStore(till, isAddingStock)
  // Comes after both hooks, since React needs the same hooks in the same order on every render.
  if (!isOffered) return null
  return (
    <button
      type="button"
      aria-pressed={isOn}
      title={hints[isOn ? 1 : 0]}
      onClick={() => setAddingStock(till, !isOn)}
    >
      <Icon of={box} size={16} />
      Add stock
    </button>
  )
}

/** In the empty cart, while scans sell nothing. */
export function AddStockGuide({ till }: { till: Till }) {
  // The selector checks the right too, so the guide goes when the right does, even while the flag
  // stays set.
  if (!useStore(till, isAddingStock)) return null
  return (
    <section
      aria-label="How to add stock"
      className="grid gap-2 rounded-card border border-accent px-4 py-3 text-left text-muted [&_b]:font-semibold [&_b]:text-ink"
    >
      <div className="till-acts items-center p-0!">
        <b className="mr-auto text-lg">Add stock is on</b>
        <IconButton name="Turn off add stock" icon={close} onClick={() => setAddingStock(till, false)} />
      </div>
      <ul className="grid list-disc gap-1.5 pl-5">
        <li>
          <b>Scan</b> a product barcode (scanner or camera), or
        </li>
        <li>
          <b>Search</b> in the bar above, then <b>click</b> the item in the list
        </li>
        <li>
          In the stock window: type <b>quantity</b> on the keypad, press <b>Enter</b> to save (or tap Add
          stock on the form)
        </li>
      </ul>
      <p className="text-sm">
        Tap <b>Add stock</b> or <b>✕</b> above to turn this mode off.
      </p>
    </section>
  )
}
