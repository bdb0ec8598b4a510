/*
 * Lets the user pick a branch and run its SMS gateway. One request lists the branches on offer;
 * `BranchGateway` then polls the chosen one and hands that single reading to its sections. Those
 * sections also share one set of actions, so work begun in one disables the others' sending and
 * changing buttons, and its success triggers a new reading. Where the app supports it, a separate
 * section opens the phone's own settings.
 */
import { useEffect, useState } from 'react'
import {
  GATEWAY_PATH,
  type GatewayContext,
  type GatewayContexts,
  type GatewayManagement,
} from '../../../../common/messages/gateway'
import { useAuth } from '../../../auth/session'
import { getOriginForDevices } from '../../../foundation/aboutServer'
import { useServer } from '../../../foundation/reading/useServer'
import { openNativeSmsSettings, supportsNativeSmsSettings } from '../../../foundation/shells/nativeDevice'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { pathOfBranch } from '../smsGatewayService'
import { AppDownloads } from './AppDownloads'
import { Campaigns, RecentMessages } from './history'
import { PairedPhone } from './PairedPhone'
import { Pairing } from './Pairing'
import { Buttons, Help, Section } from './Section'
import { SendMessages } from './SendMessages'
import { usePanelActions } from './usePanelActions'

/**
 * The connection state, the campaigns and the message history all come from this one poll.
 */
const WATCH_EVERY_MS = 5000

/**
 * Works for a user and for a context alike: business 3 and branch 12 give '3:12', whether they are
 * numbers or text. A missing user gives 'undefined:undefined', which is then looked up like any
 * other key.
 */
const keyOf = (place: { business_id?: unknown; branch_id?: unknown } | null) =>
  `${place?.business_id}:${place?.branch_id}`

/** Where an owner or admin pairs a branch's phone and runs it. */
export function SmsGatewaySettings() {
  const { user } = useAuth()
  const { data, error, forms } = useServer<GatewayContexts>(`${GATEWAY_PATH}/contexts`)
  // Null until someone picks a branch, which lets the user's own branch be the default.
  const [chosen, setChosen] = useState<string | null>(null)
  // Held above the keyed `BranchGateway`, so the name survives a change of branch, unlike the
  // state inside it.
  const [phoneName, setPhoneName] = useState('Branch SMS phone')
  // Tried once on arrival. A rejection is swallowed because nobody asked for it yet; the button in
  // `ThisPhone` makes the same call with a visible outcome.
  useEffect(() => {
    openNativeSmsSettings().catch(() => {})
  }, [])

  if (forms.status === 'loading') return <LoadingArea label="Loading SMS settings" />
  // The picked branch comes first, or the user's own if none was picked; when that key is not on
  // offer, the first in the list is taken. A picked branch that disappears therefore leads to the
  // first one, not back to the user's own.
  const context = data?.contexts.find(one => keyOf(one) === (chosen ?? keyOf(user))) ?? data?.contexts[0]
  // An empty list leaves `context` undefined and, without an error, shows the line about who may
  // manage gateways.
  return (
    <div className="grid grid-cols-1 gap-3">
      {context && <Help>Pair a business phone, then send SMS through its SIM from TAVRO.</Help>}
      {supportsNativeSmsSettings() && <ThisPhone />}
      {data && context ? (
        // Nothing that was typed or answered for one branch stays for the next.
        <BranchGateway
          key={`${user?.id}/${keyOf(context)}`}
          offer={data}
          context={context}
          onChoose={setChosen}
          phoneName={{ value: phoneName, onChange: setPhoneName }}
        />
      ) : error ? (
        <Message isFault>{error}</Message>
      ) : (
        <Help>An authorized business owner or admin can manage SMS gateways.</Help>
      )}
    </div>
  )
}

/**
 * Has actions of its own, without a reload: opening the device settings neither waits for the
 * branch's requests nor calls for a new reading.
 */
function ThisPhone() {
  const actions = usePanelActions()
  return (
    <Section title="This Android phone" label="Android SMS settings" actions={actions}>
      {act => (
        <>
          <Help>Open the device controls for pairing, SIM, background service and battery permissions.</Help>
          <Buttons>
            <Button variant="quiet" onClick={() => act(openNativeSmsSettings, 'Device settings opened.')}>
              Open device SMS settings
            </Button>
          </Buttons>
        </>
      )}
    </Section>
  )
}

interface BranchGatewayProps {
  offer: GatewayContexts
  context: GatewayContext
  onChoose: (key: string) => void
  phoneName: { value: string; onChange: (name: string) => void }
}

/**
 * Mounted anew for each user and branch by its key. The branch picker is disabled while an action
 * runs, since switching would discard the place where its outcome is shown.
 */
function BranchGateway({ offer, context, onChoose, phoneName }: BranchGatewayProps) {
  const watch = useServer<GatewayManagement>(pathOfBranch('management', context), { everyMs: WATCH_EVERY_MS })
  // The reload runs after each action that succeeds, so a change shows without waiting for the
  // next poll.
  const actions = usePanelActions(watch.reload)
  // 0 stands for no phone disconnected yet.
  const [disconnectedId, setDisconnectedId] = useState(0)
  // Right after a disconnection the last reading still holds the old phone, so it is treated as no
  // reading at all. With id 7 disconnected, a reading with device 7 shows 'Checking phone'; the
  // next one without a device opens the pairing form. Without this the old phone would stay on the
  // page, with working buttons, until then.
  const management = watch.data?.device?.id === disconnectedId ? undefined : watch.data
  // Undefined before a reading as well as without a phone, so the pairing form must test
  // `management` too.
  const device = management?.device
  const { isBusy } = actions
  const { timezone } = context
  return (
    <>
      <Select
        label="Business and branch"
        options={offer.contexts.map(one => ({
          value: keyOf(one),
          label: `${one.business_name} / ${one.branch_name}`,
        }))}
        value={keyOf(context)}
        onChange={onChoose}
        disabled={isBusy}
      />
      <Message isFault>{watch.error}</Message>
      <Section title="Phone connection" actions={actions}>
        {act => (
          <>
            <div className="flex flex-wrap items-center justify-between gap-2">
              <Connection management={management} />
              <Help>
                Server:{' '}
                {getOriginForDevices() ||
                  `its address in your network, since the phone cannot open ${location.host}`}
              </Help>
            </div>
            {!management && <LoadingArea label="Checking phone" />}
            {management && !device && <Pairing {...{ context, phoneName, act, isBusy }} />}
            {device && (
              <PairedPhone
                {...{ device, timezone, act, isBusy }}
                onDisconnected={() => setDisconnectedId(device.id)}
              />
            )}
            <AppDownloads {...{ offer, act, isBusy }} />
          </>
        )}
      </Section>
      <Section title="Test the gateway" label="Send SMS" actions={actions}>
        {act => <SendMessages {...{ device, timezone, act, isBusy }} />}
      </Section>
      <Campaigns campaigns={management?.campaigns ?? []} actions={actions} />
      <RecentMessages {...{ management, timezone, actions }} onRefresh={watch.reload} />
    </>
  )
}

/**
 * A missing reading is asked first, so that waiting for the server is not reported as having no
 * phone.
 */
function Connection({ management }: { management?: GatewayManagement }) {
  if (!management) return <State>Checking connection…</State>
  if (!management.device) return <State>No phone paired</State>
  if (management.device.connected) return <State tone="good">Connected via WebSocket</State>
  return <State tone="warn">Paired · phone offline</State>
}
