/*
 * Holds the read-only cards that tell how the shop stands with WhatsApp, Instagram and Facebook.
 * They load nothing themselves: the data comes in as props, any part of which may still be
 * missing, so each card that takes data has to render without it. Some show a fallback or a
 * loading area meanwhile, and the page fills in as the parts arrive.
 */
import type { MetaAccountInfo, MetaHub, MetaStatus } from '../../../../common/social/answers'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { Hint, KnownFacts, Section, TemplateRows } from '../parts'

/** Each is missing until it has arrived. */
export interface Shown {
  /**
   * Carries ids and a Page name, which the cards use as a fallback where info has no name.
   */
  status: MetaStatus | undefined
  /**
   * Source of the WhatsApp phases, phone facts and catalog state.
   */
  hub: MetaHub | undefined
  /**
   * Account details such as names, category and link. Its page and instagram objects are read
   * without a check of their own, so they must be there whenever info is.
   */
  info: MetaAccountInfo | undefined
}

/**
 * The empty variant hides the list while it has no items, so no gap is left before the phases
 * arrive.
 */
const STEPS = 'grid list-decimal gap-1.5 pl-5 empty:hidden'

export function WhatsAppOverview({ hub }: Shown) {
  // Undefined until the hub arrives. The plain facts are then undefined too, while the two
  // switches, being plain truth tests, read "Off".
  const whatsapp = hub?.whatsapp
  return (
    <Section title="WhatsApp overview">
      <ol className={STEPS}>
        {hub?.phases.map(({ id, done, title, text }) => (
          <li key={id}>
            <b className={done ? 'text-good' : undefined}>{done ? 'Done. ' : 'Next. '}</b>
            {title}. <span className="text-muted">{text}</span>
          </li>
        ))}
      </ol>
      <KnownFacts
        facts={[
          ['Phone', whatsapp?.display_phone],
          ['Name on WhatsApp', whatsapp?.verified_name],
          ['Quality', whatsapp?.quality_rating],
          ['Catalog in chat', whatsapp?.catalog_visible ? 'On' : 'Off'],
          ['Add to cart', whatsapp?.cart_enabled ? 'On' : 'Off'],
        ]}
      />
      <Hint>
        Utility messages such as receipts are about LKR 0.60 each in Sri Lanka. The first replies after a
        customer writes are cheaper. The shop pays Meta, not Tavro.
      </Hint>
    </Section>
  )
}

/**
 * Missing and empty mean different things here: undefined shows the loading area, an empty array
 * says there are no templates. Passing an empty array by default from a caller would hide the
 * loading state.
 */
export function Templates({ templates }: { templates?: MetaHub['templates'] }) {
  return (
    <Section title="Message templates">
      <Hint>
        Outside the 24 hours after a customer writes, WhatsApp only allows an approved template. Start with a
        receipt, a payment reminder, and an order update.
      </Hint>
      {!templates && <LoadingArea />}
      {templates?.length === 0 && <p>No templates on this WhatsApp account yet.</p>}
      <TemplateRows templates={templates ?? []} />
    </Section>
  )
}

/**
 * Decides by the account id in status alone, so it does not wait for info.
 */
export function InstagramOverview({ status }: Shown) {
  return (
    <Section title="Instagram">
      {status?.instagram_business_account_id
        ? 'This Page has a professional Instagram account. Photo posts can go there from the Posts tab.'
        : 'Instagram is not linked. In the Instagram app, switch to a professional account and connect it to the Facebook Page you saved here. Then use Change Facebook login.'}
    </Section>
  )
}

export function InstagramSteps() {
  return (
    <Section title="How to link Instagram">
      <ol className={STEPS}>
        <li>Open the Facebook Page this shop uses.</li>
        <li>Connect a professional Instagram account to that Page.</li>
        <li>Come back here and tap Change Facebook login.</li>
      </ol>
    </Section>
  )
}

/**
 * The Page name from info wins, and the one in status fills in until info is there or when it has
 * no name. Category and link have no such second source.
 */
export function FacebookOverview({ status, info }: Shown) {
  return (
    <Section title="Facebook Page">
      <KnownFacts
        facts={[
          ['Page', info?.page.name || status?.page_name],
          ['Category', info?.page.category],
          ['Link', info?.page.link],
        ]}
      />
      <Hint>
        Use Posts to publish on this Page. In Sri Lanka, product shops and checkout on Facebook posts are not
        available. The catalog is for WhatsApp.
      </Hint>
    </Section>
  )
}

export function Abilities({ info }: Shown) {
  // The keys serve as the bold lead and as the React key, so they must differ from each other.
  // They also set the order on screen, since string keys like these keep the order in which they
  // are written.
  const abilities = {
    'Shop catalog.':
      'Products you add are copied to the WhatsApp catalog. Facebook and Instagram checkout shops are not used in Sri Lanka.',
    'WhatsApp orders.':
      'When a customer orders from the catalog, the order can arrive in Tavro as a pending shop order.',
    'Facebook post.': 'Publish a text post, or a photo, on the linked Page.',
    'Instagram post.':
      info && !info.instagram.error
        ? 'This Page has Instagram, so a photo can be posted there too.'
        : 'Not available until a professional Instagram account is connected to the Facebook Page.',
  }
  // The Instagram line promises photo posts only when info has arrived without an Instagram error;
  // while info is missing it reads as not available.
  return (
    <Section title="What this connection can do">
      <ul className="grid gap-1.5">
        {Object.entries(abilities).map(([lead, text]) => (
          <li key={lead}>
            <b>{lead}</b> <span className="text-muted">{text}</span>
          </li>
        ))}
      </ul>
    </Section>
  )
}
