/*
 * Holds the state of the checkout and sends the order. What the customer typed is laid over his
 * saved details, and lines and totals are worked out anew on each render. Submitting checks the
 * form, opens a chat window if needed, fetches a key through keyForGoods, sends the order and only
 * then moves to the confirmation and clears up. The key and the goods are kept on the device until
 * an answer arrives, so that a repeated press or a reload does not make a second order.
 */
import { useEffect, useState } from 'react'
import { newLocalId } from '../../../common/records/ids'
import { Refusal } from '../../../common/refusal'
import { buildOrderRequestMessage } from '../../../common/shop/messages'
import { type OrderFate, orderTotals, type PlacedOrder, type ShopOrder } from '../../../common/shop/orders'
import { deviceSetting } from '../../foundation/deviceSetting'
import { leadTo } from '../../foundation/openSite'
import { lsColon } from '../../foundation/slot'
import { useTask } from '../../ui/form/useTask'
import { replaceShopPage, useNavigation } from '../state/navigation'
import { useShop } from '../state/shop'
import { emptyCart, readToken, takeOutOfCart, typedAtCheckout, useCart, useCustomer } from '../state/shopper'
import { SLUG, shopRequest } from '../state/shopRequest'

/**
 * Taken from the hook's result, so the components that receive it follow a change there by
 * themselves.
 */
export type Checkout = ReturnType<typeof useCheckout>

const SAME_ORDER_WITHIN_MS = 60 * 60_000

/** The last order that was sent and of which no confirmation has been seen. */
const unanswered = deviceSetting<{ goods?: string; key?: string; sentAt?: number }>(
  lsColon(`store:${SLUG}:order`),
  Object,
)

export function useCheckout() {
  const { shop, storeName, waNumber, chatLink } = useShop()
  const { isChatOrder, directLine } = useNavigation()
  const cart = useCart()
  const customer = useCustomer()
  const task = useTask()
  // The function is passed, not called, so one key is made at mount and kept over renders;
  // repeated presses rely on that.
  const [ownKey, setOwnKey] = useState(newLocalId)
  // It outlives a look into the cart, and a reload.
  const [typed, setTyped] = useState(typedAtCheckout.read)
  useEffect(() => typedAtCheckout.write(typed), [typed])
  // Only edited fields are in typed, so untouched ones keep following the customer and the shop. A
  // field that was emptied counts as edited and does not fall back to the saved value.
  const form = {
    name: customer?.name ?? '',
    phone: customer?.phone ?? '',
    address: customer?.address ?? '',
    notes: '',
    deliveryId: shop.delivery_options[0]?.id ?? '',
    paymentId: shop.payment_options[0]?.id ?? '',
    ...typed,
  }
  const lines = directLine ? [directLine] : cart.lines
  // A remembered id may belong to an option the shop no longer has. Then nothing is found, and
  // faultOfForm asks for a new choice.
  const delivery = shop.delivery_options.find(({ id }) => id === form.deliveryId)
  const payment = shop.payment_options.find(({ id }) => id === form.paymentId)
  const totals = { ...orderTotals(lines, shop, delivery), delivery, payment }

  function faultOfForm(): string | undefined {
    if (!form.name.trim()) return 'Please enter your name'
    if (isChatOrder && !form.phone.trim()) return 'Mobile number is required for WhatsApp orders'
    if (shop.delivery_options.length > 0 && !delivery) return 'Please select a delivery option'
    if (shop.payment_options.length > 0 && !payment) return 'Please select a payment method'
  }

  /**
   * Who hears no answer reloads and orders the same goods again: that is still the one order. With other goods he might
   * order some of them twice, so he first hears what became of it.
   */
  async function keyForGoods(): Promise<string> {
    // Two pieces of a and one of b give "ax2,bx1". Notes, address and options are not part of it,
    // so changing them still counts as the same order.
    const goods = lines.map(({ id, qty }) => `${id}x${qty}`).join()
    const { goods: sent, key, sentAt = 0 } = unanswered.read()
    // This page's own key holds without a time limit, another only for an hour: sent at 10:00 and
    // found after a reload at 10:40, it is used again; at 11:00 it no longer is.
    if (key && (key === ownKey || Date.now() - sentAt < SAME_ORDER_WITHIN_MS)) {
      if (sent === goods) return key
      const { placed } = await shopRequest<OrderFate>('/orders/fate', { order_key: key })
      if (placed) {
        unanswered.remove()
        // The old key belongs to the placed order, so whatever is ordered next needs a new one.
        setOwnKey(newLocalId())
        takeOutOfCart(placed.items)
        const items = placed.items.map(item => `${item.product_name} × ${item.quantity}`).join(', ')
        throw new Refusal(
          `Your order #${placed.order_number} has already been placed: ${items}. Anything else is not ordered yet.`,
        )
      }
    }
    // Written before the request goes out, or a reload during the wait would find no trace of it.
    unanswered.write({ goods, key: ownKey, sentAt: Date.now() })
    return ownKey
  }

  const toOrder = (order_key: string): ShopOrder => ({
    order_key,
    customer_name: form.name,
    customer_phone: form.phone,
    customer_address: form.address,
    notes: form.notes,
    customer_token: readToken(),
    delivery_option_id: delivery?.id ?? null,
    delivery_option_name: delivery?.name ?? null,
    delivery_charge: totals.deliveryCharge,
    packing_charge: totals.packingCharge,
    payment_method: payment?.name ?? null,
    items: lines.map(line => ({
      product_id: line.id,
      product_name: line.name,
      item_code: line.item_code,
      unit_price: line.price,
      quantity: line.qty,
      product_image: line.image,
    })),
  })

  async function submitShopOrder(): Promise<void> {
    // Checked before the window is opened, so a refused form leaves no blank window behind.
    const fault = faultOfForm()
    if (fault) throw new Refusal(fault)
    // At the press: browsers block a window that is opened after the server's answer.
    const chat = isChatOrder && waNumber ? window.open('', '_blank') : null
    // Cut here and not by the noopener feature, with which window.open returns null and leaves no
    // window to lead to the chat.
    if (chat) chat.opener = null
    let placed: PlacedOrder
    try {
      // keyForGoods runs inside the try because it can refuse as well, and the blank window must
      // then be closed.
      placed = await shopRequest(isChatOrder ? '/orders/whatsapp' : '/orders', toOrder(await keyForGoods()))
    } catch (error) {
      chat?.close()
      throw error
    }
    const request = buildOrderRequestMessage(
      lines,
      shop.currency,
      storeName,
      placed.order_number,
      form,
      totals,
    )
    const link = isChatOrder ? chatLink(request) : null
    // Falsy if the browser blocked the window or the customer closed it while waiting; the
    // confirmation then offers the link itself.
    const isOpen = chat && !chat.closed
    if (isOpen && link) leadTo(chat, link)
    replaceShopPage('confirm', {
      isChatOrder,
      directLine,
      placed: { ...placed, unsentLink: isOpen ? null : link },
    })
    // Reached only after an answer. If the request throws, the record stays, and the next press
    // with the same goods sends the same key.
    unanswered.remove()
    typedAtCheckout.write({})
    // At once: after a reload or Back the same goods would invite a second order.
    if (!directLine) emptyCart()
  }

  return {
    isChatOrder,
    lines,
    totals,
    savedAddress: customer?.address ?? '',
    isBusy: task.isBusy,
    fault: task.fault,
    // Gives the value and onChange pair that inputs and Options take by spreading. The updater
    // form keeps two changes made before a render from overwriting each other.
    field: (name: keyof typeof form) => ({
      value: form[name],
      onChange: (value: string) => setTyped(before => ({ ...before, [name]: value })),
    }),
    async submit() {
      // The reason stands above the form, and the button at its end.
      if (!(await task.run(submitShopOrder))) scrollTo(0, 0)
    },
  }
}
