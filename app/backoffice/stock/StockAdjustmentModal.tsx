/*
 * Shows the stock dialog for one product and books one movement from it. The product is read live,
 * its history comes from useStockHistory, and both go into useAdjustment, which holds what is
 * typed and chosen and does the saving. The form, the keypad hook and the submit button in the
 * footer share the one submit function, so a refusal is handled alike wherever it was set off.
 * While task is busy, the buttons, the dialog and the history are told so.
 */
import './adjust/stockDialog.css'
import { type Ref, type UIEvent, useId, useRef } from 'react'
import type { Product } from '../../data/products/product'
import { getLocalProductById } from '../../data/products/productLookups'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { AdjustmentFields } from './adjust/AdjustmentFields'
import { ProductFacts } from './adjust/ProductFacts'
import { type AdjustmentProps, useAdjustment } from './adjust/useAdjustment'
import { type StockKeypad, useQuantityKeys } from './adjust/useQuantityKeys'
import { showBillAtTill } from './history/billHandOver'
import { StockHistory } from './history/StockHistory'
import { useStockHistory } from './history/useStockHistory'

export type { StockKeypad }

interface StockAdjustmentModalProps extends AdjustmentProps {
  /** Lays the dialog over the positioned element that it stands in, so that a keypad beside that stays in reach. */
  isInside?: boolean
  /**
   * Handed on untouched to useQuantityKeys, which gets the same submit as the form.
   */
  keypadBridgeRef?: Ref<StockKeypad>
  /** At which the goods will sell once they are booked, where `submitAdjustment` sees to it. */
  newPrice?: Product['selling_price']
}

/**
 * The order here is the order on screen, whatever order allowedActions has. The dialog still
 * begins with the first allowed action: ['set', 'add'] starts on Set, though Add stands before it.
 */
const ACTIONS = [
  { value: 'add', label: '+ Add' },
  { value: 'remove', label: '− Remove' },
  { value: 'add_free', label: '+ Free' },
  { value: 'set', label: '◎ Set' },
] as const
/**
 * Indexed by values.action for the submit button, so a new action needs an entry here as well as
 * in ACTIONS.
 */
const WORDS = { add: 'Add', remove: 'Remove', add_free: 'Add free issue', set: 'Set' }
/**
 * With a scrollHeight of 1000 and a clientHeight of 400, more rows are asked for once scrollTop
 * passes 510.
 */
const NEAR_END_PX = 90

/** Adds, removes or counts the stock of one product: a quantity and Enter are enough. */
export function StockAdjustmentModal(props: StockAdjustmentModalProps) {
  // The key mounts a new dialog for another product. Without it the quantity, the chosen supplier
  // and the mark that a booking is done would carry over, because their starting values are read
  // on the first render only.
  return <StockDialog key={props.productId} {...props} />
}

function StockDialog(props: StockAdjustmentModalProps) {
  const { productId, onClose, allowedActions, isInside = false } = props
  const formId = useId()
  const content = useRef<HTMLDivElement>(null)
  // Below, undefined counts as still loading and null as not found, so the two must not be merged
  // into one falsy check.
  const { data: product, error } = useLive(['products'], () => getLocalProductById(productId), productId)
  const history = useStockHistory(productId)
  // Needs the history rows to find out who delivered the goods when stock is removed.
  const adjustment = useAdjustment(props, product, history.rows)
  const { values, task } = adjustment
  const cancel = () => onClose('cancel')

  // save answers true after a booking, but also when one is already done or the product has not
  // been read. Only false leads on to the quantity field.
  async function submit() {
    if (await adjustment.save()) return
    // Ready to be typed anew, without a hand leaving the keys.
    content.current?.querySelector<HTMLInputElement>('[name="quantity"]')?.select()
  }
  useQuantityKeys(content, adjustment, submit, props.keypadBridgeRef)

  // Scroll events do not bubble, so the section listens in the capture phase to hear its columns
  // as well. In a narrow dialog the section itself scrolls, in a wide one each column does. The
  // form column lacks the data attribute, so scrolling it loads no history.
  function showMoreNearEnd({ target }: UIEvent) {
    if (!(target instanceof Element) || !target.matches('[data-scrolls-history]')) return
    if (target.scrollHeight - target.scrollTop - target.clientHeight < NEAR_END_PX) history.showMore()
  }

  // The submit button is rendered outside the form element and reaches it through formId. It
  // appears only with a product, since there is nothing to book before.
  const footer = (
    <>
      <Button variant="ghost" size="lg" disabled={task.isBusy} onClick={cancel}>
        {product === null || error ? 'Close' : 'Cancel'}
      </Button>
      {product && (
        <Button type="submit" form={formId} size="lg" busy={task.isBusy}>
          {task.isBusy ? 'Saving…' : `${WORDS[values.action]} Stock`}
        </Button>
      )}
    </>
  )
  // Stays null or undefined without a product, and the title falls back to "Stock". An empty
  // variant is filtered out, so "Tea" with "100 g" reads "Tea · 100 g" and "Tea" alone has no
  // trailing dot.
  const name = product && [product.product_name || 'Unnamed Product', product.variant_name].filter(Boolean)

  return (
    <Dialog
      title={<span className="line-clamp-2">{name?.join(' · ') ?? 'Stock'}</span>}
      place={isInside ? 'inside' : 'center'}
      keepOpen
      busy={task.isBusy}
      footer={footer}
      onClose={cancel}
    >
      <div ref={content} className="stock-dialog @container flex min-h-0 flex-col gap-3">
        {product ? (
          <>
            <Message isFault>{task.fault}</Message>
            <ProductFacts product={product} newPrice={props.newPrice} />
            <Choice
              label="What happens to the stock"
              hideLabel
              options={ACTIONS.filter(({ value }) => allowedActions?.includes(value) ?? true)}
              value={values.action}
              onChange={adjustment.chooseAction}
            />
            <section
              aria-label="Stock movement form and history"
              data-scrolls-history
              className="-mx-1 grid min-h-0 flex-1 grid-cols-1 content-start gap-x-4 overflow-y-auto @2xl:grid-cols-[6fr_5fr] @2xl:grid-rows-[minmax(0,1fr)]"
              onScrollCapture={showMoreNearEnd}
            >
              <form
                id={formId}
                noValidate
                autoComplete="off"
                className="@container grid grid-cols-1 content-start gap-3 px-1 pb-3 @2xl:overflow-y-auto"
                onSubmit={event => {
                  // The browser would otherwise send the form itself and load the page anew.
                  event.preventDefault()
                  // React would hand it on to the form of a screen under this dialog.
                  event.stopPropagation()
                  void submit()
                }}
              >
                <AdjustmentFields adjustment={adjustment} product={product} hasKeypad={isInside} />
              </form>
              <div data-scrolls-history className="min-w-0 px-1 pb-3 @2xl:overflow-y-auto">
                <StockHistory
                  history={history}
                  isBusy={task.isBusy}
                  onViewBill={number => task.run(() => showBillAtTill(number, () => onClose('viewBill')))}
                />
              </div>
            </section>
          </>
        ) : (
          <p role="status" className="m-auto text-muted">
            {error ?? (product === null ? 'Product not found' : 'Loading product...')}
          </p>
        )}
      </div>
    </Dialog>
  )
}
