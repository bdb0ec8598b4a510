/**
 * Lists the shopfront's tabs with their labels, icons and help texts. `as const` keeps each id as
 * a literal, so `ShopfrontTab` is derived from the list and a new entry widens the type by itself.
 */
export const SHOPFRONT_TABS = [
  { id: 'dashboard', label: 'Overview', icon: 'dashboard', help: '' },
  { id: 'editor', label: 'Live editor', icon: 'shopfront', help: '' },
  { id: 'templates', label: 'Templates', icon: 'products', help: '' },
  {
    id: 'products',
    label: 'Products',
    icon: 'products',
    help: 'Choose which products customers can see, and add their photos.',
  },
  {
    id: 'orders',
    label: 'Orders',
    icon: 'bills',
    help: 'See what customers ordered and move each order forward.',
  },
  {
    id: 'settings',
    label: 'Settings',
    icon: 'settings',
    help: 'Store details, web address, delivery, payment and social connections.',
  },
] as const

export type ShopfrontTab = (typeof SHOPFRONT_TABS)[number]['id']

/**
 * A new tab counts as outside the studio until it is named here.
 */
export const isStudioTab = (tab: ShopfrontTab) =>
  tab === 'dashboard' || tab === 'editor' || tab === 'templates'
