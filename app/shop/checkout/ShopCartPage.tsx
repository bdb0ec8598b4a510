/*
 * Shows the cart and leads on to the checkout, or back to shopping when nothing is in it. Lines
 * and sums are read from useCart, and the page keeps no copy of its own: Line changes a quantity
 * through setCartQuantity in the shared shopper state. Both ways to order go through openCheckout
 * and differ only in the isChatOrder flag.
 */
import type { ShopCartLine } from '../../../common/shop/cart'
import { lineAmount } from '../../../common/shop/orders'
import { counted } from '../../../common/text/counted'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { IconButton } from '../../ui/controls/IconButton'
import { cart, close } from '../../ui/controls/icons'
import { CHAT_GREEN, MessagingAppIcon } from '../parts/chat'
import { Notice } from '../parts/Notice'
import { Photo } from '../parts/Photo'
import { Stepper } from '../parts/Stepper'
import { PANEL, SubPage } from '../parts/SubPage'
import { Sum } from '../parts/Sum'
import { goBack, openCheckout } from '../state/navigation'
import { useShop } from '../state/shop'
import { setCartQuantity, useCart } from '../state/shopper'

export function ShopCartPage() {
  const { money, waNumber } = useShop()
  const { lines, count, total } = useCart()
  // The hooks stand above this early return because React needs them called in the same order on
  // every render, whether the cart is empty or not.
  if (count === 0)
    return (
      <SubPage title="Your Cart">
        <Notice icon={cart} title="Your cart is empty">
          <Button size="lg" onClick={goBack}>
            Start Shopping
          </Button>
        </Notice>
      </SubPage>
    )
  // Both sums show the same total, as delivery and packing are added only in the checkout, where a
  // delivery option is chosen. The plain checkout button calls openCheckout through an arrow, or
  // the click event would arrive as its options. The chat button needs a waNumber, without which
  // there is nobody to send the order to.
  return (
    <SubPage title={`Your Cart (${count})`}>
      <div className="grid grid-cols-1 items-start gap-4 wide:grid-cols-[1fr_380px] wide:gap-6">
        <ul className={classes(PANEL, 'divide-y divide-line py-0')}>
          {lines.map(line => (
            <Line key={line.id} line={line} />
          ))}
        </ul>
        <section className={classes(PANEL, 'grid gap-3')}>
          <h2 className="text-lg font-semibold">Order Summary</h2>
          <Sum label={counted(count, 'item')}>{money(total)}</Sum>
          <Sum label="Total" isTotal>
            {money(total)}
          </Sum>
          <Button size="xl" onClick={() => openCheckout()}>
            Proceed to Checkout
          </Button>
          {waNumber && (
            <>
              <p className="text-center text-sm text-muted">or</p>
              <Button size="xl" className={CHAT_GREEN} onClick={() => openCheckout({ isChatOrder: true })}>
                <MessagingAppIcon /> Order via WhatsApp
              </Button>
            </>
          )}
        </section>
      </div>
    </SubPage>
  )
}

/**
 * One cart line. Both controls give setCartQuantity the new quantity, not a difference: the
 * stepper passes the quantity it reports, and Remove passes 0. The price under the name is for one
 * piece, the bold amount for the whole line.
 */
function Line({ line }: { line: ShopCartLine }) {
  const { money } = useShop()
  return (
    <li className="flex items-start gap-3 py-4">
      <Photo address={line.image} className="w-20 rounded-control bg-raised" />
      <div className="grid min-w-0 flex-1 gap-2">
        <div className="flex items-start justify-between gap-2">
          <div>
            <h2 className="font-medium">{line.name}</h2>
            {line.variant && <p className="text-sm text-muted">{line.variant}</p>}
            <p className="text-sm text-muted">{money(line.price)}</p>
          </div>
          <IconButton
            name="Remove"
            icon={close}
            className="-mt-2 -mr-2"
            onClick={() => setCartQuantity(line.id, 0)}
          />
        </div>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <Stepper of={line.name} qty={line.qty} onChange={qty => setCartQuantity(line.id, qty)} />
          <strong className="font-semibold tabular-nums">{money(lineAmount(line))}</strong>
        </div>
      </div>
    </li>
  )
}
