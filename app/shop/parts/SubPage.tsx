/*
 * Frames a page with a sticky bar above its main column, and supplies the cart button and count
 * badge that such a bar can show. The cart button reads the count from the shopper state itself,
 * so a page can put it into the bar's actions without passing anything down.
 */
import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { arrowLeft, cart } from '../../ui/controls/icons'
import { goBack, openShopPage } from '../state/navigation'
import { useCart } from '../state/shopper'

/**
 * Shared by the top bar and the main column, so that their left and right edges line up at every
 * screen width.
 */
export const WIDTH = 'mx-auto w-full max-w-300 px-3 sm:px-5'
export const PANEL = 'rounded-card border border-line bg-surface p-4'

function TopBar({ children }: { children: ReactNode }) {
  return (
    <header className="sticky top-0 z-10 border-b border-line bg-bg">
      <div className={classes(WIDTH, 'flex h-15 items-center gap-1 sm:gap-2')}>{children}</div>
    </header>
  )
}

interface SubPageProps {
  title?: ReactNode
  backLabel?: string
  onBack?: () => void
  /**
   * Drawn at the right end of the bar. The title's box before it stretches even when there is no
   * title, which keeps the actions at that end.
   */
  actions?: ReactNode
  children: ReactNode
}

/** Every page beside the catalogue. */
export function SubPage({ title, backLabel = 'Shop', onBack = goBack, actions, children }: SubPageProps) {
  return (
    <>
      <TopBar>
        <Button variant="ghost" size="lg" className="-ml-2 px-2" onClick={onBack}>
          <Icon of={arrowLeft} /> {backLabel}
        </Button>
        <div className="min-w-0 flex-1">
          {title && <h1 className="truncate pl-1 text-lg font-semibold">{title}</h1>}
        </div>
        {actions}
      </TopBar>
      <main className={classes(WIDTH, 'grid grid-cols-1 gap-6 pt-4 pb-10 sm:pt-6')}>{children}</main>
    </>
  )
}

export function CartButton() {
  const { count } = useCart()
  return (
    <span className="relative">
      <Button
        variant="ghost"
        size="lg"
        aria-label="Open cart"
        className="ui-btn--icon text-ink"
        onClick={() => openShopPage('cart')}
      >
        <Icon of={cart} size={24} />
      </Button>
      <Count of={count} className="pointer-events-none absolute top-0 -right-1" />
    </span>
  )
}

/**
 * An empty cart gets no badge at all rather than a 0. The cart button passes a class that lets
 * presses fall through to the button beneath.
 */
export function Count({ of, className }: { of: number; className?: string }) {
  if (of === 0) return null
  const look =
    'min-w-5 rounded-full bg-accent px-1 text-center text-xs leading-5 font-semibold text-on-accent'
  return <span className={classes(look, 'whitespace-nowrap', className)}>{of}</span>
}
