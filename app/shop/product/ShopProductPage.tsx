/*
 * Shows a single product with its gallery, details, ordering controls and suggestions. Stock
 * decides the middle part: a product in stock gets a quantity with cart and chat orders, a
 * sold-out one only a notice and an inquiry link. The quantity lives in the ordering part and
 * reaches the cart or the checkout only on a press. Suggestions come from the catalogue already
 * held in state and are revealed step by step.
 */
import { useEffect, useState } from 'react'
import { toCartLine } from '../../../common/shop/cart'
import type { ShopProduct } from '../../../common/shop/catalogue'
import { buildProductInquiryMessage } from '../../../common/shop/messages'
import { lineAmount } from '../../../common/shop/orders'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { Icon } from '../../ui/controls/Icon'
import { cart, check } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { CHAT_GREEN, ChatLink, MessagingAppIcon } from '../parts/chat'
import { MoreMarker } from '../parts/MoreMarker'
import { Stepper } from '../parts/Stepper'
import { CartButton, SubPage } from '../parts/SubPage'
import { useCatalogue } from '../state/catalogue'
import { openCheckout } from '../state/navigation'
import { useShop } from '../state/shop'
import { addToCart } from '../state/shopper'
import { Gallery } from './Gallery'
import { FavouriteButton, isReduced, Price } from './marks'
import { ProductGrid } from './ProductGrid'

/**
 * How long, in milliseconds, the cart button confirms a press before its usual label returns.
 */
const ADDED_FOR_MS = 1200
/**
 * Both the number of suggestions shown at first and the number added by each further step.
 */
const SUGGESTIONS_AT_ONCE = 12

export function ShopProductPage({ product }: { product: ShopProduct }) {
  const { brand, category_name, variant, item_code, description, price, display_price } = product
  const actions = (
    <>
      <FavouriteButton id={product.id} className="size-11" />
      <CartButton />
    </>
  )
  // The percentage is the part taken off the display price: 750 instead of 1000 gives (1 - 0.75) *
  // 100, shown as -25%. It is worked out only behind isReduced, which rules out a missing display
  // price and, for prices of zero or more, a division by zero.
  return (
    <SubPage backLabel="Back" actions={actions}>
      <div className="grid grid-cols-1 gap-5 sm:grid-cols-2 wide:grid-cols-[minmax(0,520px)_minmax(0,480px)] wide:gap-12">
        <Gallery product={product} />
        <div className="grid grid-cols-1 content-start gap-3">
          <p className="flex flex-wrap gap-2 overflow-hidden empty:hidden">
            {brand && <Chip>{brand}</Chip>}
            {category_name && <Chip>{category_name}</Chip>}
          </p>
          <h1 className="text-2xl leading-tight font-semibold">{product.name}</h1>
          {variant && <p className="text-muted">{variant}</p>}
          {item_code && (
            <p className="text-sm text-muted">
              Code: <b className="font-semibold">{item_code}</b>
            </p>
          )}
          <p className="flex flex-wrap items-center gap-x-3">
            <Price product={product} className="text-2xl" />
            {isReduced(product) && (
              <State tone="good">-{Math.round((1 - price / Number(display_price)) * 100)}%</State>
            )}
          </p>
          {product.in_stock ? <Ordering product={product} /> : <SoldOut product={product} />}
          {description && (
            <section className="mt-3 grid gap-1.5 border-t border-line pt-4">
              <h2 className="font-semibold">Description</h2>
              <p className="leading-relaxed whitespace-pre-line text-muted">{description}</p>
            </section>
          )}
        </div>
      </div>
      <Suggestions product={product} />
    </SubPage>
  )
}

/**
 * The stepper reports 0 when lowered from 1, and the handler turns that back into 1, so the
 * quantity never falls below one.
 */
function Ordering({ product }: { product: ShopProduct }) {
  const { money, waNumber } = useShop()
  const [qty, setQty] = useState(1)
  // A count rather than a flag: each press changes it, which reruns the effect below and starts
  // the confirmation time afresh.
  const [presses, setPresses] = useState(0)
  // The amount for the whole quantity, shown beside the stepper and again on the cart button.
  const amount = money(lineAmount({ ...product, qty }))

  // Another press within the time first clears the old timer through the cleanup, so the
  // confirmation lasts 1200 ms from the last press. Leaving the page clears it too. The reset to 0
  // reruns the effect, which then stops at the first check.
  useEffect(() => {
    if (presses === 0) return
    const timer = setTimeout(() => setPresses(0), ADDED_FOR_MS)
    return () => clearTimeout(timer)
  }, [presses])

  function add() {
    addToCart(product, qty)
    setPresses(presses + 1)
  }

  // Handed straight to the checkout as a chat order, without a call to addToCart. The brand is set
  // on top of what toCartLine returns.
  const directLine = { ...toCartLine(product, qty), brand: product.brand }
  return (
    <>
      <p className="flex flex-wrap items-center gap-3">
        Quantity
        <Stepper of={product.name} qty={qty} onChange={next => setQty(Math.max(1, next))} />
        <strong className="ml-auto font-semibold text-accent-ink tabular-nums">{amount}</strong>
      </p>
      <Button size="xl" onClick={add}>
        <Icon of={presses > 0 ? check : cart} size={20} />
        {presses > 0 ? 'Added to Cart!' : `Add to Cart — ${amount}`}
      </Button>
      {waNumber && (
        <Button
          size="xl"
          className={CHAT_GREEN}
          onClick={() => openCheckout({ isChatOrder: true, directLine })}
        >
          <MessagingAppIcon /> Order via WhatsApp
        </Button>
      )}
    </>
  )
}

/**
 * Where chatLink gives null, ChatLink draws nothing and only the notice remains.
 */
function SoldOut({ product }: { product: ShopProduct }) {
  const { shop, storeName, chatLink } = useShop()
  const inquiry = buildProductInquiryMessage({ ...product, currency: shop.currency }, storeName)
  return (
    <>
      <p className="rounded-control bg-raised p-3 text-center">This item is currently out of stock</p>
      <ChatLink href={chatLink(inquiry)} className={`ui-btn--xl ${CHAT_GREEN}`}>
        Inquire via WhatsApp
      </ChatLink>
    </>
  )
}

function Suggestions({ product }: { product: ShopProduct }) {
  // The selector returns the stored list itself, and the filter runs outside it, so the selector
  // doesn't build a new array on each call. The product on show is left out of its own
  // suggestions.
  const others = useCatalogue(state => state.products).filter(({ id }) => id !== product.id)
  const [shown, setShown] = useState(SUGGESTIONS_AT_ONCE)
  const isAlike = (other: ShopProduct) => other.category_id === product.category_id
  const alike = others.filter(isAlike)
  // Eight or more products of the same category are shown alone and without a cap. With fewer,
  // they come first and the rest of the catalogue fills up to 40: 3 alike and 50 others give 3 +
  // 37.
  const all = alike.length >= 8 ? alike : [...alike, ...others.filter(one => !isAlike(one))].slice(0, 40)
  // Must stay below the hooks above, which React needs to run in the same order on every render.
  if (all.length === 0) return null
  const hasMore = shown < all.length
  // Called both by the marker when it comes near and by the button, so it checks for itself that
  // something is left. With 40 suggestions the count goes 12, 24, 36, 48, and slice copes with the
  // overshoot.
  const showMore = () => hasMore && setShown(shown + SUGGESTIONS_AT_ONCE)
  return (
    <section className="mt-4 grid gap-4">
      <h2 className="text-xl font-semibold">
        You might also like{' '}
        {product.category_name && (
          <span className="text-md font-normal text-muted">in {product.category_name}</span>
        )}
      </h2>
      <ProductGrid products={all.slice(0, shown)} />
      <MoreMarker shown={shown} onNear={showMore} when={{ threshold: 0.1 }}>
        {hasMore ? (
          <Button variant="quiet" size="lg" onClick={showMore}>
            Load more suggestions
          </Button>
        ) : (
          all.length > SUGGESTIONS_AT_ONCE && '✓ All suggestions shown'
        )}
      </MoreMarker>
    </section>
  )
}
