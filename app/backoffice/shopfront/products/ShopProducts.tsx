/*
 * Lists the branch's products for the shop tab, searched as the user types, and opens the post
 * dialog for the one being shared. Typed text settles for 150 ms, then becomes both the query and
 * the list's reset key. Each row writes its own changes, while this component holds only the
 * search text and the product being shared.
 */
import { useState } from 'react'
import type { Product } from '../../../data/products/product'
import { getLocalProducts, searchLocalProducts } from '../../../data/products/tillProducts'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { box } from '../../../ui/controls/icons'
import { SearchField } from '../../../ui/form/SearchField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { List } from '../../../ui/lists/List'
import { PostDialog } from './PostDialog'
import { ShopProductRow } from './ShopProductRow'

/** The branch's own products: this tab also works without a network. */
export function ShopProducts({ businessId, storeUrl }: { businessId: number; storeUrl?: string | null }) {
  const [typed, setTyped] = useState('')
  // One dialog serves the whole list: a row's `onShare` puts its product here, and closing sets
  // null, which takes the dialog away.
  const [shared, setShared] = useState<Product | null>(null)
  const search = useDebounced(typed.trim(), 150)
  // The search is passed as the last argument as well, since the reading function closes over it
  // and has to run again when it changes. Until the first result arrives, `data` is an empty list,
  // so the code below needs no check for undefined.
  const { data = [], forms } = useLive(
    ['products'],
    () => (search ? searchLocalProducts(search) : getLocalProducts()),
    search,
  )
  // The key prefers `local_id` and falls back to the server id as text, so a product without a
  // local id still gets a key.
  return (
    <Card title="Products in this branch">
      <p className="text-sm text-muted">
        Show turns a product on for customers. Hide takes it off the shop. Add a photo so customers can see
        it.
      </p>
      <form
        className="my-3 flex max-w-xl items-center gap-2"
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // Typing already searches on its own, so submitting merely runs the current read again.
          forms.onRetry()
        }}
      >
        <SearchField
          label="Search products"
          hideLabel
          className="min-w-0 flex-1"
          placeholder="Search products..."
          value={typed}
          onChange={setTyped}
        />
        <Button type="submit" variant="quiet">
          Search
        </Button>
      </form>
      <List
        {...forms}
        items={data}
        resetKey={search}
        getKey={product => product.local_id ?? String(product.id)}
        renderItem={product => <ShopProductRow product={product} onShare={() => setShared(product)} />}
        loadingText="Loading products…"
        empty={{
          icon: box,
          title: 'No products found',
          text: search ? 'Try a different search' : 'Products in your branch will appear here',
        }}
      />
      {shared && (
        <PostDialog
          product={shared}
          businessId={businessId}
          storeUrl={storeUrl}
          onClose={() => setShared(null)}
        />
      )}
    </Card>
  )
}
