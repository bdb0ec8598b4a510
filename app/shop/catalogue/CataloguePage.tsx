/*
 * Frames the catalogue with the navbar, the footer and the cart bar, and chooses what stands
 * between them. The shared filters decide: with none set the home is shown, otherwise BrowseView.
 * Home in turn shows the shop's own design if it has one and ShopHomePage if not. Since the choice
 * follows from the filters, any part that changes them also switches the view.
 */
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { mail, phone, pin } from '../../ui/controls/icons'
import { WIDTH } from '../parts/SubPage'
import { StorefrontRenderer } from '../renderer/StorefrontRenderer'
import { browse, useCatalogue } from '../state/catalogue'
import { openProduct, openShopPage } from '../state/navigation'
import { useShop, useShopLoading } from '../state/shop'
import { addToCart, useCart } from '../state/shopper'
import { SLUG } from '../state/shopRequest'
import { BrowseView } from './BrowseView'
import { ShopHomePage } from './ShopHomePage'
import { ShopNavbar } from './ShopNavbar'

export function CataloguePage() {
  const { search, category, collection } = useCatalogue(state => state.filters)
  // A collection of type 'all' still counts as a filter, so showing all products is not the same
  // as being at home.
  const isHome = !search && category === null && !collection
  return (
    <>
      <ShopNavbar />
      {/* As high as the window, so that the footer does not move in sight while products come. */}
      <main className="min-h-dvh">{isHome ? <Home /> : <BrowseView />}</main>
      <ShopFooter />
      <CartBar />
    </>
  )
}

function Home() {
  const { shop, design } = useShop()
  const groups = useShopLoading(state => state.groups)
  const products = useCatalogue(state => state.products)
  // Without a design there is nothing for the renderer to draw. With one, its own header is turned
  // off because ShopNavbar already heads the page.
  if (!design) return <ShopHomePage />
  return (
    <StorefrontRenderer
      {...{ design, products, groups }}
      store={shop}
      slug={SLUG}
      showHeader={false}
      onView={openProduct}
      onAddToCart={addToCart}
      onBrowse={browse}
    />
  )
}

function ShopFooter() {
  const { shop } = useShop()
  // Missing parts of the address leave no stray comma: a city alone gives just the city, and
  // neither gives an empty text. The filter then drops contacts without text, and with them links
  // built from a missing phone or email. The address has no href, so its anchor is not a link.
  const contacts = [
    { icon: pin, text: [shop.address, shop.city].filter(Boolean).join(', ') },
    { icon: phone, text: shop.phone, href: `tel:${shop.phone}` },
    { icon: mail, text: shop.email, href: `mailto:${shop.email}` },
  ].filter(contact => contact.text)
  return (
    <footer className="border-t border-line bg-surface text-sm">
      <div className={classes(WIDTH, 'flex flex-col gap-x-8 gap-y-3 py-6 sm:flex-row sm:flex-wrap')}>
        <strong className="font-semibold sm:mr-auto">{shop.business_name}</strong>
        {contacts.map(({ icon, text, href }) => (
          <a key={icon} href={href} className="flex items-center gap-2 text-muted">
            <Icon of={icon} size={16} /> {text}
          </a>
        ))}
      </div>
    </footer>
  )
}

function CartBar() {
  const { money } = useShop()
  const { count, total } = useCart()
  // An empty cart shows no bar.
  if (count === 0) return null
  // The wrapper spans the full width but lets taps through to the products under it; the button
  // alone takes them back.
  return (
    <div className="pointer-events-none sticky bottom-0 z-10 p-3">
      <Button
        size="xl"
        className="pointer-events-auto mx-auto flex w-full max-w-120 shadow-lg"
        onClick={() => openShopPage('cart')}
      >
        <span className="min-w-7 rounded-full bg-on-accent px-2 text-md leading-7 text-accent">{count}</span>
        View Cart
        <span className="ml-auto tabular-nums">{money(total)}</span>
      </Button>
    </div>
  )
}
