/*
 * Lays the shop's settings out in tabs, one component to a tab, and holds the form for the store's
 * name and contacts. StoreSetup keeps only which tab is shown and passes the same props to each. A
 * form keeps its own edits and saves its own fields; the settings that a save returns go out
 * through onSaved, and the forms show them once they come back in as props.
 */
import { useState } from 'react'
import { normaliseMessagingNumber } from '../../../../common/shop/messages'
import { Tabs } from '../../../ui/controls/Tabs'
import { TextField } from '../../../ui/form/TextField'
import { ShopLink } from '../ShopLink'
import { DeliverySetup } from './DeliverySetup'
import { PaymentSetup } from './PaymentSetup'
import { SocialSetup } from './SocialSetup'
import { SaveButton, SetupCard, type SetupProps, useSetupForm } from './saving'
import { WebAddress } from './WebAddress'

/**
 * The ids are used in StoreSetup too: 'general' is the tab it starts with and 'meta' the one it
 * does not keep mounted. Rename them in both places.
 */
const STORE_SETUP_TABS = [
  {
    id: 'general',
    label: 'Web address',
    help: 'Turn the shop on and choose the link customers open.',
    Form: WebAddress,
  },
  {
    id: 'store',
    label: 'Store details',
    help: 'The name, phone and description customers see.',
    Form: StoreDetails,
  },
  {
    id: 'delivery',
    label: 'Delivery',
    help: 'How orders are sent and what you charge.',
    Form: DeliverySetup,
  },
  { id: 'payment', label: 'Payment', help: 'How customers can pay you.', Form: PaymentSetup },
  { id: 'meta', label: 'Social', help: 'Connect Facebook, Instagram and WhatsApp.', Form: SocialSetup },
]

export function StoreSetup(props: SetupProps) {
  const [shown, setShown] = useState('general')
  // A hidden form stays mounted, so its edits still count as unsaved work. The 'meta' tab is
  // unmounted on leaving, and its state goes with it.
  return (
    <Tabs label="Store setup" tabs={STORE_SETUP_TABS} value={shown} onChange={setShown}>
      {/* Forms are only hidden and keep what was typed. The social state is asked for when it is looked at. */}
      {STORE_SETUP_TABS.filter(({ id }) => id !== 'meta' || id === shown).map(({ id, help, Form }) => (
        <div key={id} hidden={id !== shown} className="grid max-w-3xl grid-cols-1 gap-space">
          <p className="text-sm text-muted">{help}</p>
          <Form {...props} />
        </div>
      ))}
    </Tabs>
  )
}

function StoreDetails(props: SetupProps) {
  const { business_name, shop_name, shop_address, shop_phone, shop_email, shop_whatsapp, chat_url } =
    props.settings
  // A shop without a name of its own shows the business name. That counts as stored, not as an
  // edit, so saving a new phone number sends shop_phone alone and the borrowed name is not
  // written.
  const form = useSetupForm(props, {
    shop_name: shop_name || business_name,
    shop_address,
    shop_phone,
    shop_email,
    shop_whatsapp,
  })
  const { values } = form
  // Only for the preview link, which is left out while this is empty. The number itself is saved
  // as typed, less the outer spaces.
  const digits = normaliseMessagingNumber(values.shop_whatsapp)
  // Kept apart from the values, so that spaces stay in the inputs during typing and go only on
  // saving. All the fields are listed, but form.save leaves out those that were not edited.
  const trimmed = {
    shop_name: values.shop_name.trim(),
    shop_address: values.shop_address.trim(),
    shop_phone: values.shop_phone.trim(),
    shop_email: values.shop_email.trim(),
    shop_whatsapp: values.shop_whatsapp.trim(),
  }
  // The preview link opens the full chat_url; only its text drops the scheme.
  return (
    <>
      <SetupCard title="Store Details" about="Customize how your store appears to customers">
        <TextField
          label="Store Display Name"
          maxLength={200}
          placeholder={business_name || 'My Store'}
          help="This name appears on your shopfront page and PWA app"
          {...form.field('shop_name')}
        />
        <TextField
          label="Store Address"
          maxLength={500}
          placeholder="123 Main Street, Colombo"
          help="Shown on your store page and in order confirmations"
          {...form.field('shop_address')}
        />
      </SetupCard>
      <SetupCard title="Contact Numbers" about="Customers can call or WhatsApp you directly from your store">
        <TextField
          label="Phone Number"
          type="tel"
          maxLength={40}
          placeholder="077 123 4567"
          help="Customers can tap to call this number"
          {...form.field('shop_phone')}
        />
        <TextField
          label="Email"
          type="email"
          maxLength={200}
          help="Shown at the foot of your store. Leave it empty to show none."
          {...form.field('shop_email')}
        />
        <TextField
          label="WhatsApp Number"
          type="tel"
          maxLength={40}
          placeholder="94771234567"
          help="Include country code (e.g. 94 for Sri Lanka). Used for WhatsApp chat button."
          {...form.field('shop_whatsapp')}
        />
        {digits && (
          <p className="text-sm">
            Preview link:{' '}
            <ShopLink
              to={`${chat_url}/${digits}`}
            >{`${chat_url.replace(/^\w+:\/\//, '')}/${digits} ↗`}</ShopLink>
          </p>
        )}
      </SetupCard>
      <SaveButton
        form={form}
        label="Save Store Info"
        onSave={() => form.save(trimmed, 'Store info saved!')}
      />
    </>
  )
}
