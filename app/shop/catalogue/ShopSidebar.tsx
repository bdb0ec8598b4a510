/*
 * Draws the shop's side sheet: emblem, name and city in the title and, below, either the
 * customer's menu or an invitation to sign in. The value from useCustomer decides both body and
 * footer, so a visitor without a customer gets neither menu nor Sign Out. The entries come from a
 * constant list and lead on through openShopPage, while showLayer opens the sign-in layer or
 * closes this sheet.
 */
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { box, heart, user } from '../../ui/controls/icons'
import { Sheet } from '../../ui/layers/Sheet'
import { Notice } from '../parts/Notice'
import { Emblem } from '../parts/Photo'
import { Count } from '../parts/SubPage'
import { openShopPage, showLayer } from '../state/navigation'
import { useShop } from '../state/shop'
import { signOut, useCustomer, useFavourites } from '../state/shopper'

/**
 * Two entries lead to 'account', so the label, not the page, has to serve as the React key below.
 * The const assertion keeps the pages as literal types, so the compiler can check the comparison
 * with 'favourites'.
 */
const ENTRIES = [
  { icon: box, label: 'My Orders', page: 'account' },
  { icon: heart, label: 'My Favourites', page: 'favourites' },
  { icon: user, label: 'Profile & Address', page: 'account' },
] as const

export function ShopSidebar() {
  const { shop } = useShop()
  const customer = useCustomer()
  const favourites = useFavourites()
  const title = (
    <span className="flex items-center gap-3">
      <Emblem name={shop.business_name} logo={shop.logo_url} className="w-10 bg-accent text-on-accent" />
      <span className="grid">
        {shop.business_name}
        {shop.city && <span className="text-sm font-normal text-muted">{shop.city}</span>}
      </span>
    </span>
  )
  // Without a customer this is the falsy customer value itself, and the sheet gets no button.
  const footer = customer && (
    <Button variant="quiet" size="lg" block onClick={signOut}>
      Sign Out
    </Button>
  )
  // The arrow around showLayer keeps whatever the sheet hands to onClose from being taken for the
  // name of a layer.
  return (
    <Sheet title={title} footer={footer} onClose={() => showLayer()}>
      {customer ? (
        <nav className="grid gap-1 text-md">
          <p className="mb-3 flex items-center gap-3 rounded-card bg-accent-light p-3 [overflow-wrap:anywhere]">
            <Emblem name={customer.name} className="w-10 bg-accent text-on-accent" />
            <span className="grid">
              <strong className="font-semibold">{customer.name}</strong>
              <span className="text-sm">{customer.phone}</span>
            </span>
          </p>
          <h3 className="text-sm text-muted">My Account</h3>
          {ENTRIES.map(({ icon, label, page }) => (
            <Button
              key={label}
              variant="ghost"
              size="lg"
              className="justify-start px-2 text-ink"
              onClick={() => openShopPage(page)}
            >
              <Icon of={icon} size={20} /> {label}
              {page === 'favourites' && <Count of={favourites.length} className="ml-auto" />}
            </Button>
          ))}
        </nav>
      ) : (
        <Notice icon={user} title="Sign in to your account" text="Save favourites, track orders & more">
          <Button size="lg" onClick={() => showLayer('signIn')}>
            Sign In / Register
          </Button>
        </Notice>
      )}
    </Sheet>
  )
}
