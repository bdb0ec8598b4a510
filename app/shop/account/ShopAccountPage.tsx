/*
 * Gives a signed-in customer their details, their orders, a form for the profile and the way to
 * sign out. ShopAccountPage holds the chosen tab and the opened order. While an order is set, its
 * detail takes the place of the whole page, and clearing it brings the account back on the same
 * tab. Profile edits a copy of the customer and sends it through saveShopProfile.
 */
import { useState } from 'react'
import type { ShopCustomer, ShopOrderSummary } from '../../../common/shop/orders'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { ChipGroup } from '../../ui/controls/Chip'
import { Icon } from '../../ui/controls/Icon'
import { mail, phone, pin } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { TextArea } from '../../ui/form/TextArea'
import { useTask } from '../../ui/form/useTask'
import { Emblem } from '../parts/Photo'
import { PANEL, SubPage } from '../parts/SubPage'
import { saveShopProfile, signOut } from '../state/shopper'
import { ContactFields } from './ContactFields'
import { OrderDetail, OrderList } from './Orders'

/**
 * The values must match the strings that the page compares tab with below.
 */
const TABS = [
  { value: 'orders', label: 'Orders' },
  { value: 'profile', label: 'Profile' },
]

export function ShopAccountPage({ customer }: { customer: ShopCustomer }) {
  const [tab, setTab] = useState('orders')
  const [order, setOrder] = useState<ShopOrderSummary>()
  // Stands after both hooks, since hooks must run in the same order on each render. The list
  // unmounts here, so coming back asks for the orders again.
  if (order) return <OrderDetail order={order} onBack={() => setOrder(undefined)} />

  // Details that are null or empty are dropped, so no icon stands without text. Each icon occurs
  // once, which lets it serve as the key.
  const facts = [
    { icon: phone, text: customer.phone },
    { icon: mail, text: customer.email },
    { icon: pin, text: customer.address },
  ].filter(fact => fact.text)
  const leave = (
    <Button variant="ghost" size="lg" onClick={signOut}>
      Sign Out
    </Button>
  )
  // The profile is hidden rather than unmounted, so unsaved typing survives a look at the orders
  // tab. The order list does unmount and loads anew when its tab returns.
  return (
    <SubPage title="My Account" actions={leave}>
      <div className="mx-auto grid w-full max-w-160 grid-cols-1 gap-4">
        <section className="flex items-center gap-4 rounded-card bg-accent p-5 text-on-accent">
          <Emblem name={customer.name} className="w-14 bg-on-accent text-xl text-accent" />
          <div className="grid gap-1">
            <h2 className="text-lg font-semibold">{customer.name}</h2>
            {facts.map(({ icon, text }) => (
              <p key={icon} className="flex items-center gap-2 text-sm">
                <Icon of={icon} size={16} /> {text}
              </p>
            ))}
          </div>
        </section>
        <ChipGroup label="My Account" options={TABS} value={tab} onChange={setTab} />
        {tab === 'orders' && <OrderList onOpen={setOrder} />}
        <div hidden={tab !== 'profile'}>
          <Profile customer={customer} />
        </div>
      </div>
    </SubPage>
  )
}

function Profile({ customer }: { customer: ShopCustomer }) {
  // The customer is read at mount only; a later change of the prop does not reach the form. Fields
  // without an input here are sent along unchanged on saving.
  const [form, setForm] = useState(customer)
  const [isSaved, setSaved] = useState(false)
  const task = useTask()
  // Null becomes an empty string because React treats an input with a null value as uncontrolled.
  const field = (name: keyof ShopCustomer) => ({
    value: form[name] ?? '',
    onChange: (value: string) => setForm(before => ({ ...before, [name]: value })),
  })
  return (
    <form
      className={classes(PANEL, 'grid gap-3')}
      onSubmit={async event => {
        event.preventDefault()
        // Takes away the message of an earlier save before the new attempt; it returns only if the
        // run reports success.
        setSaved(false)
        setSaved(await task.run(() => saveShopProfile(form)))
      }}
    >
      <ContactFields nameLabel="Full Name" field={field} />
      <TextArea label="Delivery Address" placeholder="Your full delivery address" {...field('address')} />
      <Message isFault>{task.fault && `Failed to save. ${task.fault}`}</Message>
      <Message>{isSaved && 'Profile saved!'}</Message>
      <Button type="submit" size="lg" busy={task.isBusy}>
        {task.isBusy ? 'Saving…' : 'Save Profile'}
      </Button>
    </form>
  )
}
