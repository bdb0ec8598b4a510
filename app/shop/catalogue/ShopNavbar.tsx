/*
 * Heads the catalogue with the menu, the shop's name, the search field, the account and the cart.
 * While searching, a back arrow and the field take the whole bar. The text lives in the shared
 * catalogue filters, so typing changes the results at once, while focus is local to ShopNavbar.
 * Menu and sign-in open as layers, whereas the account opens as a page.
 */
import { type MouseEvent, useRef, useState } from 'react'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { arrowLeft, close, search as lens, menu } from '../../ui/controls/icons'
import { Emblem } from '../parts/Photo'
import { CartButton, WIDTH } from '../parts/SubPage'
import { clearFilters, filterCatalogue, useCatalogue } from '../state/catalogue'
import { openShopPage, showLayer } from '../state/navigation'
import { useShop } from '../state/shop'
import { useCustomer } from '../state/shopper'

/** Else the button would be gone, with the field's focus, before its press has ended. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

export function ShopNavbar() {
  const { shop, storeName } = useShop()
  const search = useCatalogue(state => state.filters.search)
  const field = useRef<HTMLInputElement>(null)
  const [hasFocus, setFocus] = useState(false)
  // Text alone keeps the search mode, so the field stays wide after Enter or a tap on a result has
  // taken the focus away.
  const isSearching = hasFocus || search !== ''

  // Both steps are needed: text left in the filter or focus left in the field would each keep the
  // search mode on.
  function endSearch() {
    filterCatalogue({ search: '' })
    field.current?.blur()
  }

  // Changing the page is not enough, as a filter still in force would show BrowseView instead of
  // the home.
  function goHome() {
    openShopPage('catalog')
    clearFilters()
  }

  // Shared by the back arrow and the cross in the field. The cross sets its size after the spread,
  // so "sm" overrides "lg" there.
  const leave = { size: 'lg', onMouseDown: keepFocus, onClick: endSearch } as const
  // The search element keeps its place among its siblings in both modes, so React keeps the same
  // input. Moving it into the branches would mount a new one and lose the focus just as searching
  // begins. Enter merely blurs the field, since the filter already follows each change. The extra
  // margin ends with the first character, when results replace the home.
  return (
    // On a phone the empty field takes the place of two rows: the home below must not move under the next tap.
    <header
      className={classes(
        'sticky top-0 z-10 border-b border-line bg-bg',
        hasFocus && !search && 'max-sm:mb-12',
      )}
    >
      <div className={classes(WIDTH, 'flex flex-wrap items-center gap-1 py-2 sm:flex-nowrap sm:gap-3')}>
        {isSearching ? (
          <IconButton name="Close search" icon={arrowLeft} iconSize={22} {...leave} />
        ) : (
          <div className="flex min-w-0 flex-1 items-center gap-1">
            <IconButton
              name="Menu"
              icon={menu}
              iconSize={22}
              size="lg"
              className="-ml-2 text-ink"
              onClick={() => showLayer('sidebar')}
            />
            <button type="button" className="flex min-h-11 min-w-0 items-center gap-2" onClick={goHome}>
              {shop.logo_url && <Emblem name={storeName} logo={shop.logo_url} className="w-8" />}
              <span className="truncate text-lg font-semibold">{storeName}</span>
            </button>
          </div>
        )}
        <search
          className={classes(
            'ui-input min-h-11 rounded-full bg-surface',
            isSearching ? 'flex-1' : 'max-sm:order-last sm:max-w-100 sm:flex-1',
          )}
        >
          <Icon of={lens} className="text-muted" />
          <input
            ref={field}
            aria-label="Search products"
            placeholder={`Search in ${shop.business_name}…`}
            enterKeyHint="search"
            maxLength={200}
            className="text-ellipsis"
            value={search}
            onChange={event => filterCatalogue({ search: event.target.value })}
            onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
            onFocus={() => setFocus(true)}
            onBlur={() => setFocus(false)}
          />
          {search && <IconButton name="Clear search" icon={close} {...leave} size="sm" />}
        </search>
        {!isSearching && (
          <div className="flex items-center justify-end sm:flex-1">
            <AccountButton />
            <CartButton />
          </div>
        )}
      </div>
    </header>
  )
}

/**
 * Offers sign-in to a visitor and the account page to a customer.
 */
function AccountButton() {
  const customer = useCustomer()
  const look = { variant: 'ghost', size: 'lg', className: 'px-2 text-ink' } as const
  if (!customer)
    return (
      <Button {...look} onClick={() => showLayer('signIn')}>
        Sign In
      </Button>
    )
  // Shows the first word of the name. Trimming comes first because a leading blank would make the
  // first piece of the split empty: " First Last" gives "First".
  return (
    <Button {...look} title="My Account" onClick={() => openShopPage('account')}>
      <Emblem name={customer.name} className="w-7 bg-accent text-sm text-on-accent" />
      <span className="max-w-20 truncate">{customer.name.trim().split(/\s+/)[0]}</span>
    </Button>
  )
}
