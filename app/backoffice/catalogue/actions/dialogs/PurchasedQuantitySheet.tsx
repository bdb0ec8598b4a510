/*
 * Edits how much of a product is to be bought and whether it is needed or already purchased. There
 * is no save button: tapping a status writes that status together with the quantity in the
 * counter. A successful save shows 'Saved' briefly and then closes the sheet, while a fault keeps
 * it open with the message.
 */
import { useEffect, useState } from 'react'
import { formatQuantity } from '../../../../../common/money'
import { isLikeACode, LIKE_A_CODE } from '../../../../../common/products/scannedCode'
import { stockOf } from '../../../../../common/products/summary'
import { readNumber } from '../../../../../common/text/numbers'
import { type Product, productIds } from '../../../../data/products/product'
import { updateLocalProduct } from '../../../../data/products/productWrites'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { Icon } from '../../../../ui/controls/Icon'
import { cart, check, close } from '../../../../ui/controls/icons'
import { Message } from '../../../../ui/form/Message'
import { useTask } from '../../../../ui/form/useTask'
import { Dialog } from '../../../../ui/layers/Dialog'
import { Counter } from './Counter'

/**
 * A null status is a choice of its own and is written as null, which clears the mark.
 */
const STATUSES = [
  { status: null, label: 'None', icon: close },
  { status: 'need', label: 'Need', icon: cart },
  { status: 'purchased', label: 'Purchased', icon: check },
] as const

const SAVED_SHOWS_MS = 600

/** What is to be bought of a product, or was bought and has not come yet. */
export function PurchasedQuantitySheet({ product, onClose }: { product: Product; onClose: () => void }) {
  // Read once, when the sheet opens. Later changes to the stored product do not overwrite what is
  // being typed.
  const [quantity, setQuantity] = useState<number | null>(readNumber(product.purchased_quantity) ?? 0)
  const [isSaved, setSaved] = useState(false)
  const task = useTask()
  // Coloured by level further down: 0 or less is bad, anything under 10 is a warning, and 10 or
  // more is good.
  const stock = stockOf(product)

  // The cleanup stops the timer when the sheet unmounts or `isSaved` goes back to false. As
  // `onClose` is a dependency, it should keep its identity between renders, or each render would
  // start the wait again.
  useEffect(() => {
    if (!isSaved) return
    const timer = setTimeout(onClose, SAVED_SHOWS_MS)
    return () => clearTimeout(timer)
  }, [isSaved, onClose])

  async function save(need_to_purchase: (typeof STATUSES)[number]['status']) {
    if (quantity !== null && quantity < 0) return task.setFault('Quantity cannot be negative')
    // Catches a code that was scanned into the quantity field, before it can be stored as an
    // amount.
    if (isLikeACode(quantity)) return task.setFault(LIKE_A_CODE)
    // An emptied field is allowed and stored as 0.
    const changes = { purchased_quantity: quantity ?? 0, need_to_purchase }
    // Cancels the closing timer of an earlier save. Without it, a second tap within 600 ms could
    // see the sheet close while its own write is still running.
    setSaved(false)
    setSaved(await task.run(() => updateLocalProduct(productIds(product)[0], changes), 'Failed to update'))
  }

  return (
    <Dialog size="sm" title={product.product_name || 'Product'} focusesClose onClose={onClose}>
      <div className="flex flex-wrap gap-2">
        {product.variant_name && <Chip>{product.variant_name}</Chip>}
        <Chip>{product.item_code ? `#${product.item_code}` : '—'}</Chip>
      </div>
      <p className="flex justify-between rounded-control bg-raised px-3 py-2.5">
        Stock
        <strong
          className={`tabular-nums ${stock <= 0 ? 'text-bad' : stock < 10 ? 'text-warn' : 'text-good'}`}
        >
          {formatQuantity(stock)}
        </strong>
      </p>
      <Counter
        label="Purchased Quantity"
        kind="quantity"
        value={quantity}
        disabled={task.isBusy}
        onChange={setQuantity}
      />
      <fieldset className="flex min-w-0 gap-2">
        <legend className="mb-1.5 text-sm text-muted">Tap status to save</legend>
        {STATUSES.map(({ status, label, icon }) => {
          // An empty or missing stored status counts as null, so 'None' shows as pressed.
          const isCurrent = status === (product.need_to_purchase || null)
          return (
            <Button
              key={label}
              size="lg"
              className="flex-auto px-2"
              variant={isCurrent ? 'accent-soft' : 'quiet'}
              aria-pressed={isCurrent}
              disabled={task.isBusy}
              onClick={() => save(status)}
            >
              <Icon of={icon} size={16} />
              {isCurrent && task.isBusy ? 'Saving...' : label}
            </Button>
          )
        })}
      </fieldset>
      <Message isFault={!isSaved}>{isSaved ? 'Saved' : task.fault}</Message>
    </Dialog>
  )
}
