/*
 * Lets a shop link its Meta accounts and work with WhatsApp, Facebook and Instagram on one page.
 * The link status is read first and decides what else is read and which cards appear. The chosen
 * channel and tab are joined into one `view` string that picks the content of the tab. State of a
 * returning sign-in is held here, because it changes both the cards inside the tabs and the set-up
 * below them.
 */
import { useState } from 'react'
import {
  CHANNEL_NAMES,
  type Channel,
  type MetaAccountInfo,
  type MetaHub,
  NOT_SWITCHED_ON,
} from '../../../common/social/answers'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Tabs } from '../../ui/controls/Tabs'
import { CHANNEL_ICONS } from './channelIcons'
import { metaPath, useMeta, useMetaStatus } from './metaService'
import { Hint, Warning } from './parts'
import { AccountsCard } from './shop/AccountsCard'
import { CatalogCard } from './shop/CatalogCard'
import { MetaShopSetup } from './shop/MetaShopSetup'
import { OrdersCard } from './shop/OrdersCard'
import {
  Abilities,
  FacebookOverview,
  InstagramOverview,
  InstagramSteps,
  Templates,
  WhatsAppOverview,
} from './shop/overviews'
import { TrialPost } from './shop/TrialPost'
import { isSignInReturn, useSignInReturn } from './shop/useSignInReturn'

const CHANNELS = ['whatsapp', 'facebook', 'instagram'] as const
const CHAT_TABS = ['Overview', 'Catalog', 'Orders', 'Templates', 'Settings'] as const
const POST_TABS = ['Overview', 'Posts', 'Settings'] as const
/**
 * Union of both tab lists, so the type alone would allow `facebook Orders`; the list given to
 * `Tabs` and the reset on a channel change keep such pairs from being chosen.
 */
type Tab = (typeof CHAT_TABS | typeof POST_TABS)[number]

export function MetaShopPage({ businessId }: { businessId: number }) {
  const [channel, setChannel] = useState<Channel>('whatsapp')
  // There the set-up goes on after the accounts are chosen.
  const [tab, setTab] = useState<Tab>(isSignInReturn() ? 'Catalog' : 'Overview')
  // While `signIn.choice` is set, the accounts card gives way to `MetaShopSetup`, which then shows
  // on whichever tab is open.
  const signIn = useSignInReturn(businessId)
  const query = { business_id: businessId }
  const { data: status, error } = useMetaStatus(businessId)
  // Until the shop is linked, the accounts card shows on each tab except the Instagram overview,
  // and the set-up stands below. Once linked, the card moves to Settings and the set-up to the
  // WhatsApp catalog, unless a sign-in choice is pending.
  const isLinked = !!status?.connected
  // The rest of the reading is kept for its `error`: after a failure without data, orders and
  // templates are passed as an empty list instead of `undefined`.
  const { data: hub, ...hubReading } = useMeta<MetaHub>(metaPath('hub', query))
  // A null path stands for no request yet, so account details are asked for only after the status
  // says the shop is linked.
  const info = useMeta<MetaAccountInfo>(
    isLinked ? metaPath('test/info', query) : null,
    'Could not load account details',
  )
  // A failed status read does not stop here: the page still renders, with the error in the warning
  // and the three channels shown as not connected.
  if (!status && !error) return <LoadingArea />

  const shown = { status, hub, info: info.data }
  // `as const` keeps the type a union of channel and tab pairs, so a misspelt comparison below,
  // such as `whatsapp Order`, fails type checking.
  const view = `${channel} ${tab}` as const
  const states = {
    whatsapp: status?.waba_id ? 'Connected' : 'Not connected',
    facebook: isLinked ? status?.page_name || 'Connected' : 'Not connected',
    instagram: status?.instagram_business_account_id ? 'Connected' : 'Not linked',
  }
  return (
    <div className="mx-auto grid w-full max-w-4xl grid-cols-1 gap-3">
      <Hint>
        {hub?.sri_lanka ||
          'Connect this shop to WhatsApp, Facebook, and Instagram. Tavro stays the source of products and stock.'}
      </Hint>
      <Warning>{error || (status?.platform_configured ? hubReading.error : NOT_SWITCHED_ON)}</Warning>
      <div className="grid grid-cols-3 gap-2">
        {CHANNELS.map(one => (
          <button
            key={one}
            type="button"
            aria-pressed={one === channel}
            className={classes(
              'flex min-w-0 flex-col gap-x-3 gap-y-1 rounded-card border bg-surface p-3 text-left sm:flex-row sm:items-center',
              one === channel ? 'border-accent' : 'border-line',
            )}
            onClick={() => {
              setChannel(one)
              // The tab lists differ between channels: going from WhatsApp on `Orders` to Facebook
              // would otherwise leave a tab selected that Facebook doesn't have, with no content
              // to match.
              setTab('Overview')
            }}
          >
            <Icon of={CHANNEL_ICONS[one]} size={24} />
            <span className="max-w-full min-w-0">
              <span className="block font-semibold">{CHANNEL_NAMES[one]}</span>
              <span className="block truncate text-xs text-muted">{states[one]}</span>
            </span>
          </button>
        ))}
      </div>
      <Tabs<Tab>
        label={CHANNEL_NAMES[channel]}
        tabs={(channel === 'whatsapp' ? CHAT_TABS : POST_TABS).map(id => ({ id, label: id }))}
        value={tab}
        onChange={setTab}
      >
        <div className="mt-3 grid grid-cols-1 gap-3">
          {view === 'whatsapp Overview' && <WhatsAppOverview {...shown} />}
          {view === 'whatsapp Orders' && (
            <OrdersCard
              businessId={businessId}
              orders={hubReading.error ? (hub?.orders ?? []) : hub?.orders}
            />
          )}
          {view === 'whatsapp Templates' && (
            <Templates templates={hubReading.error ? (hub?.templates ?? []) : hub?.templates} />
          )}
          {view === 'instagram Overview' && <InstagramOverview {...shown} />}
          {view === 'instagram Settings' && <InstagramSteps />}
          {view === 'facebook Overview' && <FacebookOverview {...shown} />}
          {(!isLinked || tab === 'Settings') && view !== 'instagram Overview' && !signIn.choice && (
            <AccountsCard businessId={businessId} {...shown} fault={info.error} />
          )}
          {view === 'whatsapp Overview' && <Abilities {...shown} />}
          {view === 'whatsapp Catalog' && <CatalogCard {...{ businessId, isLinked, hub }} />}
          {tab === 'Posts' && <TrialPost {...{ businessId, status }} />}
        </div>
      </Tabs>
      {(!isLinked || view === 'whatsapp Catalog' || signIn.choice) && (
        <MetaShopSetup {...{ businessId, status, signIn }} />
      )}
    </div>
  )
}
