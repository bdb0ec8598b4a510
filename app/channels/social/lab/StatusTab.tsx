/*
 * Shows which Meta assets a business has linked, one card each for the Page, Instagram, WhatsApp
 * and the catalog, and offers to reconnect or sync. The ids in status decide whether a card counts
 * as connected; info only adds names, figures and errors to it. Connecting opens a tab and ends
 * there, so the new state arrives through onRefresh, which the parent supplies. While the parent
 * reports loading, only the heading and a spinner are drawn.
 */
import type { ReactNode } from 'react'
import type { MetaAccountInfo } from '../../../../common/social/answers'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { refresh } from '../../../ui/controls/icons'
import { Spinner } from '../../../ui/controls/Spinner'
import { Dot } from '../../../ui/controls/State'
import { useTask } from '../../../ui/form/useTask'
import type { Fact } from '../../../ui/lists/Facts'
import { connectInNewTab, syncMetaCatalog } from '../metaService'
import { Buttons, Hint, KnownFacts, Section, Warning } from '../parts'
import { type Lab, tell } from './labParts'

interface StatusTabProps extends Lab {
  /**
   * May still be undefined once loading is over. The cards then rely on status alone, and facts
   * without a value are left out.
   */
  info: MetaAccountInfo | undefined
  isLoading: boolean
  onRefresh: () => void
}

export function StatusTab({ businessId, status, info, isLoading, onRefresh }: StatusTabProps) {
  // Connecting and syncing have separate tasks, so that a running sync does not mark the reconnect
  // button as busy, nor the other way round.
  const connecting = useTask()
  const syncing = useTask()
  // Shared by the unconnected cards and the button at the bottom. The promise resolves as soon as
  // the tab is open, not when access has been granted, which is why the toast asks for a refresh.
  // A blocked pop-up arrives in the second handler with its own message.
  const onConnect = () =>
    connecting.run(() =>
      connectInNewTab(businessId).then(
        () => tell('Meta auth opened in new tab. After authorizing, tap ↻ Refresh.', 'info'),
        error => tell(errorMessage(error) || 'Failed'),
      ),
    )
  // Failure comes in two forms: an answer with ok false and perhaps an error, or a rejection,
  // whose message may be empty and then gives way to "Sync failed". In both cases syncMetaCatalog
  // announces a change, so readings made through useMeta are asked again.
  const sync = () =>
    syncMetaCatalog(businessId).then(
      ({ ok, synced, error }) =>
        ok ? tell(`✓ Sync done — ${synced} products synced`, 'success') : tell(error || 'Sync failed'),
      error => tell(errorMessage(error) || 'Sync failed'),
    )

  const heading = <h2 className="font-semibold">Connected Accounts</h2>
  if (isLoading)
    return (
      <>
        {heading}
        <p className="flex items-center gap-2 text-muted">
          <Spinner /> Loading account details…
        </p>
      </>
    )
  // The empty object lets the four parts be taken out as undefined when there is no info, so each
  // later access needs only its own optional chaining.
  const { page, instagram, waba, catalog } = info ?? {}
  const { page_id, instagram_business_account_id, waba_id, catalog_id, phone_number_id } = status
  // Only an https address becomes a link, which keeps other schemes out of the href. Otherwise the
  // value is false or undefined, and KnownFacts drops that row.
  const pageLink = page?.link?.startsWith('https://') && (
    <a href={page.link} target="_blank" rel="noreferrer" className="underline">
      ↗ Open Page
    </a>
  )
  return (
    <>
      {heading}
      <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
        <MetaAssetCard
          label="Facebook Page"
          id={page_id}
          name={page?.name || status.page_name}
          subLine={page?.category}
          facts={[
            ['Fans / Likes', page?.fan_count?.toLocaleString()],
            ['Followers', page?.followers_count?.toLocaleString()],
            ['About', page?.about],
            ['Link', pageLink],
          ]}
          warning={page?._permission_note || page?.error}
          onConnect={onConnect}
        />
        <MetaAssetCard
          label="Instagram Business"
          id={instagram_business_account_id}
          name={instagram?.username && `@${instagram.username}`}
          subLine={instagram?.name}
          facts={[
            ['Followers', instagram?.followers_count?.toLocaleString()],
            ['Posts', instagram?.media_count?.toLocaleString()],
            ['Bio', instagram?.biography],
          ]}
          warning={instagram?.error}
          onConnect={onConnect}
        />
        <MetaAssetCard
          label="WhatsApp Business"
          id={waba_id}
          name={waba?.name}
          subLine={phone_number_id && `Phone ID: ${phone_number_id}`}
          facts={[
            ['Country', waba?.country],
            ['Currency', waba?.currency],
            ['Status', waba?.status],
            ['Phone ID', phone_number_id && <code key="id">{phone_number_id}</code>],
          ]}
          warning={waba?.error}
          onConnect={onConnect}
        />
        <MetaAssetCard
          label="Product Catalog"
          id={catalog_id}
          name={catalog?.name}
          subLine={catalog?.product_count === undefined ? null : `${catalog.product_count} products in Meta`}
          facts={[
            ['In Meta catalog', catalog?.product_count?.toLocaleString()],
            ['Published in POS', status.catalog_published_products],
          ]}
          warning={catalog?.error}
          onConnect={onConnect}
        >
          <Button variant="quiet" busy={syncing.isBusy} onClick={() => syncing.run(sync)}>
            Sync POS → Catalog
          </Button>
        </MetaAssetCard>
      </div>
      <Hint>
        {status.connected
          ? `Connected · ${formatApiDateTime(status.connected_at, { hour12: true })}`
          : 'Not connected to Meta'}
      </Hint>
      {!(page_id && instagram_business_account_id && waba_id && catalog_id) && (
        <Section title="How to connect missing assets">
          <ol className="grid list-decimal gap-1.5 pl-5 text-sm">
            <li>
              In the Meta Developer Console, open the app {status.app_id} and make sure each Use Case
              permission is "Ready for testing".
            </li>
            <li>Tap "Reconnect with Full Scopes" below and authorize in the new tab.</li>
            <li>Come back and tap "↻ Refresh" to see updated status.</li>
            <li>For Instagram, add instagram_basic and instagram_content_publish in the app's Use Cases.</li>
            <li>For the catalog, add the catalog_management permission in the app.</li>
          </ol>
        </Section>
      )}
      <Buttons>
        <Button busy={connecting.isBusy} onClick={onConnect}>
          {connecting.isBusy ? 'Opening…' : 'Reconnect with Full Scopes'}
        </Button>
        <Button variant="quiet" onClick={onRefresh}>
          <Icon of={refresh} /> Refresh
        </Button>
      </Buttons>
    </>
  )
}

interface AssetCardProps {
  label: string
  /**
   * The one field that decides between the connected and the unconnected card.
   */
  id?: string | null
  name?: string
  /**
   * The catalog card compares its count with undefined instead of testing for truth, so an empty
   * catalog still reads "0 products in Meta".
   */
  subLine?: string | null
  /**
   * Callers may list facts whose value is missing; KnownFacts filters them and keeps a plain 0.
   */
  facts: Fact[]
  warning?: string
  onConnect: () => void
  children?: ReactNode
}

/**
 * Draws one asset in either of two states. Children and warning appear only in the connected
 * state, so the catalog's sync button cannot be pressed before a catalog is linked.
 */
function MetaAssetCard({ label, id, name, subLine, facts, warning, onConnect, children }: AssetCardProps) {
  if (!id)
    return (
      <Section title={label} headerExtra={<Dot />}>
        <Hint>Not connected</Hint>
        <Button variant="quiet" onClick={onConnect}>
          + Connect
        </Button>
      </Section>
    )
  return (
    <Section title={label} headerExtra={<Dot tone="good" />}>
      <div>
        <b>{name}</b>
        <Hint>{subLine}</Hint>
        <Hint>ID: {id}</Hint>
      </div>
      <KnownFacts facts={facts} />
      <Warning>{warning}</Warning>
      {children}
    </Section>
  )
}
