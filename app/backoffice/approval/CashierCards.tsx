/*
 * Draws a list of people as buttons and leaves the choice itself to the caller, who hands in
 * `chosen` and replaces it when `onChoose` or `onPress` is called. Arrow keys go through
 * `onChoose` and clicks through `onPress`, so a caller can let a press do more than select. Only
 * the chosen card, or the first while nobody is chosen, can be reached with Tab. The portrait and
 * the admin mark also serve outside the list.
 */
import './pin.css'
import { useEffect, useRef, useState } from 'react'
import { Icon } from '../../ui/controls/Icon'
import { star, user } from '../../ui/controls/icons'
import { useDialogKeys } from '../../ui/layers/useDialogKeys'

interface Person {
  employee: { pk: string }
  name: string
  isAdmin: boolean
  /** The address of his photo. */
  photo: string | null
  /** His open drawer. */
  register?: object | null
}

interface CashierCardsProps<Choice> {
  title?: string
  cashiers: readonly Choice[]
  chosen?: Choice
  /** Marks those whose drawer is open. */
  showsRegisters: boolean
  isBusy: boolean
  onChoose: (cashier: Choice) => void
  onPress: (cashier: Choice) => void
}

const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

/** One card for each cashier. The arrow keys choose, a press or Enter does more where there is more to do. */
export function CashierCards<Choice extends Person>(props: CashierCardsProps<Choice>) {
  const { title = 'Select Cashier', cashiers, chosen, showsRegisters, isBusy, ...on } = props
  const list = useRef<HTMLDivElement>(null)
  useDialogKeys(list, key => {
    const step = STEPS[key]
    if (!step) return false
    // Found by identity, so `chosen` has to be one of the objects in `cashiers` and not a copy.
    // Adding the length before the remainder lets the choice wrap round: with three cards, ArrowUp
    // on the first gives (0 - 1 + 3) % 3 = 2, the last one. An empty list gives no `next`, and
    // nothing is called.
    const at = chosen ? cashiers.indexOf(chosen) : -1
    const next = cashiers[(at + step + cashiers.length) % cashiers.length]
    if (next && !isBusy) on.onChoose(next)
    return true
  })
  // Enter is for the chosen one. Read anew, he is the same, and whoever has gone on to a button stays there.
  useEffect(() => {
    // A disabled button cannot take the focus, and all cards are disabled while busy. That is why
    // the effect also runs when `isBusy` changes: the focus returns once the check is over.
    list.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
  }, [chosen?.employee.pk, isBusy])
  return (
    <section className="grid gap-2" aria-label={title}>
      <h3 className="text-muted text-sm">
        {title}
        {showsRegisters && cashiers.some(({ register }) => register) && ' — Glowing = register open'}
      </h3>
      <div ref={list} className="cashier-cards">
        {cashiers.map(cashier => {
          const isOpen = showsRegisters && Boolean(cashier.register)
          return (
            <button
              key={cashier.employee.pk}
              type="button"
              className="cashier-card"
              aria-pressed={cashier === chosen}
              tabIndex={cashier === (chosen ?? cashiers[0]) ? 0 : -1}
              data-open={isOpen}
              disabled={isBusy}
              onClick={() => on.onPress(cashier)}
            >
              <Portrait photo={cashier.photo} />
              <span className="grid min-w-0 flex-1 gap-0.5">
                <span className="line-clamp-2 break-words leading-tight">{cashier.name}</span>
                {cashier.isAdmin && <AdminMark />}
              </span>
              {isOpen && <span className="cashier-card__open" title="Register open" />}
            </button>
          )
        })}
      </div>
    </section>
  )
}

export function Portrait({ photo }: { photo: string | null }) {
  // Set when the picture fails to load; the icon then takes its place.
  const [isBroken, setBroken] = useState(false)
  return (
    <span className="cashier-portrait">
      {photo && !isBroken ? (
        <img src={photo} alt="" onError={() => setBroken(true)} />
      ) : (
        <Icon of={user} size={20} />
      )}
    </span>
  )
}

export function AdminMark({ title = 'Cashier Admin' }: { title?: string }) {
  return (
    <span className="flex items-center gap-1 text-accent-ink text-xs" title={title}>
      <Icon of={star} size={14} />
      Admin
    </span>
  )
}
