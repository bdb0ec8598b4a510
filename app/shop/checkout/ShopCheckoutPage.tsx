/*
 * Lays out the checkout as one form: contact, address, delivery, payment and notes on one side,
 * the summary and the submit button on the other. Values, totals, the fault and the sending itself
 * live in useCheckout; the page spreads field(name) into its inputs, so a keystroke goes to the
 * hook and comes back as a new value. Step frames a section, Options draws a choice by radio
 * buttons, and Address switches between showing and editing. The same form serves ordinary and
 * chat orders, with isChatOrder changing texts, colours and whether the phone is required.
 */
import { type ReactNode, useId, useState } from 'react'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { card, check, note, pin, truck, undo, user } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { TextArea } from '../../ui/form/TextArea'
import { TextField } from '../../ui/form/TextField'
import { CHAT_GREEN, MessagingAppIcon } from '../parts/chat'
import { PaymentSign } from '../parts/PaymentSign'
import { PANEL, SubPage } from '../parts/SubPage'
import { useShop } from '../state/shop'
import { OrderSummary } from './OrderSummary'
import { type Checkout, useCheckout } from './useCheckout'

export function ShopCheckoutPage() {
  const { shop, money } = useShop()
  const checkout = useCheckout()
  const { isChatOrder, isBusy, totals, field } = checkout
  // This is the whole payment option, which useCheckout looked up by the chosen id, or undefined
  // if none matches. Its instructions and icon are shown below the choice.
  const { payment, isDeliveryFree } = totals
  const total = money(totals.grandTotal)
  // The two texts of the submit button, at rest and while the order is being sent. The total
  // stands in the first, so it follows a change of the delivery option.
  const [label, busyLabel] = isChatOrder
    ? [`Order via WhatsApp — ${total}`, 'Opening WhatsApp…']
    : [`Place Order — ${total}`, 'Placing Order…']

  // The delivery and payment steps appear only when the shop has such options, the same conditions
  // under which faultOfForm demands a choice. If one were changed alone, a customer could be
  // refused for a choice he never saw. Delivery options get their price as end: with charges of
  // 300 and 0 the second reads FREE, and both do once isDeliveryFree is set.
  return (
    <SubPage backLabel="Back" title={isChatOrder ? 'WhatsApp Order' : 'Checkout'}>
      <form
        className="grid grid-cols-1 items-start gap-4 wide:grid-cols-[1fr_400px] wide:gap-6"
        onSubmit={event => {
          // Without this the browser would send the form itself and load the page anew.
          event.preventDefault()
          // The promise is dropped on purpose: a refusal comes back as checkout.fault and is shown
          // above the first step. The browser checks the required fields before this handler runs;
          // faultOfForm then also refuses a name made only of spaces.
          void checkout.submit()
        }}
      >
        <div className="grid grid-cols-1 gap-4">
          {isChatOrder && (
            <p className="flex items-center gap-3 rounded-control bg-good-soft p-3 text-good">
              <MessagingAppIcon /> Fill in your details — we'll open WhatsApp with your complete order
            </p>
          )}
          <Message isFault>{checkout.fault}</Message>
          <Step icon={user} title="Contact Details">
            <TextField
              label="Full Name *"
              placeholder="Your full name"
              autoComplete="name"
              required
              {...field('name')}
            />
            <TextField
              label={isChatOrder ? 'Mobile Number *' : 'Mobile Number'}
              type="tel"
              placeholder="07X XXX XXXX"
              autoComplete="tel"
              required={isChatOrder}
              {...field('phone')}
            />
          </Step>
          <Step icon={pin} title="Delivery Address *">
            <Address checkout={checkout} />
          </Step>
          {shop.delivery_options.length > 0 && (
            <Step icon={truck} title="Delivery Method">
              <Options
                options={shop.delivery_options.map(option => ({
                  ...option,
                  end: isDeliveryFree || !option.charge ? 'FREE' : money(option.charge),
                }))}
                {...field('deliveryId')}
              />
              <Message>{isDeliveryFree && 'Free delivery applied — order qualifies!'}</Message>
            </Step>
          )}
          {shop.payment_options.length > 0 && (
            <Step icon={card} title="Payment Method">
              <Options options={shop.payment_options} {...field('paymentId')} />
              {payment?.instructions && (
                <div className="grid gap-1 rounded-control bg-raised p-3">
                  <h3 className="flex items-center gap-2 font-semibold">
                    <PaymentSign sign={payment.icon} /> Payment Instructions
                  </h3>
                  <p className="whitespace-pre-line">{payment.instructions}</p>
                </div>
              )}
            </Step>
          )}
          <Step icon={note} title="Order Notes">
            <TextArea
              label="Order Notes"
              hideLabel
              rows={2}
              placeholder="Any special instructions or requests?"
              {...field('notes')}
            />
          </Step>
        </div>
        <div className="grid grid-cols-1 gap-4 wide:sticky wide:top-21">
          <OrderSummary checkout={checkout} />
          <Button
            type="submit"
            size="xl"
            busy={isBusy}
            className={classes('whitespace-normal', isChatOrder && CHAT_GREEN)}
          >
            {!isBusy && (isChatOrder ? <MessagingAppIcon /> : <Icon of={check} size={20} />)}
            {isBusy ? busyLabel : label}
          </Button>
        </div>
      </form>
    </SubPage>
  )
}

/**
 * The children are laid directly into the grid, so the labels that Options returns as a bare array
 * get the same gap as other content.
 */
function Step({ icon, title, children }: { icon: string; title: string; children: ReactNode }) {
  return (
    <section className={classes(PANEL, 'grid grid-cols-1 gap-3')}>
      <h2 className="flex items-center gap-2 text-lg font-semibold">
        <Icon of={icon} size={20} className="text-accent-ink" /> {title}
      </h2>
      {children}
    </section>
  )
}

/**
 * Shows the address as text with a Change button, or as a text area. The text is the form's
 * current value, which may be one typed earlier instead of the saved one.
 */
function Address({ checkout: { savedAddress, field } }: { checkout: Checkout }) {
  // The saved address is looked at only on the first render; later changes to it do not switch the
  // mode.
  const [isEditing, setEditing] = useState(!savedAddress)
  const address = field('address')

  // Puts the saved address into the form as if it had been typed, then returns to the text view.
  function takeSaved() {
    address.onChange(savedAddress)
    setEditing(false)
  }

  if (!isEditing)
    return (
      <div className="flex items-start justify-between gap-3">
        <p className="whitespace-pre-line">{address.value}</p>
        <Button variant="quiet" onClick={() => setEditing(true)}>
          Change
        </Button>
      </div>
    )
  // The way back to the saved address is offered only once the field differs from it: right after
  // Change both are equal and no button shows.
  return (
    <>
      <TextArea
        label="Delivery Address"
        hideLabel
        placeholder="Enter your full delivery address"
        autoComplete="street-address"
        required
        {...address}
      />
      {savedAddress && address.value !== savedAddress && (
        <Button variant="quiet" className="justify-self-start" onClick={takeSaved}>
          <Icon of={undo} /> Use saved address
        </Button>
      )}
    </>
  )
}

/**
 * Serves two kinds of choice: payment options are passed as they are, while the page adds end, the
 * price at the right edge, to delivery options. The value is the id of the chosen option; one that
 * matches none leaves all the buttons unchecked.
 */
interface OptionsProps {
  options: { id: string; name: string; description: string; icon?: string; end?: string }[]
  value: string
  onChange: (id: string) => void
}

function Options({ options, value, onChange }: OptionsProps) {
  // Radio buttons with the same name exclude one another within a form. Delivery and payment stand
  // in the same form, so without a name of its own for each, a choice in one would clear the
  // other.
  const group = useId()
  return options.map(({ id, name, description, icon, end }) => (
    <label
      key={id}
      className="flex min-h-14 items-center gap-3 rounded-control border border-line bg-bg px-3 py-2 has-checked:border-accent"
    >
      <input
        type="radio"
        name={group}
        className="ui-radio"
        checked={id === value}
        onChange={() => onChange(id)}
      />
      <PaymentSign sign={icon} />
      <span className="grid flex-1">
        <span className="font-medium">{name}</span>
        {description && <span className="text-sm text-muted">{description}</span>}
      </span>
      {end && <span className="shrink-0 font-semibold tabular-nums">{end}</span>}
    </label>
  ))
}
