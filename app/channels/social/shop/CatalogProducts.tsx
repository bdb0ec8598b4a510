/*
 * Lets the user search the local products, mark each one for the WhatsApp catalog, and then send
 * the catalog to Meta. The list is read from local storage through a live query, while marking and
 * sending go through the Meta service. Marking belongs to a single row with its own task, so one
 * busy row does not block the others; sending is one task for the whole list.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../../common/refusal'
import { isOnChannel, type MetaStatus, NO_CATALOG_PHOTO } from '../../../../common/social/answers'
import type { Product } from '../../../data/products/product'
import { storedPhotosOf } from '../../../data/products/productImageUrls'
import { updateLocalProduct } from '../../../data/products/productWrites'
import { getLocalProducts, searchLocalProducts } from '../../../data/products/tillProducts'
import { keyOf } from '../../../data/records/links'
import { showToast } from '../../../foundation/events'
import { useLive } from '../../../storage/live/useLive'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { useTask } from '../../../ui/form/useTask'
import { setMetaCatalogPublished, syncMetaCatalog } from '../metaService'
import { Buttons, Hint, Row, Rows } from '../parts'
import { requireServerId } from '../requireServerId'
import { titleOf } from '../sendProduct'

/**
 * An empty text gives the general product list, any other text a search.
 */
async function findProducts(text: string): Promise<Product[]> {
  const found = await (text ? searchLocalProducts(text) : getLocalProducts())
  // Deleted products are dropped before the cut, so they take none of the forty places. A product
  // past the fortieth shows only when a narrower search brings it up.
  return found.filter(product => !product.deleted_at).slice(0, 40)
}

export function CatalogProducts({ businessId, status }: { businessId: number; status: MetaStatus }) {
  const [typed, setTyped] = useState('')
  // Kept apart from the typed text so that the query changes on submit and not at each keystroke.
  const [searched, setSearched] = useState('')
  const { data: products, error } = useLive(['products'], () => findProducts(searched), searched)
  // Neither a result nor an error means the query is still under way; an empty result is an array
  // and so counts as finished.
  const isSearching = !products && !error
  const [note, setNote] = useState('')
  const sending = useTask()

  async function send() {
    setNote('')
    const { ok, synced, whatsapp_catalog, error, errors } = await syncMetaCatalog(businessId, { full: true })
    // An answer that is not ok is turned into a throw, so that the task treats it like a failed
    // call. The first text there is wins: error, then the first of errors, then the fixed
    // sentence.
    if (!ok) throw new Refusal(error || errors[0] || 'WhatsApp catalog did not accept the products')
    // With synced at 12 and the attachment "already", the note reads "Sent 12 products to
    // WhatsApp. Catalog is attached to WhatsApp." Any other attachment value leaves the second
    // sentence out.
    const isAttached = ['linked', 'already'].includes(whatsapp_catalog)
    setNote(`Sent ${synced} products to WhatsApp.${isAttached ? ' Catalog is attached to WhatsApp.' : ''}`)
  }

  return (
    <>
      <Hint>
        Tap Add on each product that should appear in the WhatsApp catalog.{' '}
        {status.catalog_published_products} added so far. A product needs a photo before it can be added.
      </Hint>
      <form
        className="flex gap-2"
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          setSearched(typed.trim())
        }}
      >
        <SearchField
          label="Search products"
          placeholder="Search products"
          className="min-w-0 flex-1"
          value={typed}
          onChange={setTyped}
        />
        <Button type="submit" variant="quiet" disabled={isSearching}>
          {isSearching ? '…' : 'Search'}
        </Button>
      </form>
      <Message isFault>{error && 'Could not load products'}</Message>
      {products?.length === 0 && <p>No products found for this shop.</p>}
      <Rows>
        {products?.map(product => (
          <ProductRow key={keyOf(product)} {...{ businessId, product }} />
        ))}
      </Rows>
      <Message isFault>{sending.fault}</Message>
      <Message>{note}</Message>
      <Buttons>
        <Button
          busy={sending.isBusy}
          disabled={!status.catalog_id}
          onClick={() => sending.run(send, 'Catalog sync failed')}
        >
          {sending.isBusy ? 'Sending…' : 'Send products to WhatsApp'}
        </Button>
      </Buttons>
    </>
  )
}

/** Its outcome is a toast: a note above forty rows would be out of sight. */
function ProductRow({ businessId, product }: { businessId: number; product: Product }) {
  const { run, isBusy, fault } = useTask()
  const isAdded = isOnChannel(product, 'whatsapp')
  // Waits until the task is idle. Since isBusy is a dependency too, a second failure with the same
  // text gives a toast again.
  useEffect(() => {
    if (fault && !isBusy) showToast(fault, { type: 'error' })
  }, [fault, isBusy])

  async function toggle() {
    const id = requireServerId(product)
    const refusal = await setMetaCatalogPublished(id, !isAdded, businessId)
    // A refusal comes back as a value, not a throw, so the local mark is written first and the
    // refusal is raised after it. If the call itself throws, the local mark stays as it was.
    await updateLocalProduct(id, { meta_catalog_published: !isAdded })
    if (refusal) throw new Refusal(refusal)
    // isAdded is still the value from the render in which the button was pressed, so true here
    // means the product has just been removed.
    showToast(
      isAdded ? 'Product removed from the WhatsApp catalog.' : 'Product sent to the WhatsApp catalog.',
      { type: 'success' },
    )
  }
  function press() {
    // The photo is required for adding only; a product that lost its photos can still be removed.
    if (!isAdded && storedPhotosOf(product).length === 0) showToast(NO_CATALOG_PHOTO, { type: 'error' })
    else void run(toggle, 'Could not update catalog')
  }
  return (
    <Row title={titleOf(product)} note={product.item_code}>
      <Button variant={isAdded ? 'success' : 'quiet'} className="min-w-20" busy={isBusy} onClick={press}>
        {isAdded ? 'Added' : 'Add'}
      </Button>
    </Row>
  )
}
