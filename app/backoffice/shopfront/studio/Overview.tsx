/*
 * Draws the studio's opening page: a welcome with the state of the store, a row of figures, ways
 * into the other tabs and a few templates. Overview and Welcome change nothing themselves. Design,
 * settings and navigation come from useStudio, the order counts from the summary prop, and the
 * buttons here end in onNavigate with the name of a tab. Figures and destinations are plain lists,
 * each drawn by one loop, so a new tile is a new entry.
 */
import { SHOP_TEMPLATES } from '../../../../common/shop/design/templates'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { APP_SLOT } from '../../../foundation/slot'
import { Button } from '../../../ui/controls/Button'
import { Dot } from '../../../ui/controls/State'
import { PageIcon } from '../../../ui/page/icons/PageIcon'
import { ShopLink, testShopUrl } from '../ShopLink'
import { TemplateCards } from './Templates'
import { useStudio } from './useStudio'

/**
 * Just the order counts that the tiles show; pending becomes 'Orders to confirm'.
 */
export interface OrderSummary {
  orders: { pending: number }
  total_orders: number
}

/**
 * The const assertion keeps each tab and icon as its literal word instead of widening it to
 * string, so a misspelt one can be caught by the types of onNavigate and PageIcon. A tab may
 * appear only once, since it is the React key as well.
 */
const DESTINATIONS = [
  {
    tab: 'editor',
    icon: 'shopfront',
    title: 'Design your storefront',
    line: 'Edit the page live. Add photos, video and product collections.',
    action: 'Open editor',
  },
  {
    tab: 'products',
    icon: 'products',
    title: 'Curate your products',
    line: 'Choose what is visible and give every product its best photo.',
    action: 'Manage products',
  },
  {
    tab: 'orders',
    icon: 'bills',
    title: 'Keep orders moving',
    line: 'Review customer orders, confirm them and track completion.',
    action: 'View orders',
  },
  {
    tab: 'settings',
    icon: 'settings',
    title: 'Make it your business',
    line: 'Store details, web address, delivery, payments and social accounts.',
    action: 'Store settings',
  },
] as const

/**
 * Shared by the welcome and the heading above the templates, so both small lines look alike.
 */
const EYEBROW = 'text-xs font-semibold tracking-widest text-muted'

export function Overview({ summary }: { summary: OrderSummary | undefined }) {
  const { state, settings, onNavigate } = useStudio()
  // Without a summary the two order figures are undefined and drawn as '—'. A real 0 is still
  // drawn as '0', because the fallback applies only to null and undefined.
  const figures = [
    { value: settings.published_products, label: 'Products on your store', tab: 'products' },
    { value: summary?.orders.pending, label: 'Orders to confirm', tab: 'orders' },
    { value: summary?.total_orders, label: 'Total orders', tab: 'orders' },
    { value: state.design.sections.length, label: 'Page sections', tab: 'editor' },
  ] as const
  // The figures are keyed by label, since two of them lead to the same 'orders' tab. Numbers are
  // grouped in the manner of the browser's locale, so 1234 may read '1,234'. The templates are the
  // first three of SHOP_TEMPLATES, so the order of that list decides which are seen here.
  return (
    <>
      <Welcome />
      <div className="grid grid-cols-2 gap-space wide:grid-cols-4">
        {figures.map(({ value, label, tab }) => (
          <button key={label} type="button" className="studio-tile" onClick={() => onNavigate(tab)}>
            <span className="flex items-start justify-between">
              <b className="text-2xl font-semibold tabular-nums">{value?.toLocaleString() ?? '—'}</b>
              <span aria-hidden className="text-muted">
                ↗
              </span>
            </span>
            <span className="text-sm text-muted">{label}</span>
          </button>
        ))}
      </div>
      <div className="grid grid-cols-1 gap-space sm:grid-cols-2 wide:grid-cols-4">
        {DESTINATIONS.map(({ tab, icon, title, line, action }) => (
          <button key={tab} type="button" className="studio-tile" onClick={() => onNavigate(tab)}>
            <PageIcon name={icon} size={28} />
            <b className="mt-2 font-semibold">{title}</b>
            <span className="text-sm text-muted">{line}</span>
            <span className="mt-auto pt-2 text-sm text-accent-ink">{action} ↗</span>
          </button>
        ))}
      </div>
      <div className="mt-3 flex flex-wrap items-end justify-between gap-3">
        <div>
          <p className={EYEBROW}>A STARTING POINT, MADE YOURS</p>
          <h2 className="text-xl font-semibold">Find your store’s style</h2>
        </div>
        <Button variant="quiet" onClick={() => onNavigate('templates')}>
          All templates →
        </Button>
      </div>
      <TemplateCards templates={SHOP_TEMPLATES.slice(0, 3)} />
    </>
  )
}

function Welcome() {
  const { state, settings, onNavigate } = useStudio()
  // The store counts as open only with both the switch on and an address. Switched on without a
  // slug, the line asks for an address; switched off, it says closed, whatever the slug. Either
  // way the line is then a button to the settings tab.
  const { shopfront_enabled: isOpen, shopfront_slug: slug } = settings
  // Undefined when there is no record. Without a date the line suggests starting from a template
  // instead.
  const publishedAt = state.record?.published_at
  // The heading falls back from the shop's name to the business name and then to 'Your store', and
  // an empty name is passed over like a missing one. The store link needs only a slug, so it is
  // there for a closed store too. The 'test' slot changes the words of the link here.
  return (
    <section className="ui-card flex items-center justify-between gap-8 sm:p-6">
      <div className="grid min-w-0 gap-2">
        <p className={EYEBROW}>YOUR STOREFRONT STUDIO</p>
        <h2 className="text-2xl leading-tight font-semibold [overflow-wrap:anywhere]">
          {settings.shop_name || settings.business_name || 'Your store'}, your way.
        </h2>
        <p className="text-muted">Build a home for your products. Make it feel like you.</p>
        <div className="my-2 flex flex-wrap items-center gap-4">
          <Button onClick={() => onNavigate('editor')}>Open live editor ↗</Button>
          {slug && (
            <ShopLink to={testShopUrl(slug)}>
              {APP_SLOT === 'test' ? 'View test store ↗' : 'View store ↗'}
            </ShopLink>
          )}
        </div>
        <p className="flex flex-wrap items-baseline gap-2 text-sm text-muted">
          <Dot tone={isOpen && slug ? 'good' : undefined} />
          {isOpen && slug ? (
            <span>Store is open</span>
          ) : (
            <button
              type="button"
              className="whitespace-nowrap text-accent-ink underline"
              onClick={() => onNavigate('settings')}
            >
              {isOpen ? 'Store has no address yet. Choose one' : 'Store is closed. Open it'}
            </button>
          )}
          <span aria-hidden className="hidden sm:inline">
            ·
          </span>
          <span>
            {publishedAt
              ? `Design published ${formatApiDateTime(publishedAt)}`
              : 'Start with a template, then publish your design'}
          </span>
        </p>
      </div>
      <div aria-hidden className="hidden w-72 shrink-0 gap-3 rounded-card bg-accent-light p-6 wide:grid">
        <small className="text-xs tracking-widest">YOUR NEXT CHAPTER</small>
        <b className="font-serif text-3xl leading-none font-normal text-accent-ink">
          Made
          <br />
          for you.
        </b>
        <small className="text-right text-sm">
          Your brand.
          <br />
          Your space.
        </small>
      </div>
    </section>
  )
}
