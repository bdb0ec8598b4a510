/*
 * Shows whether the business is connected to Meta, and starts the connecting. The authorization
 * happens in another tab, so two things are tracked apart: useMetaStatus supplies the status and
 * reload, while connecting covers the press that opens the tab, with its fault. A finished press
 * does not touch the status here; the refresh button asks for it anew.
 */
import { NOT_SWITCHED_ON } from '../../../../common/social/answers'
import { counted } from '../../../../common/text/counted'
import { connectInNewTab, useMetaStatus } from '../../../channels/social/metaService'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { Facts } from '../../../ui/lists/Facts'
import { SetupCard, type SetupProps, STEPS } from './saving'

/**
 * The toast waits for connectInNewTab to resolve. If that rejects, the toast is skipped and the
 * rejection goes on to connecting.run, so nobody is told of a tab that did not open.
 */
async function startMetaConnect(businessId: number): Promise<void> {
  await connectInNewTab(businessId)
  showToast('Meta authorization opened in new tab. After connecting, tap Refresh Status.', { duration: 8000 })
}

export function SocialSetup({ settings }: SetupProps) {
  // An undefined status is not the same as not connected: the card then says 'Checking
  // connection…' or 'Not checked yet', depending on isLoading.
  const { data: status, forms, reload } = useMetaStatus(settings.business_id)
  const connecting = useTask()
  const isLoading = forms.status === 'loading'
  const published = status?.catalog_published_products ?? 0
  // platform_configured is compared with false, so a status that is missing or lacks the field
  // does not block the connect button; only a plain false does, and shows the notice. Instagram,
  // WhatsApp and the catalog are listed just when their id is set, and the facts as a whole only
  // when connected.
  return (
    <>
      <SetupCard
        title="Meta Connection"
        about="Connect your Facebook App to post products to Facebook Page, Instagram, and WhatsApp Catalog."
      >
        <p>
          {status ? (
            <State tone={status.connected ? 'good' : 'bad'}>
              {status.connected ? '✓ Connected' : '✗ Not Connected'}
            </State>
          ) : (
            <State>{isLoading ? 'Checking connection…' : 'Not checked yet'}</State>
          )}
        </p>
        {status?.platform_configured === false && <p className="text-sm text-warn">{NOT_SWITCHED_ON}</p>}
        {status?.connected && (
          <Facts
            facts={[
              ['Facebook', status.page_name],
              !!status.instagram_business_account_id && ['Instagram', 'Connected'],
              !!status.waba_id && ['WhatsApp', 'Connected'],
              !!status.catalog_id && ['Catalog', `ID: ${status.catalog_id}`],
              ['Published', `${counted(published, 'product')} in catalog`],
            ]}
          />
        )}
        <Message isFault>{connecting.fault}</Message>
        <div className="flex flex-wrap gap-2">
          <Button
            disabled={connecting.isBusy || status?.platform_configured === false}
            onClick={() =>
              connecting.run(() => startMetaConnect(settings.business_id), 'Failed to start Meta connect')
            }
          >
            {connecting.isBusy ? 'Opening…' : status?.connected ? 'Reconnect Meta' : 'Connect to Meta'}
          </Button>
          <Button variant="quiet" disabled={isLoading} onClick={reload}>
            ↻ Refresh Status
          </Button>
        </div>
        <p className="text-sm text-muted">
          After clicking Connect, authorize in the new tab then come back and tap Refresh Status.
        </p>
      </SetupCard>
      <SetupCard title="How to use">
        <ol className={STEPS}>
          <li>Connect your Meta account above.</li>
          <li>
            Go to <b>Products</b> tab and tap <b>Share</b> on any product.
          </li>
          <li>
            Choose Facebook, Instagram, and/or WhatsApp Catalog, edit the caption, then tap <b>Post Now</b>.
          </li>
        </ol>
      </SetupCard>
    </>
  )
}
