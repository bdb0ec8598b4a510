/*
 * Decides where customers reach the shop: whether it is open, its name under the platform's
 * domain, and a domain of its own. The switch, StoreUrl and CustomDomain each have a form of one
 * field, so each saves apart from the others. Both names take the same path: the text is cleaned
 * at each keystroke, compared with the saved one, checked by useNameCheck once the typing rests,
 * and sent by the save button.
 */
import { bareDomain, domainProof, isShopSlug } from '../../../../common/shop/settings'
import { getPublicOrigin, WHO_SETS_IT } from '../../../foundation/aboutServer'
import { useServer } from '../../../foundation/reading/useServer'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { ShopLink, testShopUrl } from '../ShopLink'
import { managePath } from '../shopfrontManageRequest'
import { SaveButton, SetupCard, type SetupProps, STEPS, useSetupForm } from './saving'

const EXAMPLE_DOMAIN = 'shop.example.lk'

/** Where a shop of this name is: under the platform's domain, or on this server where it has none. */
const addressOf = (slug: string, domain: string) =>
  domain ? `${slug}.${domain}` : testShopUrl(slug).replace(/^\w+:\/\//, '')

/** Whether a name is free, asked once the typing rests. Only a hint: the server decides when it is saved. */
function useNameCheck(kind: 'slug' | 'domain', name: string | null, businessId: number) {
  // The rested name trails the typed one by this delay. While they differ no path is given, so a
  // name typed in one go costs one request and not one for each letter.
  const rested = useDebounced(name, kind === 'slug' ? 600 : 700)
  // The callers pass null when there is nothing to ask, as for an empty or unchanged name.
  const isAsked = name !== null && name === rested
  const { data, error } = useServer<{ available: boolean; reason?: string }>(
    isAsked ? managePath(`${kind}-check?${kind}=${encodeURIComponent(name)}`, businessId) : null,
  )
  // A failed check ends the checking without an answer. The callers hold a save back only when
  // available is false, so a failed check does not block it.
  return { answer: data, isChecking: isAsked && !data && !error }
}

export function WebAddress(props: SetupProps) {
  const { shopfront_enabled, shopfront_slug, platform_domain } = props.settings
  // The switch saves at once and never calls set. With no edits, form.save sends the field it is
  // given. The switch shows the stored value, so it turns only when the saved settings arrive in
  // the props.
  const form = useSetupForm(props, { shopfront_enabled })
  const isReachable = shopfront_enabled && shopfront_slug
  // Whoever has not opened the shop yet begins with them.
  const steps = (
    <SetupCard title="How it works">
      <ol className={STEPS}>
        <li>Enable your shopfront above</li>
        <li>
          Set a store URL (e.g. <code>{addressOf('myshop', platform_domain)}</code>)
        </li>
        <li>
          Configure <b>Store Info</b> — name, phone, WhatsApp
        </li>
        <li>
          Set up <b>Delivery options</b> and charges
        </li>
        <li>
          Go to <b>Products</b> and press Show to publish products
        </li>
        <li>Share your store URL with customers!</li>
      </ol>
    </SetupCard>
  )
  return (
    <>
      <div className="ui-card grid gap-2">
        <ToggleRow
          as="switch"
          label="Enable Shopfront"
          help="Make your store visible to customers at your store URL"
          checked={shopfront_enabled}
          disabled={form.isBusy}
          onChange={isOn =>
            form.save({ shopfront_enabled: isOn }, isOn ? 'Shopfront enabled!' : 'Shopfront disabled')
          }
        />
        <Message isFault>{form.fault}</Message>
      </div>
      {!isReachable && steps}
      <StoreUrl {...props} />
      <CustomDomain {...props} />
      {isReachable && steps}
    </>
  )
}

function StoreUrl(props: SetupProps) {
  const { business_id, platform_domain } = props.settings
  const saved = props.settings.shopfront_slug ?? ''
  const form = useSetupForm(props, { shopfront_slug: saved })
  const slug = form.values.shopfront_slug
  // An emptied field is not new, so a saved name can be replaced here but not removed.
  const isNew = slug !== '' && slug !== saved
  const { answer, isChecking } = useNameCheck('slug', isNew && isShopSlug(slug) ? slug : null, business_id)
  // Waits as long as the check does, so a name is not called invalid while its first letters are
  // being typed.
  const isInvalid = useDebounced(slug, 600) === slug && isNew && !isShopSlug(slug)
  const isTaken = answer?.available === false
  // Typing 'My Shop!' leaves 'myshop': lowered, stripped of all but letters, digits and hyphens,
  // then cut to 50 characters. The link shows only while the field holds the saved name, as any
  // other is not this shop's yet.
  return (
    <SetupCard title="Store URL" about="Choose a unique name. Only lowercase letters, numbers and hyphens.">
      <TextField
        label="Store URL"
        hideLabel
        placeholder="your-store-name"
        autoCapitalize="none"
        value={slug}
        onChange={text =>
          form.set({
            shopfront_slug: text
              .toLowerCase()
              .replace(/[^a-z0-9-]/g, '')
              .slice(0, 50),
          })
        }
        help={
          isChecking
            ? 'Checking…'
            : `${answer?.available ? '✓ Available · ' : ''}${addressOf(slug || 'your-store-name', platform_domain)}`
        }
        fault={isInvalid ? '✗ Invalid (min 3 chars)' : isTaken ? '✗ Already taken' : undefined}
      />
      {saved && slug === saved && <ShopLink to={testShopUrl(saved)} />}
      {!platform_domain && !getPublicOrigin() && (
        <p className="text-sm text-warn">Customers cannot open this address. {WHO_SETS_IT}</p>
      )}
      <SaveButton
        form={form}
        label="Save URL"
        canSave={isNew && isShopSlug(slug) && !isTaken}
        onSave={() => form.save(form.values, 'Store URL saved!')}
      />
    </SetupCard>
  )
}

function CustomDomain(props: SetupProps) {
  const { business_id, platform_domain, shopfront_slug: slug } = props.settings
  const saved = props.settings.custom_domain ?? ''
  const form = useSetupForm(props, { custom_domain: saved })
  const typed = form.values.custom_domain
  // The box shows typed, while domain is what gets checked and saved. The two can differ, so typed
  // tells whether the box was changed or emptied, and domain whether it holds a usable name.
  const domain = bareDomain(typed)
  const { answer, isChecking } = useNameCheck(
    'domain',
    domain && domain !== saved ? domain : null,
    business_id,
  )
  // The saved domain gets its tick without being asked about. A new one needs a positive answer
  // for it, though it can be saved while the check is still running.
  const isSound = domain !== '' && (domain === saved || answer?.available === true)
  // A DNS record names a bare host, so hostname leaves out the scheme and port. With a platform
  // domain the CNAME points to the shop's name under it, otherwise to this host.
  const host = platform_domain || new URL(getPublicOrigin() || location.origin).hostname
  const proof = domainProof(domain || EXAMPLE_DOMAIN, business_id)
  // 'Shop.Example.lk/cart' becomes 'shop.example.lk': lowered, then cut at the first slash that
  // follows no colon. Emptying the box while a domain is saved turns the button into the one that
  // removes it.
  return (
    <SetupCard
      title="Custom domain (optional)"
      about={`Use your own domain (e.g. ${EXAMPLE_DOMAIN}). Your default store stays at ${addressOf(slug || 'yourname', platform_domain)}.`}
    >
      <TextField
        label="Custom domain"
        hideLabel
        placeholder={EXAMPLE_DOMAIN}
        autoCapitalize="none"
        maxLength={253}
        value={typed}
        // A slash that ends a scheme half typed stays, or "https://" could only be pasted.
        onChange={text =>
          form.set({
            custom_domain: text
              .toLowerCase()
              .replace(/\s|^\s*https?:\/\//g, '')
              .replace(/(?<!:)\/.*/, ''),
          })
        }
        help={isChecking ? 'Checking…' : isSound ? '✓ OK' : undefined}
        fault={answer?.available === false ? `✗ ${answer.reason ?? 'Already in use'}` : undefined}
      />
      {saved && typed === saved && <ShopLink to={`https://${saved}`} />}
      <p className="text-sm">
        <b>DNS setup</b> (at your domain registrar):
      </p>
      <ol className={STEPS}>
        <li>
          <b>CNAME</b> <code>shop</code> →{' '}
          <code>{platform_domain ? `${slug || 'your-slug'}.${host}` : host}</code>
        </li>
        <li>
          Or <b>A record</b> → your server IP (same as {host})
        </li>
        <li>
          <b>TXT record</b> <code>{proof.name}</code> → <code>{proof.value}</code>, which shows that the
          domain is yours
        </li>
        <li>After DNS propagates, ask your admin to run SSL for the domain (one-time server step)</li>
      </ol>
      <SaveButton
        form={form}
        label={typed || !saved ? 'Save custom domain' : 'Remove custom domain'}
        canSave={typed !== saved && (typed === '' || (domain !== '' && answer?.available !== false))}
        onSave={() =>
          form.save({ custom_domain: domain }, domain ? 'Custom domain saved!' : 'Custom domain removed')
        }
      />
    </SetupCard>
  )
}
