/*
 * Shows the paired phone and changes it: pausing, automatic bills, sending limits and
 * disconnection. Each change is a PATCH to the same device path, run through `act`. The switch and
 * the button labels follow the `device` prop, so they turn only when a newer reading arrives, not
 * at the click. The limits alone are edited in a local draft.
 */
import { useState } from 'react'
import { type GatewayDevice, LIMITS, type Limits } from '../../../../common/messages/gateway'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FoldedSection } from '../../../ui/form/FormSection'
import { NumberField } from '../../../ui/form/NumberField'
import { smsGatewayRequest } from '../smsGatewayService'
import { Buttons, Help, showTime } from './Section'
import type { Act } from './usePanelActions'

/**
 * The order here is the order of the fields on the page, and also that of the values in the key of
 * `LimitFields`.
 */
const LIMIT_NAMES = ['interval_seconds', 'hourly_limit', 'daily_limit'] as const

interface PairedPhoneProps {
  device: GatewayDevice
  timezone: string
  act: Act
  isBusy: boolean
  /**
   * Called once the server has accepted the disconnection, before the panel reads again.
   */
  onDisconnected: () => void
}

export function PairedPhone({ device, timezone, act, isBusy, onDisconnected }: PairedPhoneProps) {
  const [isConfirming, setConfirming] = useState(false)
  const { paused } = device
  // Only the fields passed in are sent, so pausing does not write the limits or the bill setting
  // back.
  const update = (changes: object) => smsGatewayRequest('PATCH', `/devices/${device.id}`, changes)
  const change = (changes: Partial<GatewayDevice>, notice: string) => act(() => update(changes), notice)
  // `onDisconnected` is part of the work itself: if the PATCH fails it is skipped, the phone stays
  // on the page and no notice of success is shown.
  const disconnect = () =>
    act(
      () => update({ enabled: false }).then(onDisconnected),
      'Phone disconnected. You can pair another phone.',
    )
  return (
    <>
      <div>
        <p className="font-semibold">{device.name}</p>
        <Help>{device.sim}</Help>
        <Help>Last contact: {showTime(device.last_seen, timezone)}</Help>
      </div>
      <Buttons>
        <Button
          variant="quiet"
          disabled={isBusy}
          onClick={() => change({ paused: !paused }, paused ? 'Queue resumed.' : 'Queue paused.')}
        >
          {paused ? 'Resume sending' : 'Pause sending'}
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={() => setConfirming(true)}>
          Disconnect phone
        </Button>
      </Buttons>
      {isConfirming && (
        <fieldset
          aria-label="Confirm phone disconnection"
          className="grid min-w-0 gap-2 rounded-control border border-line p-3"
        >
          <p>
            Disconnect this phone and cancel its unsent messages? Messages already dispatched cannot be
            recalled.
          </p>
          <Buttons>
            <Button variant="danger" disabled={isBusy} onClick={disconnect}>
              Confirm disconnect
            </Button>
            <Button variant="quiet" onClick={() => setConfirming(false)}>
              Keep phone
            </Button>
          </Buttons>
        </fieldset>
      )}
      <ToggleRow
        as="switch"
        label="Send full bills after new completed sales"
        help="Requires a saved customer mobile number. Offline sales send after server sync. Existing bills are excluded when enabled."
        checked={device.receipts_enabled}
        disabled={isBusy}
        onChange={receipts_enabled => change({ receipts_enabled }, 'Automatic bill SMS setting saved.')}
      />
      <FoldedSection title="Sending limits">
        <LimitFields
          key={LIMIT_NAMES.map(name => device[name]).join()}
          saved={device}
          isBusy={isBusy}
          onSave={limits => change(limits, 'Sending limits saved.')}
        />
      </FoldedSection>
    </>
  )
}

/**
 * The draft is taken from `saved` only when this mounts. The parent's key joins the saved limits,
 * such as '30,50,200', so a repeated reading with the same limits keeps what is being typed, while
 * changed limits mount it anew with the server's values.
 */
function LimitFields(props: { saved: Limits; isBusy: boolean; onSave: (limits: Limits) => void }) {
  // Null is an emptied field, which the draft must be able to hold while someone retypes a number.
  const [typed, setTyped] = useState<Record<keyof Limits, number | null>>(props.saved)
  // The three fields are picked by name because the draft starts as the whole device object;
  // passing `typed` on would send its name, SIM and the rest along. An emptied field goes out as
  // 0.
  const save = () =>
    props.onSave({
      interval_seconds: typed.interval_seconds ?? 0,
      hourly_limit: typed.hourly_limit ?? 0,
      daily_limit: typed.daily_limit ?? 0,
    })
  return (
    <>
      <div className="col-span-full grid grid-cols-1 gap-3.5 sm:grid-cols-3">
        {LIMIT_NAMES.map(name => (
          <NumberField
            key={name}
            kind="whole"
            label={LIMITS[name].label}
            help={`${LIMITS[name].min} to ${LIMITS[name].max.toLocaleString()}`}
            value={typed[name]}
            onChange={value => setTyped({ ...typed, [name]: value })}
          />
        ))}
      </div>
      <Buttons>
        <Button variant="quiet" disabled={props.isBusy} onClick={save}>
          Save limits
        </Button>
      </Buttons>
    </>
  )
}
