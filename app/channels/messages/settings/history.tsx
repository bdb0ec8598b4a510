/*
 * Shows the bulk campaigns with their controls, and the recent messages with their counts. Both
 * sections draw from the reading they are given and hold no state, so a changed status appears
 * only with the next reading. Campaign changes run through `act`, whose success asks for that
 * reading; the refresh button asks for it directly.
 */
import type { GatewayCampaign, GatewayManagement } from '../../../../common/messages/gateway'
import { Button } from '../../../ui/controls/Button'
import { State, type Tone } from '../../../ui/controls/State'
import { smsGatewayRequest } from '../smsGatewayService'
import { Help, Section, showTime } from './Section'
import type { PanelActions } from './usePanelActions'

/**
 * Keyed by the status the server sends. An entry without a tone leaves the look to the default of
 * `State`.
 */
const JOB_STATUS_LABELS: Record<string, [label: string, tone?: Tone]> = {
  queued: ['Queued'],
  leased: ['Preparing', 'info'],
  sending: ['Sending', 'info'],
  sent: ['Sent', 'good'],
  delivered: ['Delivered', 'good'],
  failed: ['Failed', 'bad'],
  unknown: ['Needs review', 'warn'],
  skipped: ['Skipped'],
  cancelled: ['Cancelled'],
  expired: ['Expired'],
}

/**
 * Pausing, resuming and cancelling differ only in the status sent, so one request serves all
 * three.
 */
const setStatus = (id: number, status: GatewayCampaign['status']) =>
  smsGatewayRequest('PATCH', `/campaigns/${id}`, { status })

/**
 * Before the first reading the caller passes an empty list, so the section stays away then too,
 * not only when there are no campaigns.
 */
export function Campaigns({ campaigns, actions }: { campaigns: GatewayCampaign[]; actions: PanelActions }) {
  if (campaigns.length === 0) return null
  // A paused campaign offers 'Resume' and sends 'active'; any other status except 'cancelled'
  // offers 'Pause' and sends 'paused'. A cancelled one has no buttons, so it cannot be revived
  // from here. The disabled fieldset blocks both buttons while any action of the panel runs.
  return (
    <Section title="Bulk campaigns" actions={actions}>
      {act =>
        campaigns.map(({ id, name, status }) => (
          <div key={id} className="flex flex-wrap items-center gap-2">
            <span className="mr-auto">
              {name} · {status}
            </span>
            {status !== 'cancelled' && (
              <fieldset disabled={actions.isBusy} className="flex gap-2">
                <Button
                  variant="quiet"
                  onClick={() =>
                    act(() => setStatus(id, status === 'paused' ? 'active' : 'paused'), 'Campaign updated.')
                  }
                >
                  {status === 'paused' ? 'Resume' : 'Pause'}
                </Button>
                <Button
                  variant="ghost"
                  onClick={() =>
                    act(() => setStatus(id, 'cancelled'), 'Remaining campaign messages cancelled.')
                  }
                >
                  Cancel
                </Button>
              </fieldset>
            )}
          </div>
        ))
      }
    </Section>
  )
}

interface RecentMessagesProps {
  /**
   * Absent until a reading has come, and again right after a phone is disconnected.
   */
  management?: GatewayManagement
  timezone: string
  actions: PanelActions
  onRefresh: () => void
}

export function RecentMessages({ management, timezone, actions, onRefresh }: RecentMessagesProps) {
  // Without a reading the counts line is left out and the empty list shows the hint instead, so
  // the section keeps its place on the page.
  const { counts, jobs = [] } = management ?? {}
  // Placed in the card's header, outside the fieldset that filters double clicks. It calls
  // `onRefresh` without `act`, so it does not clear a notice shown in another section.
  const refresh = (
    <Button variant="quiet" size="sm" className="ml-auto" disabled={actions.isBusy} onClick={onRefresh}>
      Refresh
    </Button>
  )
  // The content takes no `act`, as the messages offer nothing to change; the outcome line of this
  // section therefore stays empty.
  return (
    <Section title="Recent messages" headerExtra={refresh} actions={actions}>
      {() => (
        <>
          {counts && (
            <p className="tabular-nums">
              Queued {counts.queued} · Sent {counts.sent} · Delivered {counts.delivered} · Needs review{' '}
              {counts.unknown}
            </p>
          )}
          {jobs.length === 0 && <Help>Messages you queue or send will appear here.</Help>}
          {jobs.map(job => {
            // A status missing from the table is shown as it came, without a tone: 'held' would
            // read 'held'. Without the fallback, taking apart an undefined entry would throw and
            // break the whole list.
            const [label, tone] = JOB_STATUS_LABELS[job.status] ?? [job.status]
            return (
              <article key={job.id} className="grid grid-cols-1 gap-1.5 border-t border-line pt-3 text-sm">
                <div className="flex flex-wrap items-center gap-2 tabular-nums">
                  <State tone={tone}>{label}</State>
                  <span className="font-semibold">{job.phone || 'No mobile number'}</span>
                  <span className="ml-auto text-muted">{showTime(job.created_at, timezone)}</span>
                </div>
                <p>{job.message}</p>
                {job.error && <p className="text-bad">{job.error}</p>}
              </article>
            )
          })}
          <Help>
            Sales without a send request are excluded. Sent and delivered are separate. Uncertain sends are
            held for review to avoid duplicate messages.
          </Help>
        </>
      )}
    </Section>
  )
}
