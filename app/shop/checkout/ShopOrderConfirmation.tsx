/*
 * Tells the customer that the order is recorded and what is left to do. There are three cases: an
 * ordinary order, a chat order whose WhatsApp window was opened, and a chat order whose message
 * still waits in unsentLink. That link comes from the checkout along with the placed order, while
 * isChatOrder is read from the navigation state, where the checkout put it too.
 */
import { buildFollowUpMessage } from '../../../common/shop/messages'
import type { PlacedOrder } from '../../../common/shop/orders'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { check, phone } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { CHAT_GREEN, ChatLink, MessagingAppIcon } from '../parts/chat'
import { PANEL } from '../parts/SubPage'
import { Sum } from '../parts/Sum'
import { replaceShopPage, useNavigation } from '../state/navigation'
import { useShop } from '../state/shop'

/**
 * The base class ui-btn is left out here; the phone link below adds it itself.
 */
const QUIET_LINK = 'ui-btn--quiet ui-btn--lg'

export function ShopOrderConfirmation({
  order_number,
  total,
  unsentLink,
}: PlacedOrder & { unsentLink: string | null }) {
  const { shop, money, chatLink } = useShop()
  const { isChatOrder } = useNavigation()
  // A new, shorter errand than the order message: it is built from the order number alone. It
  // stays null for an ordinary order or a shop without a WhatsApp number.
  const followUp = isChatOrder && shop.whatsapp ? chatLink(buildFollowUpMessage(order_number)) : null

  // The ordinary order is tested first, so unsentLink chooses only between the two chat texts.
  const [title, text] = !isChatOrder
    ? ['Order Placed!', "Thank you! We'll contact you shortly to confirm your order."]
    : unsentLink
      ? ['Almost Done!', 'Your order has been recorded. Open WhatsApp and send the message to complete it.']
      : [
          'WhatsApp Opened!',
          'Your order has been recorded and WhatsApp has opened. Send the message to complete your order.',
        ]
  // Clears placed on the way, so that the finished order is not carried along into the catalogue.
  const continueShopping = () => replaceShopPage('catalog', { placed: undefined })

  // One action stands out at a time: while a message is unsent, its link is large and green and
  // Continue Shopping is quiet; otherwise the links are quiet and the button is prominent. The
  // status is a fixed text, not read from the order.
  return (
    <main className="m-auto grid w-full max-w-110 gap-4 p-5 text-center">
      <span
        className={classes(
          'mx-auto grid size-18 place-items-center rounded-full',
          isChatOrder ? CHAT_GREEN : 'bg-accent text-on-accent',
        )}
      >
        {isChatOrder ? <MessagingAppIcon size={28} /> : <Icon of={check} size={32} />}
      </span>
      <h1 className="text-2xl font-semibold">{title}</h1>
      <p className="text-muted">{text}</p>
      <div className={classes(PANEL, 'grid gap-3')}>
        <Sum label="Order #">#{order_number}</Sum>
        <Sum label="Total">{money(total)}</Sum>
        <Sum label="Status">
          <State tone="warn">Pending</State>
        </Sum>
      </div>
      {unsentLink ? (
        <ChatLink href={unsentLink} className={classes('ui-btn--xl', CHAT_GREEN)}>
          Open WhatsApp
        </ChatLink>
      ) : (
        <ChatLink href={followUp} className={QUIET_LINK}>
          Open WhatsApp Again
        </ChatLink>
      )}
      {!isChatOrder && shop.phone && (
        <a href={`tel:${shop.phone}`} className={classes('ui-btn', QUIET_LINK)}>
          <Icon of={phone} /> {shop.phone}
        </a>
      )}
      <Button
        size="xl"
        variant={unsentLink ? 'quiet' : 'primary'}
        className={isChatOrder && !unsentLink ? CHAT_GREEN : undefined}
        onClick={continueShopping}
      >
        Continue Shopping
      </Button>
    </main>
  )
}
