/*
 * Draws a section's products, loading them only once the section comes near the screen. The
 * section's settings become a query string, which goes to the page's own catalogRequest if it has
 * one, otherwise to the public shop endpoint. The result is either empty, products or an error,
 * and the content follows it from placeholders to cards, an empty note or a retry button. A change
 * of query or a retry aborts the running request and starts over.
 */
import { useEffect, useRef, useState } from 'react'
import { chosen, type ShopDesignSection } from '../../../common/shop/design/design'
import { resolveShopMediaUrl } from '../../../common/shop/design/links'
import { ProductPhoto } from './ProductPhoto'
import type { CardProduct, SectionProps, StorefrontProps } from './storefront'

/**
 * Maps a section's filter kind to the name of its query parameter. The kind "all" has none, and
 * queryOf leaves it out before looking here.
 */
const PARAMETERS = { category: 'category_id', brand: 'brand', tag: 'tag' }

/** The studio draws what was typed, also a 0 or a 500. */
const limitOf = (section: ShopDesignSection) => Math.min(24, Math.max(1, Math.round(section.limit)))

/**
 * A limit of 0 is sent as 1, 500 as 24 and 4.6 as 5. A filter kind without a value adds no
 * parameter, so the collection is then unfiltered.
 */
function queryOf(section: ShopDesignSection): string {
  const query = new URLSearchParams({ limit: String(limitOf(section)), sort: chosen(section, 'sort') })
  const kind = chosen(section, 'filterBy')
  if (kind !== 'all' && section.filterValue) query.set(PARAMETERS[kind], section.filterValue)
  return String(query)
}

async function askPublicShop<Product>(slug: string, query: string, signal: AbortSignal) {
  const address = `/api/v1/shopfront/${encodeURIComponent(slug)}/products?${query}`
  // A network failure and an abort both become null here and end in the same error below as a bad
  // status. The caller ignores that error when its signal was aborted. No cookies are sent.
  const response = await fetch(address, { credentials: 'omit', signal }).catch(() => null)
  if (!response?.ok) throw new Error('Could not load this collection.')
  const answer: { products?: Product[] } = await response.json()
  return answer
}

/** True from the moment in which the element first comes near the screen. */
function useHasComeNear() {
  const ref = useRef<HTMLDivElement>(null)
  // Where the browser has no IntersectionObserver, the element counts as near from the start, so
  // the products load at once instead of never.
  const [isNear, setNear] = useState(typeof IntersectionObserver === 'undefined')
  useEffect(() => {
    // Once near, it stays near: the state change runs the cleanup, which disconnects the observer,
    // and this check keeps a new one from being made.
    if (isNear || !ref.current) return
    const observer = new IntersectionObserver(
      entries => entries.some(entry => entry.isIntersecting) && setNear(true),
      {
        rootMargin: '200px',
      },
    )
    observer.observe(ref.current)
    return () => observer.disconnect()
  }, [isNear])
  return { ref, isNear }
}

export function ProductCollection<Product extends CardProduct>({ section, page }: SectionProps<Product>) {
  // The slug matters only for the public request. A catalogRequest should be the same function
  // from render to render, since a new one makes the effect below load again.
  const { slug = '', catalogRequest, editing } = page
  const { ref, isNear } = useHasComeNear()
  const [result, setResult] = useState<{ products?: Product[]; error?: string }>({})
  // Its value is shown nowhere; raising it is what makes the effect ask again with an unchanged
  // query.
  const [retries, setRetries] = useState(0)
  // A string, so the effect compares it by value: editing the section's title or colours doesn't
  // reload the products.
  const query = queryOf(section)

  useEffect(() => {
    if (!isNear) return
    const request = new AbortController()
    const { signal } = request
    // Clears the old products or error first, so the placeholders show while the new answer is on
    // its way.
    setResult({})
    const asking = catalogRequest?.(query, signal) ?? askPublicShop<Product>(slug, query, signal)
    // An answer may still arrive after the abort. Both handlers check the signal, so a late result
    // can't overwrite that of a newer request.
    asking.then(
      answer => signal.aborted || setResult({ products: answer.products ?? [] }),
      (error: Error) => signal.aborted || setResult({ error: error.message }),
    )
    // Runs before each new request and when the section goes away.
    return () => request.abort()
  }, [isNear, slug, catalogRequest, query, retries])

  function content() {
    // The order matters: an error leaves products unset too, so checking for products first would
    // show placeholders for good.
    if (result.error) {
      return (
        <p className="sf-empty" role="alert">
          {result.error}{' '}
          <button type="button" className="sf-plain" onClick={() => setRetries(retries + 1)}>
            Retry
          </button>
        </p>
      )
    }
    if (!result.products) return <Loading cards={limitOf(section)} />
    if (result.products.length === 0) {
      return (
        <p className="sf-empty">
          {editing
            ? 'No visible products match this collection. Show products in the Products tab, or change the filter.'
            : 'New products are on their way.'}
        </p>
      )
    }
    return (
      <div className="sf-grid">
        {result.products.map(product => (
          <ProductCard key={product.id} product={product} page={page} />
        ))}
      </div>
    )
  }

  return (
    <div ref={ref} className="sf-collection">
      {content()}
      {!editing && (
        <button
          type="button"
          className="sf-plain"
          onClick={() => page.onBrowse?.(chosen(section, 'filterBy'), section.filterValue)}
        >
          Browse collection →
        </button>
      )}
    </div>
  )
}

/** Empty cards keep the room of those that will come. */
function Loading({ cards }: { cards: number }) {
  // Takes the same limit that the query asks for, so a full answer replaces the placeholders one
  // for one.
  return (
    <div className="sf-grid sf-loading" role="status">
      <span>Loading collection</span>
      {Array.from({ length: cards }, (_, place) => (
        <div key={place} className="sf-card">
          <div className="sf-card-photo" />
          <div className="sf-card-words" />
          <div className="sf-card-price" />
        </div>
      ))}
    </div>
  )
}

/**
 * Keeps prices alike in length: 1500 becomes 1,500.00 in an English locale.
 */
const TWO_DECIMALS = { minimumFractionDigits: 2, maximumFractionDigits: 2 }

function ProductCard<Product extends CardProduct>({
  product,
  page,
}: {
  product: Product
  page: StorefrontProps<Product>
}) {
  const { name } = product
  // Shared by the photo button and the words below it. Without an onView handler a press does
  // nothing.
  const view = () => page.onView?.(product)
  return (
    <article className="sf-card">
      <button
        type="button"
        className="sf-card-photo"
        aria-label={`View ${name}`}
        disabled={page.editing}
        onClick={view}
      >
        <ProductPhoto
          address={resolveShopMediaUrl(product.thumbnail || product.images?.[0], true)}
          name={name}
        />
      </button>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the keyboard has the photo */}
      <div className="sf-card-words" onClick={view}>
        {product.brand && <small className="sf-brand">{product.brand}</small>}
        <h3>{name}</h3>
        {product.variant && <small>{product.variant}</small>}
      </div>
      <div className="sf-card-price">
        <strong>
          {page.store?.currency || 'LKR'} {product.price.toLocaleString(undefined, TWO_DECIMALS)}
        </strong>
        <button
          type="button"
          className={product.in_stock ? 'sf-add' : 'sf-sold-out'}
          aria-label={`Add ${name} to cart${product.in_stock ? '' : ': Sold out'}`}
          disabled={page.editing || !product.in_stock}
          onClick={() => page.onAddToCart?.(product)}
        >
          {product.in_stock ? '+' : 'Sold out'}
        </button>
      </div>
    </article>
  )
}
